#include "installer/front/common_main.h"

#include "installer/front/build_info.h"
#include "installer/front/run_context.h"
#include "installer/front/uninstaller_copies.h"
#include "platform/named_event.h"
#include "platform/system.h"
#include "utility/files.h"

#include <atomic>
#include <cstdio>
#include <memory>
#include <mutex>
#include <string>

using TUtils::CmdParamList;
using TUtils::ErrorCode;

namespace {

std::mutex dialogsLock;
DialogManager* currentDialogs = nullptr;
std::atomic<bool> endRequested = false;

// Lets requestEnd() find the run while it lasts.
class RunIsOn
{
  public:
    explicit RunIsOn(DialogManager& dialogs) { set(&dialogs); }
    ~RunIsOn() { set(nullptr); }
    RunIsOn(const RunIsOn&) = delete;
    RunIsOn& operator=(const RunIsOn&) = delete;

  private:
    static void set(DialogManager* dialogs)
    {
        const std::lock_guard guard(dialogsLock);
        currentDialogs = dialogs;
    }
};

// Before there is an interface.
int showFatalError(const ErrorCode& error, bool detailed)
{
    std::fprintf(stderr, "%s\n", formatErrorChain(error, detailed).c_str());
    return error.getCode();
}

bool checkAdministrator(RunContext& run)
{
    if (platform::is_administrator()) return true;
    run.ui.showMessage(
        run.arguments.child
            ? "Could not start with administrator access.\n Please restart with elevated rights."
            : "This program requires administrator access.\nPlease restart with elevated rights.",
        nullptr, MessageKind::error);
    run.ui.setExitCode(-1);
    return false;
}

ErrorCode installOrUninstall(RunContext& run)
{
    constexpr const char* here = "runInstallerBody";
    const CommandLineArguments& arguments = run.arguments;
    run.installer.setLog(&run.log, arguments.debug);
    if (arguments.configFile) run.installer.setConfigFile(arguments.configFile->c_str());
    run.installer.setCommandLine(&run.parameters);
    VariableManager& variables = *run.installer.getVariableManager();
    if (auto error = variables.init("HostInstallation", &run.installer, &run.log)) return error;
    if (!arguments.log && !arguments.uninstallApp) return installationMain(run);
    if (auto error = endWithUsage(run, here)) return error;
    return uninstallationMain(run);
}

int runInstallerBody(RunContext& run)
{
    if (run.arguments.help <= 0 && !checkAdministrator(run)) return -1;
    ErrorCode error;
    try {
        error = installOrUninstall(run);
    } catch (const std::exception& exception) {
        error = ErrorCode::make("runInstallerBody", -1, "%s", exception.what());
    }
    if (error && !run.ui.hasExitCode()) {
        PConsole::print(&run.log, "ERROR: %s", error.toString().c_str());
        run.ui.showMessage(formatErrorChain(error, run.arguments.debug > 1).c_str(), nullptr,
                           MessageKind::error);
    }
    return error.getCode();
}

int runInstaller(const CmdParamList& parameters, const CommandLineArguments& arguments, PFileConsole& log,
                 MakeWindows makeWindows)
{
    const auto interface = createInterface(arguments, makeWindows);
    if (!interface) return -1;
    Installer installer;
    installer.setIgnoreErrors(arguments.ignoreErrors != 0);
    installer.setSharedFolder(arguments.sharedFolder != 0);
    GenericUI& ui = *interface;
    ui.setInstaller(&installer);
    installer.setWindowed(ui.isWindowed());
    DialogManager dialogs(installer, ui, &log);
    ui.setDialogManager(&dialogs);
    const RunIsOn runIsOn(dialogs);

    RunContext run{parameters, arguments, log, installer, ui, dialogs};
    int result = dialogs.exitCode(ui.runMainLoop([&] { return runInstallerBody(run); }));
    const DialogRecord* last = installer.getDialog(dialogs.currentDialogId());
    const bool isAtEnd = dialogs.isFinished() || (last && last->is(specialFinish));
    const bool isRefused = last && last->is(specialBadFinish); // after the older version had gone
    if ((!isAtEnd || isRefused) && installer.revertAbandonedUninstallation() != 0) {
        std::fprintf(stderr, "The installed version could not be brought back whole.\n");
        result = -1;
    }
    PConsole::print(&log, "(Un)Installation finished (res=%d)", result);
    installer.releaseRunData();
    if (arguments.uninstallApp && !run.uninstallerStarted) platform::signal_event("TavroUninstallerEnd");
    return result;
}

} // namespace

void requestEnd()
{
    endRequested = true;
    const std::lock_guard guard(dialogsLock);
    if (currentDialogs) currentDialogs->requestCancel();
}

bool isEndRequested()
{
    return endRequested;
}

int commonMain(const CmdParamList& parameters, MakeWindows makeWindows)
{
    if (parameters.find("testRun") >= 0) return 0;
    PFileConsole log;
    CommandLineArguments arguments;
    const ErrorCode debugError = arguments.initDebug(parameters, log);
    PConsole::print(&log, "Running commonMain()");
    if (debugError) return showFatalError(debugError, false);
    PConsole::print(&log, "Installer build: %s from %s", buildRevision, buildDate);
    const ErrorCode error = arguments.initArguments(parameters, log);
    if (error) return showFatalError(error, arguments.debug > 1);
    if (arguments.uninstallApp && !arguments.child) leaveServer();
    resolveInterface(arguments);

    const int result = runInstaller(parameters, arguments, log, makeWindows);
    if (arguments.child) {
        char program[1560];
        if (arguments.log) removeUninstallerCopy(arguments.log->c_str());
        if (TUtils::getModuleFileName(program, sizeof program)) removeUninstallerCopy(program);
    }
    return result;
}
