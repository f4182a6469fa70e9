#pragma once

#include <string>
#include <string_view>
#include <vector>

// White space separates words, except between double quotes, which aren't kept. Before a quote, \" is a quote
// and \\ a backslash; anywhere else backslashes are ordinary, so that paths need no care.
std::vector<std::string> split_command_words(std::string_view text);
