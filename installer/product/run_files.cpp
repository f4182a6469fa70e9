#include "installer/product/run_files.h"

#include "installer/description/description_element.h"
#include "installer/description/run_actions.h"
#include "installer/description/run_program_description.h"
#include "installer/payload/installer_files.h"
#include "installer/product/extract_alias.h"
#include "installer/product/installer_ui.h"
#include "installer/product/registry_actions.h"
#include "installer/system/errors.h"
#include "installer/system/file_copy.h"
#include "installer/system/program_words.h"
#include "platform/file.h"
#include "utility/files.h"
#include "utility/integer_text.h"
#include "utility/path.h"
#include "utility/split_text.h"

#include <algorithm>
#include <cstdlib>

// What a description has done beside its files: programs, documents, further files, registry values.

using TUtils::ErrorCode;

namespace {

enum Details {
    noExpansion = 0x01,
    noPathCorrection = 0x02,
    lowercase = 0x04,
    uppercase = 0x08,
    lessDebug = 0x10,
    recursive = 0x20
};
constexpr NamedValue detailNames[] = {{"NoExpansion", noExpansion}, {"NoPathCorrection", noPathCorrection},
                                      {"Lowercase", lowercase},     {"Uppercase", uppercase},
                                      {"LessDebug", lessDebug},     {"Recursive", recursive}};

// With a line in the log about it; a short one leaves out the arguments.
ErrorCode startProgramAndReport(Product& product, const ProgramStart& start, InstallerUI* ui,
                                const char* label, bool isShort)
{
    ErrorCode error = product.system.runProgram(start, ui);
    const char *prefix = error ? "ERROR: " : "", *negation = error ? "NOT " : "";
    if (isShort) {
        PConsole::print(product.settings.log, "%s%s was %sstarted: (%d)", prefix, label, negation,
                        error.getCode());
        return error;
    }
    std::string line = start.file ? start.file : "";
    if (start.arguments && *start.arguments) line += std::string(" ") + start.arguments;
    if (start.extended)
        for (const TUtils::CharString& argument : start.extended->arguments)
            line += " " + std::string(argument.view());
    const std::string reason = error ? std::string(" | ") + error.toString().c_str() : "";
    PConsole::print(product.settings.log, "%s%s was %sstarted: (%d%s) \"%s\"", prefix, label, negation,
                    error.getCode(), reason.c_str(), line.c_str());
    return error;
}

} // namespace

class RunFilesAction
{
  public:
    RunFilesAction(Product& product, InstallerUI* ui, const DescriptionElement& element)
        : product_(product), variables_(product.description.variables), ui_(ui), log_(product.settings.log),
          element_(element)
    {
    }
    // False when the whole tag has failed.
    bool perform(const char* tag);

  private:
    void readDetails(const char* tag);
    void readTarget();
    int runFlags() const;
    const char* get(ActionAttribute attribute) const { return element_.get(attribute); }
    std::string pathOf(ActionAttribute attribute) const;
    bool hasEmptyStart(const char* path);
    bool hasEmptyTarget();
    bool isTrue(ActionAttribute attribute) const;

    // Each returns what ResultVariable is told.
    int act(RunAction action);
    int openDocument();
    int runProgram();
    int runProgramEx();
    int start(const char* program, const RunProgramParams* params);
    int copyFile();
    int changeRegistry();
    int removeFile();
    int removeFolder();
    int createFile();
    int changeOwner();

    Product& product_;
    VariableManager& variables_;
    InstallerUI* ui_;
    PConsole* log_;
    const DescriptionElement& element_;
    int details_ = 0;
    std::string target_;
    bool hasFailed_ = false;
    std::string failure_; // for the summary, unless the description looks at the result
};

bool RunFilesAction::perform(const char* tag)
{
    readDetails(tag);
    std::string text;
    if (ui_ && variables_.expand(get("Log"), text)) ui_->appendLogText(text.c_str(), true);
    const NamedRunAction* known = findName(runActions, element_.name());
    if (!known) {
        PConsole::print(log_, "WARNING: Unknown action (skipped): %s", element_.name());
        return true;
    }
    if (known->needsText && !*element_.text()) return true;
    readTarget();
    if ((details_ & lowercase) && (details_ & uppercase))
        PConsole::print(log_,
                        "WARNING: Encountered Details attribute containing both Lowercase and Uppercase "
                        "(tag: %s, child: %s)!",
                        tag, element_.name());
    const int result = act(known->action);
    if (const char* variable = get("ResultVariable"); variable && *variable)
        variables_.setValue(variable, std::to_string(std::abs(result)).c_str());
    else if (!failure_.empty())
        product_.settings.report->add(failure_.c_str());
    return !hasFailed_;
}

