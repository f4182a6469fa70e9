#pragma once

#include <string>
#include <string_view>
#include <vector>

// A command line's words by the rules that product descriptions were written for: double quotes hold a word
// together, and a backslash counts only before one.
std::vector<std::string> splitArguments(std::string_view line);

class VariableManager;
// The line with the value of each [NAME]. One that stands between double quotes can't end them and add words.
std::string expandArguments(VariableManager& variables, const char* line);
