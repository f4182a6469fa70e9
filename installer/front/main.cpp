#include "installer/front/patched_blocks.h"
#include "installer/front/program_main.h"
#include "installer/front/windows/load_windows.h"
#include "platform/system.h"

// The program knows the console and needs nothing but the system's C library. For windows it loads itself
// once more, with all that they need.
int main(int count, char** words)
{
    platform::prepare_process();
    if (wantsWindows(count, words)) {
        std::string fault;
        if (const auto runWithWindows = loadWindows(fault))
            return runWithWindows(count, words, patchedBlocks());
        if (!goesOnWithoutWindows(fault)) return -1;
    }
    return programMain(count, words, nullptr);
}
