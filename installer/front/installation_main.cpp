#include "installer/front/common_main.h"
#include "installer/front/patched_blocks.h"
#include "installer/front/run_context.h"
#include "installer/front/usage.h"
#include "installer/payload/payload_checksum.h"
#include "utility/ascii.h"
#include "utility/files.h"

#include <algorithm>
#include <cstdio>

using TUtils::ErrorCode;

namespace {

constexpr const char* here = "installationMain";

struct Payload {
    PathText path;
    std::int64_t offset = 0;
    PayloadKind kind = PayloadKind::archive;
    bool isOurs = false; // in the installer's own file
};

ErrorCode findPayload(const CommandLineArguments& arguments, Payload& payload)
{
    if (arguments.bin) {
        payload = {*arguments.bin, arguments.binaryOffset};
    } else if (arguments.fileTree) {
        payload = {*arguments.fileTree, 0, PayloadKind::fileTree};
    } else if (const auto offset = payloadOffset()) {
        char path[1560];
        if (!TUtils::getModuleFileName(path, sizeof path))
            return ErrorCode::make(here, -1, "Fatal installer error - obtaining installation file name.");
        payload = {path, *offset, PayloadKind::archive, true};
    }
    return {};
}

ErrorCode checkWhole(const Payload& payload)
{
    if (!payload.isOurs || verifyPayloadChecksum(payload.path.c_str())) return {};
    return ErrorCode::make(
        here, -3, "The checksum of the installation does not match. This could indicate a broken download.");
}

// Options that aren't the installer's may be the product's. Nobody would hear of others, and an answers file,
// say, would count for nothing.
void tellOfMisspeltOptions(RunContext& run)
{
    for (const TUtils::CmdParam& parameter : run.parameters) {
        const char* meant = CommandLineArguments::findLike(parameter);
        if (!meant) continue;
        FileBytes description;
        run.installer.GetAliasData("install.xml", description).release();
        const auto named = std::ranges::search(description.view(), parameter.name.view(), {},
                                               TUtils::lowerCase, TUtils::lowerCase);
        if (named.empty())
            std::fprintf(stderr, "-%s: there is no such option. Is -%s meant?\n", parameter.name.c_str(),
                         meant);
    }
}

} // namespace

ErrorCode endWithUsage(RunContext& run, const char* location)
{
    if (run.arguments.help <= 0) return {};
    printUsage(run.ui, run.arguments.help);
    run.ui.setExitCode(0);
    return ErrorCode::make(location, 1);
}

ErrorCode runDialogs(RunContext& run, const char* inputMode, const char* location, const char* failure)
{
    if (!run.ui.isWindowed()) {
        if (const int result = run.ui.initInputProvider(inputMode))
            return ErrorCode::make(location, result, "%s", failure);
        // The interface refuses to cancel while nobody answers its questions, so it is asked again.
        if (isEndRequested() && run.dialogs.requestCancel()) return {};
    }
    return run.dialogs.run();
}

ErrorCode installationMain(RunContext& run)
{
    const CommandLineArguments& arguments = run.arguments;
    if (arguments.configFile && arguments.configFile->empty()) // as a script's empty variable gives it
        return ErrorCode::make(here, -1, "The option -configFile names no file.");
    Payload payload;
    if (auto error = findPayload(arguments, payload)) return error;
    if (payload.path.empty()) {
        if (auto error = endWithUsage(run, here)) return error;
        return ErrorCode::make(
            here, -2,
            "The installer is missing the installer binary and has none specified on the command line.");
    }
    if (payload.kind == PayloadKind::fileTree) {
        PConsole::print(&run.log, "Early initialization installation with file tree: %s",
                        payload.path.c_str());
    } else {
        PConsole::print(&run.log, "Early initialization installation with file: %s and offset: %d",
                        payload.path.c_str(), static_cast<int>(payload.offset));
    }
    const int flags = arguments.backup != 0 ? initMakeBackup : 0;
    if (auto error = run.installer.init(payload.path.c_str(), payload.offset, flags, payload.kind)) {
        auto damage = checkWhole(payload); // says more
        return damage ? std::move(damage) : std::move(error);
    }
    if (auto error = run.installer.executeCommandLineOverrides(run.ui)) return error;
    if (auto error = endWithUsage(run, here)) return error;
    tellOfMisspeltOptions(run);
    run.installer.showSplashScreen(run.ui);

    if (auto error = checkWhole(payload)) return error;
    if (payload.isOurs) PConsole::print(&run.log, "Checksum successfully verified.");

    const char* inputMode = arguments.automatic ? "autoInstall" : "";
    if (arguments.configFile) inputMode = arguments.configFile->c_str();
    if (!run.ui.isWindowed() && arguments.quiet > 0 && !*inputMode) {
        run.ui.showMessage(
            "Using '-quiet' option, without '-auto' or '-configFile'. Installation may block for input.",
            nullptr, MessageKind::warning);
    }
    return runDialogs(run, inputMode, here, "Initialization of input provider failed!");
}
