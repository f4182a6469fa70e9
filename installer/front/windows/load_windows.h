#pragma once

#include <string>

// The same program with windows. It takes what the packer has written into this one.
using RunWithWindows = int (*)(int count, char** words, const volatile void* patchedBlocks);

// Null where no window can be shown; `fault` says why, to go on behind "as".
RunWithWindows loadWindows(std::string& fault);
