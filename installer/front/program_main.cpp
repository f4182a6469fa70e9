#include "installer/front/program_main.h"

#include "installer/front/common_main.h"
#include "platform/caller.h"
#include "platform/file_access.h"
#include "platform/system.h"
#include "utility/cpu_features.h"

#include <cstdio>

namespace {

bool parse(TUtils::CmdParamList& parameters, int count, char** words)
{
    TUtils::CharStringArray arguments;
    for (int i = 1; i < count; ++i)
        arguments.append(words[i]);
    return parameters.parse(arguments) == 0;
}

} // namespace

bool wantsWindows(int count, char** words)
{
    TUtils::CmdParamList parameters;
    if (!parse(parameters, count, words) || parameters.find("testRun") >= 0) return false;
    CommandLineArguments arguments;
    PFileConsole nowhere;
    if (arguments.initArguments(parameters, nowhere)) return false;
    resolveInterface(arguments);
    return arguments.gui > 0 && hasDisplay();
}

int programMain(int count, char** words, MakeWindows makeWindows)
{
    platform::prepare_process();
    platform::serve_caller();
    platform::share_new_files();
    char message[1024];
    if (const int result = TUtils::checkCpuFeatures(message, sizeof message)) {
        std::fprintf(stderr, "%s\n", message);
        return result;
    }
    platform::call_on_termination(requestEnd);

    TUtils::CmdParamList parameters;
    if (!parse(parameters, count, words)) {
        std::fputs("ERROR: Command line couldn't be parsed. Exiting!\n", stderr);
        return -1;
    }
    return commonMain(parameters, makeWindows);
}
