#pragma once

#include <string>
#include <string_view>

// Writes a text to standard output. Escape sequences in it choose colours where `colour` is set and the
// output is a terminal that shows them; else they are left out. Without `colour` they are removed from the
// caller's text as well.
void tutils_cprint(bool colour, char* text);

namespace TUtils {

// The same text as a terminal that shows colours is sent it.
std::string terminalText(std::string_view text);

// The terminal behind standard output. False when there is none.
bool getConsoleSize(int* columns, int* rows);

} // namespace TUtils
