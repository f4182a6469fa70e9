#pragma once

#include <algorithm>
#include <stdexcept>
#include <string_view>

// All names of the description language, but for those of actions, which stand in run_actions.h. Its readers
// take no others: ElementName, AttributeName and their like only compile with one that stands here. So the
// packer can tell an author what nobody would read.
//
// An attribute's name is followed by what it says, and "." is the element's text:
//
//     Condition?         a condition; with "|" several, which have that sign between them
//     Dest/              a place, which needs all of its variables
//     ResultVariable=    the variable that it sets; with "$" variables that it reads
//     Value#             an element with actions
//     Log:None|Cleanup   words, with semicolons between several; with "::" just as they are written here
//     Special!Busy       the same, and the reader of pages warns of others
//     Name~Overall       any text, but these words mean something
struct KnownElement {
    std::string_view place;           // the element that it stands in; empty: wherever it likes
    std::string_view names;           // "*": its author chooses one
    std::string_view attributes = {}; // its own
    std::string_view shared = {};     // those that others have, too
    std::string_view holds = {};      // the place that its own elements stand in, if not its name
};

namespace vocabulary {

constexpr std::string_view layout = "x y w h HAlign:left|right VAlign:top|bottom";
constexpr std::string_view layoutAndFont =
    "x y w h HAlign:left|right VAlign:top|bottom FontSize FontWeight::Light|Normal|Bold";
constexpr std::string_view page =
    "w h Condition? AutoCondition? BkgColour FgColour Retain InstallerAlias UseMainProgress? "
    "Special!1|BadFinish|HasSubDialogs|AutoNext|Finish|WeakCondition|Busy|Automated|NoCaption";
constexpr std::string_view task = "CurrentLabel FinishLabel UnreachedLabel ShowCondition? EnableCondition?";
constexpr std::string_view trigger =
    "Variable= Value Condition? EvaluateOn!Start|Set|Dynamic|End|DlgEval|EvalDlg|Button "
    "Type!VarChange|RunActions|VarReset|VarRecalculation|StringReplace|FileCheck|UI|FreeMemory|"
    "DebugExpression|ReadRegistry";
constexpr std::string_view logKinds = "Log:Uninstall|Cleanup|None";
constexpr std::string_view action =
    "Condition? Log ResultVariable= "
    "Details:NoExpansion|NoPathCorrection|Lowercase|Uppercase|LessDebug|Recursive";

constexpr KnownElement elements[] = {
    // What the product is
    {"", "ProductDesc"},
    {"", "Desc Installation", "", "", ""},
    {"ProductDesc",
     "Fullname MajorVersion MinorVersion MinestVersion Title Website Supportemail InstallHelpURL"},
    {"ProductDesc", "AbortMessages"},
    {"AbortMessages", "Cancel AbortInstall AbortBusy", "Skip?"},
    {"ProductDesc", "LegacyApplication", "Condition?"},
    {"ProductDesc", "ExternalLegacyApplication", "Details::x86|substring Publisher"},
    {"page", "ExternalLegacyApplication", "Details::x86|substring Publisher Arguments Condition?"},

    // How it is removed, and what the installer does besides
    {"Installation", "Uninstall GlobalSettings"},
    {"Uninstall", "UninstallCmd UninstallXmlFile InstallLogFile InstallBackupFile", "./"},
    {"GlobalSettings", "PreviousInstallationCheck CreateConfigFile UpdateCleanupLog", ".?"},
    {"", "SplashScreen", "width height"},
    {"", "Cleanup UninstallOverrides", "Condition?"},
    {"Cleanup", "Add Remove", "Condition?", "", "leftovers"},
    {"leftovers", "File Dir EnvironmentVar", "Condition? ./"},
    {"UninstallOverrides", "Variable", "From$ AppList Condition?"},
    {"", "UninstallWildcards DiskSpaceInfo"},
    {"UninstallWildcards", "File", "Dest/ DeleteDirs? DeleteParentDirs? Condition?"},
    {"DiskSpaceInfo", "Track", ".$"},
    {"", "LegacyInstallLogFile", "AppName ./"},
    {"", "ManualUninstall", "AppName Condition? .#"},
    {"", "CommandLineOverrides"},
    {"CommandLineOverrides", "Argument",
     "Name ShortName Action:print|verify Values ExitCode Details:untitled|required Condition?"},
    {"CommandLineOverrides", "Filter", "List? Condition?"},
    {"CommandLineOverrides", "Static"},
    {"Argument Filter", "Title Body"},
    {"Filter", "Arg"},

    // Variables
    {"", "DefValues InstallerControlVariables InstallerExcludeVariables"},
    {"DefValues", "Value",
     "Name= UseOld? Default Recalculate? Condition? ArgName ArgAlias Directory/ AppName RegPlace RegKey "
     "PreferredKey MatchKey MatchValueName MatchValue Literal Text Flags:recalculate|verbatim|temporary "
     "DataType:registry|registry_match|installvar|install_app|value|expandvar|checkproc|cmdlinearg|checkfile|"
     "envvar|install_xml_data"},
    {"DefValues", "Trigger", "", trigger},
    {"InstallerControlVariables",
     "PreviousInstallation LegacyInstallation ShouldUninstall CustomizeSettings ProgressDetails InstallError "
     "UninstallError DlgCondition ExternalLegacyInstallation InstallationsCount CleanupLogFile "
     "MtllibDldStatus "
     "MtllibDldDir",
     ".="},
    {"InstallerExcludeVariables", "*", "ExcludeFrom:all|log|config .$"},

    // Files, and what changes around them
    {"", "FileSet", "Name Desc Condition?"},
    {"FileSet", "FN",
     "Dest/ Alias Executable ExpandVarsInFile OkIfMissing StripExeExt? BackupExisting Condition?", logKinds},
    {"", "InstallationBinary", "Alias OkIfMissing WithElevatedPrivileges?"},
    {"", "Environment IniFiles ModifyFiles Shortcuts Firewall", "Condition?"},
    {"Environment", "Replace Append Insert Remove", "VarName~PATH IsPath? Expandable? Condition? ./",
     logKinds},
    {"IniFiles", "Add", "FileName/ Section Key BeforeKey IsPath IgnoreErrors Condition? ./"},
    {"ModifyFiles", "File", "Path/ Command:AddAfter Condition? ./"},
    {"Shortcuts", "Add",
     "Type::Symlink|File|URL|Uninstall Dest/ Target/ Description Arguments StartPath/ IconPath/ "
     "Details::ElevateUser Condition? ./"},
    {"Firewall", "Port", "Port Protocol::TCP|UDP Condition?"},
    {"Firewall", "Application", "Target/ Condition?"},
    {"", "AdditionalInstall PostInstall PreUninstall", "Condition?", "", "actions"},

    // Within actions
    {"Registry", "AddValue AddKey RemoveValue RemoveKey",
     "Place:HKEY_LOCAL_MACHINE|HKEY_CURRENT_USER|HKEY_CLASSES_ROOT|HKEY_USERS Path Value "
     "Type:REG_SZ|REG_DWORD|REG_BINARY Expand? KeyCount ActionLog? Log Condition?"},
    {"RunProgramEx", "FileName", "Condition? ./"},
    {"RunProgramEx", "Argument SystemErrorHandling", "Condition?"},
    {"RunProgramEx", "Environment", "Name Flags:KeepCurrent|Append|Prepend Condition?", "", "-"},
    {"RunProgramEx", "Pipe", "Type:stdout|stderr|stdin Dest:void|file Condition?"},

    // How windows look
    {"", "UIConfiguration"},
    {"UIConfiguration", "DialogsStyle", ".::Frameless"},
    {"UIConfiguration", "DialogButtonsVersion LinkButtonsVersion CheckBoxVersion ProgressBarVersion "
                        "RadioButtonVersion DirectoryFieldVersion EditBoxFieldVersion"},
    {"", "ColourTheme", "Condition?"},
    {"ColourTheme", "CustomGroup", "Name Opacity Condition?"},
    {"ColourTheme",
     "DialogBackground DialogForeground ListBackground InputBoxBackground InputBoxText LinkButtons "
     "ButtonsBackground ButtonsText ActiveButtonsBackground ActiveButtonsText ActiveText InactiveText "
     "HighlightedText ProgressBarForeground ProgressBarBackground FieldForeground FieldBackground "
     "InvalidFieldForeground InvalidFieldBackground StaticElements DefaultButtonBackground DefaultButtonText "
     "DefaultActiveButtonBackground DefaultActiveButtonText CheckBoxTextOff CheckBoxTextOn CheckBoxPadOff "
     "CheckBoxPadOn CheckBoxPadHovered CheckBoxCheckMark",
     "Opacity Condition?"},

    // Pages. Those named here do something
    {"", "Dialogs UninstallDialogs", "", "", "pages"},
    {"", "ExitConfirmation", "", "", "page"},
    {"pages",
     "Uninstall CopyProgress RevertInstallation RevertUninstallation InstallationCleanup EmbeddedInstall "
     "MtllibDownload PreUninstall ExternalUninstall RegisterApplication UnregisterApplication CleanupDetails "
     "PostInstall AttachUSB DetachUSB RunningApps Finish BadFinish",
     task, page, "page"},
    {"pages", "*", task, page, "page"},
    {"page", "SubDialogs", "", "", "pages"},
    {"page", "TaskList"},
    {"TaskList", "*", task},
    {"page", "Text",
     "Name~Destination|OverallProgTitle Details:left|center|right|bold|italics BkgColour FgColour Condition?",
     layoutAndFont},
    {"page", "HtmlEditText",
     "Name Details:ZantorMarkdown|IgnoreQuiet|font-size|HAlign|TAlign BkgColour FgColour Condition?", layout},
    {"page", "RichEditText PlainEditText",
     "Name Details:ZantorMarkdown|IgnoreQuiet|font-size BkgColour FgColour Condition?", layout},
    {"page", "Image SlideShow",
     "Name x y w h HAlign:left|right|center VAlign:top|bottom|center BkgColour Condition?"},
    {"page", "TaskLB", "Name~TaskList Details::size|width|height BkgColour Condition?", layout},
    {"page", "HLine", "Name FgColour Condition?", layout},
    {"page", "Border Progress List", "Name~Overall|Destfilelist BkgColour FgColour Condition?", layout},
    {"page", "Field",
     ".= Label Tooltip Description Content Condition? Enable| ValidationVariable= AlignPositionX "
     "Style:horizontal|vertical|allow_empty LabelColour InputBkgColour InputFgColour ButtonBkgColour "
     "ButtonFgColour InvalidBkgColour InvalidFgColour "
     "Type!Directory|CheckBox|RadioButtons|InstallParameter|EditBox|Password|DiskSpace|TextWithLinks",
     layoutAndFont},
    {"page", "Button",
     "Name:Next|Back|Cancel|Help|Customize|Express DialogShift Condition? EnableCondition? Disableable "
     "Default LinkStyle Style::Exit|Iconize|Back BkgColour FgColour ActiveBkgColour ActiveFgColour Action",
     layoutAndFont},
    {"page", "Trigger", "UpdateList:Controls|Fields|Tasks|Buttons", trigger},
    {"page", "TestUsb", "VID PID Condition?"},
    {"page", "TestApp", "Directory/ Condition?"},
    {"page", "TerminateApp", "Directory/ Service:true|false Condition?"},
    {"page", "TerminateSequence", "Directory/ Condition? .#"},
};

// What buttons and links may ask for, besides "Run:", "URL:" and new values.
constexpr std::string_view buttonActions =
    "Cancel Help EvalTriggers Iconize ConfirmExit ReturnFromExit ExitConfirmed AbortMtlDownload";

// The Value of a trigger for the window, and the Content of a field that shows an answer.
constexpr std::string_view windowActions = "update show hide iconize maximize";
constexpr std::string_view shownAnswers = "Directory EditBox CheckBox RadioButtons Info";

// What the installer knows by itself.
constexpr std::string_view variables =
    "GUI_INSTALL INSTALLER_DIR INSTALLER_FILE_NAME INSTALLER_BINARY_NAME TEMP_DIR "
    "WX_PORT OPERATING_SYSTEM OS_HTTP_PROXY OS_HTTPS_PROXY INSTALLER_STATE";

constexpr std::string_view attributeEnds = " ?|/=$#:!~";

// Whether the list has this name between two of these signs, or at an end.
constexpr bool has(std::string_view list, std::string_view name, std::string_view before,
                   std::string_view behind)
{
    for (std::size_t at = list.find(name); at != list.npos; at = list.find(name, at + 1)) {
        const std::size_t end = at + name.size();
        if ((at == 0 || before.find(list[at - 1]) != before.npos) &&
            (end == list.size() || behind.find(list[end]) != behind.npos))
            return true;
    }
    return false;
}

enum class Kind { element, attribute, word, variable, buttonAction };

constexpr bool knows(Kind kind, std::string_view name)
{
    const auto isIn = [&](std::string_view list) {
        return kind == Kind::word ? has(list, name, ":|!~", "| ") : has(list, name, " ", attributeEnds);
    };
    if (kind == Kind::variable) return has(variables, name, " ", " ");
    if (kind == Kind::buttonAction) return has(buttonActions, name, " ", " ");
    for (const KnownElement& known : elements)
        if (kind == Kind::element ? has(known.names, name, " ", " ")
                                  : isIn(known.attributes) || isIn(known.shared))
            return true;
    return kind != Kind::element && isIn(action);
}

// A name that a reader asks for.
template <Kind kind>
class Name
{
  public:
    consteval Name(const char* name) : Name(name, knows(kind, name)) {}
    constexpr operator std::string_view() const { return name_; }
    constexpr const char* c_str() const { return name_; }
    friend constexpr bool operator==(Name one, Name other) { return std::string_view(one) == other; }

  protected:
    consteval Name(const char* name, bool isKnown) : name_(name)
    {
        if (!isKnown) throw std::logic_error("vocabulary.h lacks this name, or run_actions.h an action's");
    }

  private:
    const char* name_;
};

} // namespace vocabulary

using ElementName = vocabulary::Name<vocabulary::Kind::element>;
using AttributeName = vocabulary::Name<vocabulary::Kind::attribute>;
using PredefinedName = vocabulary::Name<vocabulary::Kind::variable>;
using ButtonAction = vocabulary::Name<vocabulary::Kind::buttonAction>;
using Word = vocabulary::Name<vocabulary::Kind::word>;
