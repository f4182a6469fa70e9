#pragma once

#include <string>
#include <string_view>

// Text on one line of a command file: \n, \q for a double quote, and \\.
std::string escape_command_text(std::string_view text);
// A backslash before any other character stays.
std::string unescape_command_text(std::string_view text);
