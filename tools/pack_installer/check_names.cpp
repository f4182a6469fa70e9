#include "tools/pack_installer/check_names.h"

#include "installer/description/run_actions.h"
#include "installer/description/value_size.h"
#include "installer/front/command_line_arguments.h"
#include "installer/payload/file_manager.h"
#include "installer/payload/installer_files.h"
#include "installer/system/program_words.h"
#include "installer/system/system_directories.h"
#include "installer/variables/condition.h"
#include "installer/variables/variable_references.h"
#include "tools/pack_installer/described_names.h"
#include "tools/pack_installer/description_reader.h"
#include "tools/pack_installer/installed_files.h"
#include "tools/pack_installer/places.h"
#include "tools/pack_installer/refusal.h"
#include "utility/buffer_stream.h"
#include "utility/misspelt.h"

#include <cstring>
#include <map>

namespace {

using TUtils::isMisspelt;

// ". Is "Next" meant?" for "Nxet".
template <typename Names>
std::string suggestion(std::string_view name, const Names& names)
{
    for (const std::string_view right : names)
        if (isMisspelt(name, right)) return ". Is \"" + std::string(right) + "\" meant?";
    return {};
}

std::vector<std::string> namesOfPlace(std::string_view place)
{
    std::vector<std::string> names;
    for (const KnownElement& known : vocabulary::elements)
        if (vocabulary::has(known.place, place, " ", " ") && known.names != "*")
            std::ranges::move(partsOf(known.names, ' '), std::back_inserter(names));
    if (place == "actions")
        for (const NamedRunAction& action : runActions)
            names.emplace_back(action.name);
    return names;
}

std::string_view titleOf(const KnownAttribute& attribute)
{
    return attribute.name == "." ? "the text" : attribute.name;
}

// An element that lacks one of these is passed over, on a page by windows alone.
constexpr KnownElement needs[] = {
    {"DefValues", "Value", "Name DataType"},
    {"UninstallWildcards", "File", "Dest"},
    {"Environment", "Replace Append Insert Remove", "VarName"},
    {"IniFiles", "Add", "FileName Section Key"},
    {"ModifyFiles", "File", "Path Command"},
    {"Shortcuts", "Add", "Type Dest"},
    {"Registry", "AddValue AddKey RemoveValue RemoveKey", "Place Path"},
    {"actions", "CopyFile CreateFile", "Dest"},
    {"page", "Text HLine Border Progress List TaskLB HtmlEditText RichEditText PlainEditText", "w h"},
};

class NameCheck
{
  public:
    NameCheck(DescriptionReader& reader, const ArchiveContents& contents, bool isPart);
    void checkDescription();
    void checkExpandedFiles();

  private:
    void check(const DescriptionElement& element, std::string_view place, const ElementMeaning& meaning);
    void check(const DescriptionElement& element, const KnownAttribute& attribute, const std::string& text);
    void checkAttributeNames(const DescriptionElement& element, const ElementMeaning& meaning);
    void checkNeeds(const DescriptionElement& element, std::string_view place);
    void checkProgram(const DescriptionElement& element);
    void checkOpened(const DescriptionElement& element, std::string path, bool isStarted);
    void checkWords(const DescriptionElement& element, const KnownAttribute& attribute,
                    const std::string& text);
    void checkValue(const DescriptionElement& element);
    bool comesLater(const DescriptionElement& value, std::string_view variable) const;
    void checkPlace(const DescriptionElement& element, const KnownAttribute& attribute,
                    const std::string& text);
    void checkPort(const DescriptionElement& element);
    void checkShortcut(const DescriptionElement& element);
    void checkCreatedFile(const DescriptionElement& element);
    void checkTrigger(const DescriptionElement& element);
    void checkMarkdown(const DescriptionElement& element);
    void checkWord(const DescriptionElement& element, const char* attribute, const char* text,
                   std::string_view words);
    void checkButtonActions(const DescriptionElement& element);
    void checkTasks(const DescriptionElement& page);
    void checkActions(const DescriptionElement& element, const std::string& tag);
    void refuseFaults(const DescriptionElement& element, const KnownAttribute& attribute,
                      const std::string& condition);
    void warnOfUnknown(const DescriptionElement& element, std::string_view place);