int RunFilesAction::act(RunAction action)
{
    switch (action) {
    case RunAction::openDocument:
    case RunAction::openUrl:
        return openDocument();
    case RunAction::runProgram:
        return runProgram();
    case RunAction::runProgramEx:
        return runProgramEx();
    case RunAction::copyFile:
        return copyFile();
    case RunAction::registry:
        return changeRegistry();
    case RunAction::removeFile:
        return removeFile();
    case RunAction::removeFolder:
        return removeFolder();
    case RunAction::createFile:
        return createFile();
    case RunAction::changeOwner:
        return changeOwner();
    }
    return 1;
}

void RunFilesAction::readDetails(const char* tag)
{
    for (const TUtils::CharString& word : element_.list("Details")) {
        const int detail = valueOf(detailNames, word.c_str());
        if (detail == 0)
            PConsole::print(log_, "WARNING: Unrecognized details flag (%s) for tag %s", word.c_str(), tag);
        details_ |= detail;
    }
}

void RunFilesAction::readTarget()
{
    target_ = element_.text();
    if (!(details_ & noExpansion)) variables_.expand(element_.text(), target_);
    if (!element_.is(ActionElement("OpenURL")) && !(details_ & noPathCorrection))
        TUtils::editText(target_, TUtils::cleanPath);
    const int letters = details_ & (lowercase | uppercase);
    const auto convert = [&](char first, char last) {
        for (char& c : target_)
            if (c >= first && c <= last) c = static_cast<char>(c ^ 0x20);
    };
    if (letters == lowercase) convert('A', 'Z');
    if (letters == uppercase) convert('a', 'z');
}

bool RunFilesAction::isTrue(ActionAttribute attribute) const
{
    return product_.description.isOn(element_, attribute);
}

std::string RunFilesAction::pathOf(ActionAttribute attribute) const
{
    std::string path;
    variables_.expand(get(attribute), path);
    TUtils::editText(path, TUtils::cleanPath);
    return path;
}

int RunFilesAction::runFlags() const
{
    const bool isSilent = get("ErrorOutput") && !isTrue("ErrorOutput");
    return (isTrue("Wait") ? runWait : 0) | (isTrue("AsRoot") ? runAsRoot : 0) |
           (isTrue("Asynchronous") ? runAsynchronous : 0) |
           (element_.number(ActionAttribute("ProgressUpdate"), 0) != 0 ? runUpdateProgress : 0) |
           (isSilent ? runNoErrorOutput : 0);
}

int RunFilesAction::openDocument()
{
    const ErrorCode error =
        product_.system.runProgram({.file = target_.c_str(), .flags = runFlags() | runOpenDocument}, ui_);
    const std::string reason = error ? std::string(" | ") + error.toString().c_str() : "";
    PConsole::print(log_, "%s%s was %sopened: (%d%s) \"%s\"", error ? "ERROR: " : "",
                    element_.is(ActionElement("OpenURL")) ? "URL" : "Document", error ? "NOT " : "",
                    error.getCode(), reason.c_str(), target_.c_str());
    return error.getCode();
}

int RunFilesAction::start(const char* program, const RunProgramParams* params)
{
    const std::string arguments = expandArguments(variables_, get("Arguments"));
    const std::string folder = pathOf("WorkDir");
    const ProgramStart start = {.file = program,
                                .arguments = arguments.c_str(),
                                .flags = runFlags(),
                                .folder = folder.c_str(),
                                .pollInterval = 10 * element_.number(ActionAttribute("ProgressUpdate"), 0),
                                .extended = params};
    return startProgramAndReport(product_, start, ui_, params ? "RunProgramEx" : "RunProgram",
                                 (details_ & lessDebug) != 0)
        .getCode();
}

int RunFilesAction::runProgram()
{
    if (hasEmptyTarget()) return 1;
    return start(target_.c_str(), nullptr);
}

int RunFilesAction::runProgramEx()
{
    RunProgramParams params;
    TUtils::CharString program;
    if (const auto error = readRunProgramEx(element_, variables_, log_, params, program)) {
        PConsole::print(log_, "ERROR: Failed to extract extended run program params: %s",
                        error.toString().c_str());
        return error.getCode();
    }
    return start(program.c_str(), &params);
}

int RunFilesAction::copyFile()
{
    if (hasEmptyTarget() || hasEmptyStart(get("Dest"))) return 1;
    failure_ = "FAILED to copy " + target_;
    if (!get("Dest")) {
        PConsole::print(log_, "ERROR: Copy file without Dest attribute!");
        return 1;
    }
    const std::string destination = pathOf("Dest");
    const bool done = ::copyFile(target_.c_str(), destination.c_str());
    const std::string link = done ? "" : linkInWay(target_) + linkInWay(destination);
    failure_ = done ? "" : failure_ + " to " + destination + link;
    PConsole::print(log_, "%sAdditional copy %s: \"%s\"%s", done ? "" : "ERROR: ", done ? "" : "FAILED ",
                    destination.c_str(), link.c_str());
    return done ? 0 : 1;
}

