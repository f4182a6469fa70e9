#include "installer/front/common_main.h"
#include "platform/caller.h"
#include "platform/file_access.h"
#include "platform/system.h"
#include "utility/cpu_features.h"

#include <cstdio>

int main(int count, char** words)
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

    TUtils::CharStringArray arguments;
    for (int i = 1; i < count; ++i)
        arguments.append(words[i]);
    TUtils::CmdParamList parameters;
    if (parameters.parse(arguments) != 0) {
        std::fputs("ERROR: Command line couldn't be parsed. Exiting!\n", stderr);
        return -1;
    }
    return commonMain(parameters);
}
