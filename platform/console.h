#pragma once

#include <cstdio>
#include <string_view>

namespace platform {

// True when standard output is a terminal that shows colours.
bool console_has_colors();
// True when somebody reads what is printed: on a terminal, in a file or through a pipe. Desktops start
// programs without any of these.
bool output_is_read();
bool input_is_terminal(); // somebody can answer
// Size of the terminal behind standard output; false, and nothing changed, when there is none.
bool console_size(int& columns, int& rows);

// Lets a standard stream, such as stdout, write to a file from now on, emptied or created. Returns an error
// number, and the stream stays where it was.
int redirect_stream(std::FILE* stream, std::string_view path);

} // namespace platform
