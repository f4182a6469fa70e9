#pragma once

#include <string>
#include <string_view>

// What the writers of command files and scripts share. They append to a text with line feeds; to_crlf() turns
// it into what files and the clipboard hold.

[[gnu::format(printf, 2, 3)]] void script_printf(std::string& out, const char* format, ...);

// For texts between double quotes: a backslash comes before each of these characters.
std::string escape_characters(std::string_view text, std::string_view special);

// Each line feed gets a carriage return in front of it, unless it has one.
std::string to_crlf(std::string_view text);
