#pragma once

#include "installer/front/command_line_arguments.h"
#include "installer/ui/generic_ui.h"

// All that one run consists of.
struct RunContext {
    const TUtils::CmdParamList& parameters;
    const CommandLineArguments& arguments;
    PFileConsole& log;
    Installer& installer;
    GenericUI& ui;
    DialogManager& dialogs;
    bool uninstallerStarted = false; // another process goes on
};

// Both end with a positive code when there is nothing more to do. An exit code that the interface has been
// given says that this is no failure.
TUtils::ErrorCode installationMain(RunContext& run);
TUtils::ErrorCode uninstallationMain(RunContext& run);

// Shows the usage if it was asked for, and gives the error that ends the run then.
TUtils::ErrorCode endWithUsage(RunContext& run, const char* location);
// Asks the user or answers by itself, then walks through the dialogs.
TUtils::ErrorCode runDialogs(RunContext& run, const char* inputMode, const char* location,
                             const char* failure);
