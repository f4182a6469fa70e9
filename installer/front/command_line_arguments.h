#pragma once

#include "installer/variables/limited_text.h"
#include "utility/cmd_param_list.h"
#include "utility/console.h"

#include <optional>

// The options of a run: from the command line, then from the overrides that the installer was packed with.
class CommandLineArguments
{
  public:
    // Settles the level of debugging, which the environment may raise, and opens the log for it.
    TUtils::ErrorCode initDebug(const TUtils::CmdParamList& parameters, PFileConsole& log);
    // Applies every parameter; each bad one is a record of the error. Names that aren't known are the
    // product's own.
    TUtils::ErrorCode initArguments(const TUtils::CmdParamList& parameters, PConsole& log);
    static bool knows(const TUtils::CmdParam& parameter);
    static const char* findLike(const TUtils::CmdParam& parameter); // an option that it may mean, or null

    std::optional<PathText> bin;          // the archive, in place of the installer's own
    std::optional<PathText> fileTree;     // a folder with all files
    std::optional<PathText> configFile;   // the answers file
    std::optional<PathText> log;          // the action log of a product to uninstall
    std::optional<PathText> uninstallApp; // that product's name
    int debug = 0;                        // 0 to 4
    int gui = -1;                         // not set
    int quiet = -1;
    int automatic = 0;
    int child = 0; // the uninstaller's copy of itself
    int testRun = 0;
    int help = 0; // 2 shows all options
    int binaryOffset = 0;
    int backup = 1;
    int ignoreErrors = 0;
    int sharedFolder = 0;

  private:
    bool applyOption(const TUtils::CmdParam& parameter);
    void openDebugLog(PFileConsole& log) const;
};