    // Variables that a text names: all must be known, or only none be misspelt.
    enum class Need { all, spelling };
    void checkVariables(const DescriptionElement& element, std::string_view text, Need need);
    void checkVariable(const DescriptionElement& element, std::string_view name, Need need);
    bool isKnown(std::string_view variable) const;
    bool namesVariable(std::string_view text) const;
    bool isOfPart(std::string_view variable) const; // "alias/NAME"

    bool isMenu(std::string folder) const;
    bool isOptional(const DescriptionElement& element) const;
    // Fails wherever the element counts. It may count nowhere if that depends on something.
    void object(const DescriptionElement& element, const std::string& text, bool isSure = true)
    {
        if (isSure && !isOptional(element))
            throw Refusal("Line " + std::to_string(element.line()) + ": " + text);
        warn(element, text);
    }
    void warn(const DescriptionElement& element, const std::string& text)
    {
        reader_.warn("Line " + std::to_string(element.line()) + ": " + text);
    }

    DescriptionReader& reader_;
    const ArchiveContents& contents_;
    const DescribedNames names_;
    const Places places_;
    std::map<std::string, std::set<std::string, std::less<>>, std::less<>> parts_; // their variables
};

std::set<std::string, std::less<>> variablesOf(const ArchiveFile& installation)
{
    const auto archive = createDecompressManager();
    refuseOn(archive->init(installation.path.c_str(), 0, payloadDescription), installation.path);
    FileBytes description;
    refuseOn(archive->extractFile("install.xml", description), installation.path);
    PBufStream stream(description.data.get(), description.size);
    PXML tree;
    refuseOn(tree.ParseStreamStrict(stream, 0), installation.path);
    return DescribedNames(tree).variables;
}

NameCheck::NameCheck(DescriptionReader& reader, const ArchiveContents& contents, bool isPart)
    : reader_(reader), contents_(contents), names_(reader.description.tree),
      places_(reader.description, names_, isPart)
{
    for (const ArchiveFile& installation : contents.installations)
        parts_[installation.alias] = variablesOf(installation);
}

// Which the installer leaves as they are, though they name variables.
void NameCheck::checkExpandedFiles()
{
    for (const FileRecord& record : reader_.files.files) {
        const auto packed = std::ranges::find(contents_.files, record.alias.view(), &ArchiveFile::alias);
        if (!record.expandVarsInFile || packed == contents_.files.end()) continue;
        FileBytes file;
        refuseOn(InstallerFileUtils::readFileBuf(packed->path.c_str(), file), packed->path);
        std::string text(file.view());
        const bool isBinary = std::erase(text, '\0') > 0;
        if (!isBinary && packed->size < expandableSize) continue;
        if (namesVariable(text))
            reader_.warn("The variables in " + packed->path + " stay as they are: " +
                         (isBinary ? "texts are in UTF-8, not in UTF-16"
                                   : "from 8 KB on it takes CreateFile, which does up to 1 MB"));
    }
}

void NameCheck::checkDescription()
{
    names_.visit([this](const DescriptionElement& element, std::string_view place,
                        const std::optional<ElementMeaning>& meaning) {
        if (meaning)
            check(element, place, *meaning);
        else if (place != "page") // of those its reader warns
            warnOfUnknown(element, place);
    });
}

void NameCheck::warnOfUnknown(const DescriptionElement& element, std::string_view place)
{
    const std::string name = element.name(), meant = suggestion(name, namesOfPlace(place));
    // Other products, and texts of this one, may read what a product says of itself.
    if (meant.empty() && place == "ProductDesc") return;
    warn(element, "Nothing reads <" + name + ">" + meant);
}

void NameCheck::check(const DescriptionElement& element, std::string_view place,
                      const ElementMeaning& meaning)
{
    checkAttributeNames(element, meaning);
    checkNeeds(element, place);
    for (const KnownAttribute& attribute : meaning.attributes)
        if (const char* text = attribute.of(reader_.description.tree, element.index()); text && *text)
            check(element, attribute, text);
    if (std::ranges::find(meaning.attributes, ".", &KnownAttribute::name) == meaning.attributes.end())
        checkVariables(element, element.text(), Need::spelling);
    if (place == "pages") {
        const std::string meant = suggestion(element.name(), namesOfPlace(place));
        if (!meant.empty())
            warn(element, "The page " + std::string(element.name()) + " does nothing by itself" + meant);
        checkTasks(element);
    }
    checkButtonActions(element);
    if (element.is("Value") && place == "DefValues") checkValue(element);
    if (element.is("Trigger")) checkTrigger(element);
    if (element.is(ActionElement("CreateFile"))) checkCreatedFile(element);
    if (element.is(ActionElement("RunProgram")) || element.is(ActionElement("RunProgramEx")) ||
        element.is("FileName"))
        checkProgram(element);
    if (place == "Registry" && !element.get("Expand") &&
        (namesVariable(element.text()) || (element.get("Path") && namesVariable(element.get("Path")))))
        warn(element, "The variables of <" + std::string(element.name()) +
                          "> stay as they are: it needs Expand=\"1\"");
    if (element.is("Port") && place == "Firewall" && *element.text()) checkPort(element);
    if (place == "Shortcuts") checkShortcut(element);
    if (place == "ModifyFiles") checkOpened(element, element.text(), false);
    if (vocabulary::has("HtmlEditText RichEditText", element.name(), " ", " ")) checkMarkdown(element);
    if (isType(element, "InstallParameter"))
        checkWord(element, "Content", element.get("Content"), vocabulary::shownAnswers);
    if (isType(element, "DiskSpace") && element.get("Content"))
        for (const std::string& name : partsOf(element.get("Content"), ';'))
            checkVariable(element, name, Need::all);
}

void NameCheck::checkAttributeNames(const DescriptionElement& element, const ElementMeaning& meaning)
{
    for (const PXML::Attribute& given : reader_.description.tree.attributes(element.index())) {
        std::vector<std::string_view> names;
        for (const KnownAttribute& known : meaning.attributes)
            names.push_back(known.name);
        const auto isGiven = [&](std::string_view name) {
            return TUtils::sameIgnoringCase(name, given.name);
        };
        if (std::ranges::none_of(names, isGiven))
            warn(element, "<" + std::string(element.name()) + "> has no attribute " + given.name +
                              suggestion(given.name, names));
        constexpr std::string_view signs = "Executable ExpandVarsInFile BackupExisting OkIfMissing";
        if (element.is("FN") && given.value == "0" && vocabulary::has(signs, given.name, " ", " "))
            warn(element, given.name + "=\"0\" counts as well: leave it out");
    }
}

void NameCheck::checkNeeds(const DescriptionElement& element, std::string_view place)
{
    const std::string name = element.name();
    for (const KnownElement& known : needs)
        if (known.place == place && vocabulary::has(known.names, name, " ", " "))
            for (const std::string& attribute : partsOf(known.attributes, ' '))
                if (!reader_.description.tree.getAttribute(element.index(), attribute))
                    warn(element, "<" + name + "> needs " + attribute);
    if (place == "RunProgramEx" && !element.hasAttributes())
        warn(element, "<" + name + "> needs an attribute, such as Condition=\"1\"");
}

void NameCheck::checkProgram(const DescriptionElement& element)
{
    const auto has = [&](std::string_view name) {
        return reader_.description.tree.getAttribute(element.index(), name) != nullptr;
    };
    if (has("ResultVariable") && !has("Wait") && !has("Asynchronous"))
        warn(element, "ResultVariable is 0 as soon as the program runs: <" + std::string(element.name()) +
                          "> needs Wait");
    const auto isInQuotes = [](const std::string& word) {
        return word.starts_with('\'') && word.find(' ') == word.npos;
    };
    if (std::ranges::any_of(splitArguments(has("Arguments") ? element.get("Arguments") : ""), isInQuotes))
        warn(element, "' is no quote in Arguments, but &quot; is");
    checkOpened(element, element.text(), true);
}

// A path that an action or a shortcut opens. Programs may bring it, too, so only a likely mistake is told.
void NameCheck::checkOpened(const DescriptionElement& element, std::string path, bool isStarted)
{
    path = cleaned(std::move(path));
    const std::string variable = path.substr(0, path.find(']') + 1);
    const auto nameOf = [](const std::string& file) { return file.substr(file.rfind('/') + 1); };
    bool isBrought = false;
    std::string meant;
    for (const FileRecord& file : reader_.files.files) {
        if (file.dest.empty()) continue;
        const std::string place = placeOf(file);
        if (place == path) {
            isBrought = true;
            if (isStarted && !file.executable)
                warn(element, path + " can't be started: its FN isn't Executable");
        } else if (!variable.empty() && place.starts_with(variable) &&
                   (nameOf(place) == nameOf(path) || isMisspelt(path, place)))
            meant = place;
    }
    if (!isBrought && !meant.empty()) warn(element, "No FN brings " + path + ". Is \"" + meant + "\" meant?");
}

void NameCheck::check(const DescriptionElement& element, const KnownAttribute& attribute,
                      const std::string& text)
{
    switch (attribute.sign) {
    case '?':
        return refuseFaults(element, attribute, text);
    case '|':
        for (const std::string& condition : partsOf(text, '|'))
            refuseFaults(element, attribute, condition);
        return;
    case '/':
        checkPlace(element, attribute, text);
        return checkVariables(element, text, Need::all);
    case '$':
        for (const std::string& name : partsOf(text, ';'))
            checkVariable(element, name, Need::all);
        return;
    case '#':
        return checkActions(element, text);
    case ':':
        return checkWords(element, attribute, text);
    case '~':
        if (const std::string meant = suggestion(text, attribute.words); !meant.empty())
            warn(element, "<" + std::string(element.name()) + "> is only called " + text + meant);
        return;
    case '=':
        if (const std::string meant = suggestion(text, names_.declared);
            (!meant.empty() || names_.asked.contains(text)) && !names_.declared.contains(text) &&
            !isOfPart(text))
            warn(element,
                 "The variable " + text + " of <" + element.name() + "> has no value in DefValues" + meant);
        return;
    default:
        return checkVariables(element, text, Need::spelling);
    }
}

void NameCheck::refuseFaults(const DescriptionElement& element, const KnownAttribute& attribute,
                             const std::string& condition)
{
    const std::string fault = faultOfCondition(condition);
    if (!fault.empty())
        throw Refusal("Line " + std::to_string(element.line()) + ": " + std::string(titleOf(attribute)) +
                      " of <" + element.name() + "> is no condition, \"" + condition + "\": " + fault);
    checkVariables(element, condition, Need::all);
}

void NameCheck::checkWords(const DescriptionElement& element, const KnownAttribute& attribute,
                           const std::string& text)
{
    for (const std::string& part : partsOf(text, ';')) {
        const std::string word = part.substr(0, part.find('='));
        const auto isWord = [&](std::string_view known) {
            return attribute.isExact ? known == word : TUtils::sameIgnoringCase(known, word);
        };
        if (word.empty() || std::ranges::any_of(attribute.words, isWord)) continue;
        warn(element, "\"" + word + "\" means nothing as " + std::string(titleOf(attribute)) + " of <" +
                          element.name() + ">" + suggestion(word, attribute.words));
    }
}

void NameCheck::checkActions(const DescriptionElement& element, const std::string& tag)
{
    if (reader_.description.tree.findNext(tag) < 0)
        warn(element, "There is no element <" + tag + "> with actions to run");
}

void NameCheck::checkPlace(const DescriptionElement& element, const KnownAttribute& attribute,
                           const std::string& text)
{
    const PXML& tree = reader_.description.tree;
    const char* parent = tree.name(tree.parent(element.index()));
    const bool isFile = element.is("FN"), isRecord = parent && TUtils::sameIgnoringCase(parent, "Uninstall");
    const PlaceFault fault = places_.faultOf(text);
    // Programs and pictures may have a name alone. What is written would lie wherever the installer starts.
    constexpr std::string_view written[] = {"Dest", "FileName", "Path"};
    const bool isWritten = std::ranges::find(written, attribute.name) != std::end(written);
    const bool isRight = !isWritten || (fault.isValue && isOptional(element));
    if (fault.text.empty() || (isRight && !fault.isNotation)) return;
    object(element,
           std::string(titleOf(attribute)) + " of <" + element.name() + "> is no place: " + fault.text,
           (isFile || isRecord) && fault.isSure);
}

void NameCheck::checkPort(const DescriptionElement& element)
{
    constexpr int last = 65535;
    const int port = element.number("Port", 0);
    if (port < 1 || port > last)
        object(element, "Port of <Port> is no number from 1 to " + std::to_string(last) + ": " +
                            (element.get("Port") ? element.get("Port") : ""));
}

void NameCheck::checkShortcut(const DescriptionElement& element)
{
    for (const char* path : {element.get("Target"), element.get("IconPath")})
        if (path) checkOpened(element, path, false);
    const std::string_view name = element.text();
    const bool isEntry = name.ends_with(".desktop") || name.ends_with(']'); // a variable may hold its end
    if (!isEntry && isMenu(element.get("Dest") ? element.get("Dest") : ""))
        warn(element, "Menus don't show \"" + std::string(name) + "\": its name has to end in .desktop");
    if (isType(element, "Symlink"))
        object(element,
               "A Symlink can't be installed. Let PostInstall run ln, and PreUninstall remove the link");
}

// Of a variable, what it is at first counts.
bool NameCheck::isMenu(std::string folder) const
{
    for (const DescriptionElement& value : reader_.description.all("Value"))
        if (value.get("Name") && folder == '[' + std::string(value.get("Name")) + ']') folder = value.text();
    return (folder + '/').find("/share/applications/") != folder.npos;
}

// A condition may keep it away, or the file is missing.
bool NameCheck::isOptional(const DescriptionElement& element) const
{
    const PXML& tree = reader_.description.tree;
    for (int i = element.index(); i >= 0; i = tree.parent(i))
        if (tree.getAttribute(i, "Condition") || tree.getAttribute(i, "OkIfMissing")) return true;
    return false;
}

void NameCheck::checkCreatedFile(const DescriptionElement& element)
{
    const std::string_view alias = element.text();
    const auto isPacked = [&](const std::vector<ArchiveFile>& files) {
        return std::ranges::find(files, alias, &ArchiveFile::alias) != files.end();
    };
    if (alias.find_first_of("[/") == alias.npos && !isPacked(contents_.description) &&
        !isPacked(contents_.files))
        warn(element, "CreateFile names the file " + std::string(alias) + ", but no FN has this alias");
}

void NameCheck::checkTrigger(const DescriptionElement& element)
{
    const char* value = element.get("Value");
    if (value && isType(element, "RunActions")) checkActions(element, value);
    if (isType(element, "UI")) checkWord(element, "Value", value, vocabulary::windowActions);
    if (const PlaceFault fault = places_.faultOf(value ? value : ""); fault.isNotation && !fault.isValue)
        warn(element, "Value of <Trigger> is " + fault.text);
}

void NameCheck::checkMarkdown(const DescriptionElement& element)
{
    const TUtils::CharStringArray details = element.list("Details");
    const auto isMarkdown = [](const TUtils::CharString& word) {
        return TUtils::sameIgnoringCase(word.view(), "ZantorMarkdown");
    };
    if (std::string_view(element.text()).ends_with(".md") && std::ranges::none_of(details, isMarkdown))
        warn(element, "The marks of " + std::string(element.text()) +
                          " show as they stand: markdown needs Details=\"ZantorMarkdown\"");
}

// Of an attribute that takes these words with one Type only.
void NameCheck::checkWord(const DescriptionElement& element, const char* attribute, const char* text,
                          std::string_view words)
{
    const std::string word = text ? text : "";
    const std::vector<std::string> known = partsOf(words, ' ');
    const auto is = [&](std::string_view name) { return TUtils::sameIgnoringCase(name, word); };
    if (std::ranges::none_of(known, is))
        warn(element, "\"" + word + "\" means nothing as " + attribute + " of <" + element.name() + ">" +
                          suggestion(word, known));
}

void NameCheck::checkButtonActions(const DescriptionElement& element)
{
    const char* const name = element.get("Name");
    if (element.is("Button") && name && TUtils::sameIgnoringCase(name, "Help") &&
        !reader_.description.first("InstallHelpURL").exists())
        reader_.warn("The button Help opens nothing: ProductDesc needs an InstallHelpURL");
    const std::vector<std::string> known = partsOf(vocabulary::buttonActions, ' ');
    for (const std::string& action : buttonActionsOf(element)) {
        const auto is = [&](std::string_view name) { return TUtils::sameIgnoringCase(name, action); };
        if (const std::string tag = behindPrefix(action, "Run:"); !tag.empty())
            checkActions(element, tag);
        else if (is("ConfirmExit") && !reader_.description.first("ExitConfirmation").exists())
            warn(element, "ConfirmExit shows the page ExitConfirmation, which is missing");
        else if (!action.starts_with('[') && behindPrefix(action, "URL:").empty() &&
                 std::ranges::none_of(known, is))
            warn(element, "\"" + action + "\" is no action of a button" + suggestion(action, known));
    }
}

// A sub-page comes when the task list names it just so.
void NameCheck::checkTasks(const DescriptionElement& page)
{
    const DescriptionElement list = page.child("TaskList"), pages = page.child("SubDialogs");
    if (!pages.exists()) return;
    if (const auto all = pages.children(); !all.empty() && all.front().get("Condition"))
        warn(all.front(), "The first page in SubDialogs comes whatever its Condition says");
    if (!list.exists()) return;
    for (const auto& [from, to] : {std::pair(list, pages), std::pair(pages, list)})
        for (const DescriptionElement& element : from.children())
            if (!to.childNamed(element.name()).exists())
                warn(element, "<" + std::string(element.name()) + "> stands in " + from.name() +
                                  ", but not in " + to.name() + ": this page never comes");
}

// Without one of its variables it has no value at all.
void NameCheck::checkValue(const DescriptionElement& element)
{
    const std::string_view type = element.get("DataType") ? element.get("DataType") : "";
    const auto is = [&](std::string_view name) { return TUtils::sameIgnoringCase(type, name); };
    const char* const option = element.get("ArgName") ? element.get("ArgName") : element.get("Name");
    for (const char* name : {option, element.get("ArgAlias")})
        if (is("cmdlinearg") && name && CommandLineArguments::knows({name, {}}))
            warn(element, "-" + std::string(name) +
                              " is an option of the installer itself: give <Value> another ArgName");
    const std::size_t length = std::strlen(element.text());
    const std::size_t longest =
        is("value") ? valueSize - 1 : decltype(VariableRecord::value)(element.text()).view().size();
    if (length > longest)
        throw Refusal("Line " + std::to_string(element.line()) + ": the text of <Value> has more than " +
                      std::to_string(longest) + " bytes, and the variable would stay empty");
    if (const PlaceFault fault = places_.faultOfValue(element); is("checkfile") && !fault.text.empty())
        warn(element, "This file is never found: " + fault.text);
    const auto take = is("expandvar") ? takeBracketName : takeDollarName;
    std::string_view rest = element.text(), before, name;
    while ((is("expandvar") || is("value") || is("checkfile")) && take(rest, before, name)) {
        checkVariable(element, name, Need::all);
        name = name.substr(name.starts_with('?'), name.find(':'));
        if (!followsOthers(element) && comesLater(element, name))
            warn(element, "The variable " + std::string(name) +
                              " is still empty where <Value> names it. Put it before, or let this one follow "
                              "it with Flags=\"recalculate\"");
    }
}

// Variables get their values in the order of the description.
bool NameCheck::comesLater(const DescriptionElement& value, std::string_view variable) const
{
    bool isLater = false;
    for (const DescriptionElement& other : reader_.description.all("Value")) {
        if (!other.get("Name") || other.get("Name") != variable) continue;
        if (other.index() < value.index()) return false;
        isLater = other.index() > value.index();
    }
    return isLater;
}

void NameCheck::checkVariables(const DescriptionElement& element, std::string_view text, Need need)
{
    std::string_view before, name;
    while (takeBracketName(text, before, name))
        checkVariable(element, name, need);
}

void NameCheck::checkVariable(const DescriptionElement& element, std::string_view name, Need need)
{
    if (name.starts_with("XML/") || name.starts_with("SHELL/")) need = Need::all; // no text looks like that
    if (name.starts_with('?')) { // whether somebody sets it is the question
        name.remove_prefix(1);
        need = Need::spelling;
    }
    name = name.substr(0, name.find(':'));
    if (isKnown(name)) return;
    const std::string meant = suggestion(name, names_.variables);
    if (need == Need::all || !meant.empty())
        warn(element, "Nobody sets the variable " + std::string(name) + ", which <" + element.name() +
                          "> names" + meant);
}

// Of one that isn't there now, nobody knows the variables. The others also know what every product does.
bool NameCheck::isOfPart(std::string_view variable) const
{
    const std::size_t slash = variable.find('/');
    if (slash == variable.npos) return false;
    const std::string_view alias = variable.substr(0, slash), name = variable.substr(slash + 1);
    if (const auto part = parts_.find(alias); part != parts_.end())
        return suggestion(name, part->second).empty() || part->second.contains(name);
    return std::ranges::any_of(reader_.description.all("InstallationBinary"), [&](const auto& installation) {
        return installation.get("Alias") && installation.get("Alias") == alias;
    });
}

bool NameCheck::namesVariable(std::string_view text) const
{
    std::string_view before, name;
    while (takeBracketName(text, before, name))
        if (isKnown(name)) return true;
    return false;
}

bool NameCheck::isKnown(std::string_view variable) const
{
    const auto is = [&](std::string_view name) { return TUtils::sameIgnoringCase(name, variable); };
    if (variable.starts_with('$') || names_.variables.contains(variable) ||
        std::ranges::any_of(partsOf(vocabulary::variables, ' '), is))
        return true;
    if (isOfPart(variable)) return true;
    const std::size_t slash = variable.find_first_of("/\\");
    if (slash == variable.npos) return false;
    const std::string first(variable.substr(0, slash)), rest(variable.substr(slash + 1));
    std::string path;
    if (TUtils::sameIgnoringCase(first, "XML")) return reader_.description.findReferred(rest.c_str()) >= 0;
    return TUtils::sameIgnoringCase(first, "SHELL") &&
           !SystemDirsCollection::getDirectory(rest.c_str(), path);
}

} // namespace

void checkNames(DescriptionReader& reader, const ArchiveContents& contents, bool isPart)
{
    NameCheck check(reader, contents, isPart);
    check.checkDescription();
    check.checkExpandedFiles();
}