int RunFilesAction::changeRegistry()
{
    hasFailed_ = !performRegistryActions(product_, ui_, element_);
    return hasFailed_ ? 1 : 0;
}

// Such a path leads to a place that the description doesn't mean.
bool RunFilesAction::hasEmptyStart(const char* path)
{
    const std::string missing = variables_.emptyStart(path);
    if (missing.empty()) return false;
    const std::string text =
        std::string(element_.name()) + ": " + path + " is no place, since " + missing + " is empty";
    PConsole::print(log_, "ERROR: %s", text.c_str());
    // What wasn't installed needn't be removed.
    if (!element_.is(ActionElement("RemoveFile")) && !element_.is(ActionElement("RemoveDir")))
        failure_ = text;
    return true;
}

bool RunFilesAction::hasEmptyTarget()
{
    return !(details_ & noExpansion) && hasEmptyStart(element_.text());
}

int RunFilesAction::removeFile()
{
    if (hasEmptyTarget()) return 1;
    if (platform::remove_file(target_) == 0) {
        PConsole::print(log_, "Additionally removed file : \"%s\"", target_.c_str());
        return 0;
    }
    const bool exists = TUtils::fileExists(target_.c_str());
    if (exists) failure_ = "FAILED to delete " + target_;
    PConsole::print(log_,
                    exists ? "ERROR: Remove file could not remove file \"%s\"!"
                           : "WARNING: Tried to remove a file that doesn't exist \"%s\".",
                    target_.c_str());
    return exists ? 1 : 0;
}

int RunFilesAction::removeFolder()
{
    if (hasEmptyTarget()) return 1;
    std::string folder = target_;
    while (folder.ends_with('/') || folder.ends_with('\\'))
        folder.pop_back();
    const bool existed = TUtils::isDirectory(folder.c_str());
    // Behind a link lies somebody else's folder.
    if (existed && !platform::is_link(folder)) {
        if (details_ & recursive)
            InstallerFileUtils::removeFilesRecursive(folder.c_str(), "*", true);
        else
            platform::remove_directory(folder);
    }
    const bool exists = TUtils::isDirectory(folder.c_str()) || folder.empty();
    PConsole::print(log_,
                    exists    ? "ERROR: Remove dir could not remove directories \"%s\"!"
                    : existed ? "Additionally removed dir : \"%s\""
                              : "WARNING: Tried to remove a directory that doesn't exist \"%s\".",
                    target_.c_str());
    return exists ? 1 : 0;
}

int RunFilesAction::createFile()
{
    hasFailed_ = true;
    if (!get("Dest")) {
        PConsole::print(log_, "ERROR: Create file without Dest attribute (alias: \"%s\")!", target_.c_str());
        return 1;
    }
    if (hasEmptyStart(get("Dest"))) return 1;
    const std::string folder = pathOf("Dest");
    std::uint32_t mode = 0444;
    const char* modeText = get("FileMod");
    if (modeText && !TUtils::parseUInt32Strict(&mode, modeText, 8))
        PConsole::print(log_, "WARNING: Failed to parse file modification - provided string: %s", modeText);
    try {
        extractAlias(product_, target_.c_str(), folder.c_str(), isTrue("ExpandVarsInFile"),
                     isTrue("StripExeExt"), mode);
    } catch (const InstallerError& error) {
        PConsole::print(log_, "%s", error.what());
        product_.settings.report->add(error.what());
        return 1;
    }
    PConsole::print(log_, "Created a file from alias(%s) : \"%s\" (0%o)", target_.c_str(), folder.c_str(),
                    mode);
    hasFailed_ = false;
    return 0;
}

int RunFilesAction::changeOwner()
{
    PConsole::print(log_, "WARNING: Change file owner is NOT implemented on Windows!");
    return -1;
}

int runFiles(Product& product, InstallerUI* ui, const char* tag)
{
    if (!tag) return -1;
    PConsole::print(product.settings.log, "Running Files for installation tag: <%s>", tag);
    int result = 0;
    const std::vector<DescriptionElement> lists = product.description.allNamed(tag);
    for (const DescriptionElement& list : lists) {
        if (!product.description.holds(list)) continue;
        for (const DescriptionElement& child : list.children()) {
            if (!product.description.holds(child)) continue;
            if (!RunFilesAction(product, ui, child).perform(tag)) result = 1;
        }
        if (ui) ui->appendLogText(nullptr, true);
    }
    if (lists.empty())
        PConsole::print(product.settings.log, "WARNING: No <%s> tag found in installation.", tag);
    if (result != 0) product.failed = true;
    return result;
}

int preUninstall(Product& product, InstallerUI& ui)
{
    if (!std::exchange(product.preUninstallDone, true)) runFiles(product, &ui, "PreUninstall");
    return 0;
}
