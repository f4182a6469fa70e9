#include "installer/front/interface_choice.h"
#include "installer/front/run_context.h"
#include "installer/front/uninstaller_copies.h"
#include "installer/payload/installer_files.h"
#include "installer/records/action_log.h"
#include "installer/records/own_records.h"
#include "installer/system/change_lock.h"
#include "installer/system/file_copy.h"
#include "platform/environment.h"
#include "platform/file.h"
#include "platform/named_event.h"
#include "platform/own_file.h"
#include "platform/path.h"
#include "platform/process.h"
#include "utility/buffer_stream.h"
#include "utility/error_text.h"
#include "utility/files.h"
#include "utility/xml.h"

#include <cerrno>
#include <string>
#include <vector>

using TUtils::CharString;
using TUtils::ErrorCode;

namespace {

constexpr const char* here = "uninstallationMain";

// The copy that does the work.
ErrorCode uninstall(RunContext& run)
{
    platform::signal_event("TavroUninstallerStart");
    const CommandLineArguments& arguments = run.arguments;
    char program[1560];
    holdUninstallerCopy(arguments.log->c_str());
    if (TUtils::getModuleFileName(program, sizeof program)) holdUninstallerCopy(program);
    if (auto error = run.installer.init(arguments.log->c_str(), 0, initUninstall, PayloadKind::actionLog))
        return ErrorCode::wrap(std::move(error), here, -1, "Uninstallation initialization failed.");
    if (!run.ui.isWindowed() && arguments.quiet > 0 && !arguments.automatic) {
        run.ui.showMessage("Using '-quiet' option, without '-auto'. Uninstallation may block for input.",
                           nullptr, MessageKind::warning);
    }
    return runDialogs(run, arguments.automatic ? "autoUninstall" : "uninstall", here,
                      "Initialization of input provider failed.");
}

std::vector<std::string> wordsForCopy(const RunContext& run, const char* program, const char* log)
{
    const CommandLineArguments& arguments = run.arguments;
    std::vector<std::string> words = {program, std::string("-uninstall=") + log,
                                      std::string("-uninstallApp=") + arguments.uninstallApp->c_str(),
                                      "-child"};
    // Without a display it comes to a console as we did, and knows that nobody has chosen that.
    if (!run.ui.isWindowed() && (arguments.gui == 0 || hasDisplay())) words.push_back("-gui=0");
    words.push_back("-quiet=" + std::to_string(arguments.quiet));
    if (arguments.automatic) words.push_back("-auto");
    if (arguments.debug != 0) words.push_back("-debug=" + std::to_string(arguments.debug));
    return words;
}

std::string commandLine(const std::vector<std::string>& words)
{
    std::string line;
    for (const std::string& word : words)
        line += (line.empty() ? "\"" : " \"") + word + "\"";
    return line;
}

// Starts the copy, or this program itself where the temporary folder lets no programs run: it can be removed
// while it runs. We end with the uninstaller, for scripts that ask how it went. When it has no questions to
// ask, it goes on even if our terminal closes.
int startCopy(RunContext& run, std::vector<std::string> words)
{
    const bool asks = !run.arguments.automatic;
    const std::string folder = platform::absolute_path(TUtils::getTempPath());
    platform::override_environment("TMPDIR", folder); // a relative one means nothing in there
    const platform::program_settings settings = {.folder = folder, .own_session = !asks};
    int error = 0;
    for (const std::string& program : {words[0], std::string(platform::own_program)}) {
        words[0] = program;
        platform::process uninstaller;
        error = uninstaller.start(words, settings);
        if (error == EACCES) {
            removeUninstallerCopy(program.c_str());
            continue;
        }
        if (error == 0) run.ui.setExitCode(uninstaller.wait().value_or(-1));
        break;
    }
    return error;
}

// A disk that is full has no room for a copy. Then the file itself has to do.
std::string copyOrItself(const std::string& path, const char* extension, std::uint32_t flags = 0)
{
    const CharString copy = copyForUninstaller(path.c_str(), extension, flags);
    return copy.isNull() ? path : std::string(copy.view());
}

// What was cut off lacks the end of its first element. It may still have pages, which remove less than all.
bool isWhole(const std::string& description)
{
    FileBytes file;
    if (InstallerFileUtils::readFileBuf(description.c_str(), file, PFileStream::own)) return false;
    PBufStream stream(file.data.get(), file.size);
    PXML tree;
    return !tree.ParseStreamStrict(stream, 0) && tree.count() > 0 &&
           file.view().find("</" + std::string(tree.name(0))) != std::string_view::npos;
}

ErrorCode checkRecords(const std::string& log)
{
    ParsedActionLog records;
    const bool isLogRead = !readActionLog(log.c_str(), records) && !records.descriptionPath.empty();
    const std::string path = isLogRead ? records.descriptionPath : log;
    if (isLogRead && isWhole(path)) return {};
    return ErrorCode::make(
        here, -7, "Nothing was removed, as %s is %s. Install the product again, then it can be removed.",
        path.c_str(), platform::examine(path) ? "damaged" : "missing");
}

ErrorCode startUninstaller(RunContext& run)
{
    std::string log = platform::absolute_path(run.arguments.log->view());
    if (!platform::examine(log) && hasUnfinishedLog(log)) { // of an installation that was cut off
        log = unfinishedLogOf(log);
        removeCutLine(log);
    }
    const std::string objection = objectionToRecords(log);
    if (!objection.empty()) return ErrorCode::make(here, -6, "Nothing was removed. %s", objection.c_str());
    if (!platform::examine(TUtils::getTempPath()))
        return ErrorCode::make(here, -2, "Nothing was removed. %s", temporaryFault().c_str());
    if (auto error = checkRecords(log)) return error;
    std::string logCopy, programCopy;
    {
        const ChangeLock lock; // another uninstaller would take a new copy for an abandoned one
        removeAbandonedCopies();
        logCopy = copyOrItself(log, ".log", PFileStream::own);
        holdUninstallerCopy(logCopy.c_str());
        programCopy = copyOrItself(platform::own_program, ".dll");
        holdUninstallerCopy(programCopy.c_str());
    }
    platform::file copy;
    if (programCopy != platform::own_program && copy.open(programCopy, platform::open_mode::access) == 0)
        platform::make_executable(copy);
    const auto words = wordsForCopy(run, programCopy.c_str(), logCopy.c_str());
    PConsole::print(&run.log, "Calling uninstaller process. Command line: %s", commandLine(words).c_str());
    run.log.close().release();
    if (const int error = startCopy(run, words)) {
        removeUninstallerCopy(logCopy.c_str());
        removeUninstallerCopy(programCopy.c_str());
        return ErrorCode::make(here, -5, "Unable to create uninstall process! (%s)",
                               TUtils::systemErrorText(error).c_str());
    }
    run.uninstallerStarted = true;
    return ErrorCode::make(here, 1, "All fine");
}

} // namespace

ErrorCode uninstallationMain(RunContext& run)
{
    if (!run.arguments.log || !run.arguments.uninstallApp) {
        return ErrorCode::make(here, -1,
                               "Action log and uninstall app name are required, but were not specified.");
    }
    PConsole::print(&run.log, "Uninstalling. Uninstall file: %s", run.arguments.log->c_str());
    return run.arguments.child ? uninstall(run) : startUninstaller(run);
}
