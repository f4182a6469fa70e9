#include "installer/front/windows/load_windows.h"

extern "C" int runWithWindows(int count, char** words, const volatile void* patchedBlocks);

RunWithWindows loadWindows(std::string&)
{
    return runWithWindows;
}
