#pragma once

#include <string_view>

namespace platform {

// Shows the text to somebody who watches this process with a debugger, on standard error, and to nobody else.
void write_to_debugger(std::string_view text);

} // namespace platform
