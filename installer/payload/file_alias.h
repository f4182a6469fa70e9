#pragma once

#include <algorithm>
#include <string>

// The alias of a file that the description gives none: its path without separators and colons.
inline std::string fileAlias(std::string path)
{
    std::erase_if(path, [](char c) { return c == '/' || c == '\\' || c == ':'; });
    return path;
}
