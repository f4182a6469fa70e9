#pragma once

#include <string>
#include <string_view>
#include <vector>

// A command line's words by the rules that product descriptions were written for: double quotes hold a word
// together, and a backslash counts only before one.
std::vector<std::string> splitArguments(std::string_view line);
