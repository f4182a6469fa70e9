#pragma once

#include <string_view>

namespace platform {

// Tells another program, which made an event of this name and waits for it. False when there is none.
bool signal_event(std::string_view name);

} // namespace platform
