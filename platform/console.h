#pragma once

namespace platform {

// True when standard output is a terminal that shows colours.
bool console_has_colors();
// Size of the terminal behind standard output; false, and nothing changed, when there is none.
bool console_size(int& columns, int& rows);

} // namespace platform
