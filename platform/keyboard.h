#pragma once

#include <cstdint>

namespace platform {

// What a key types without Shift: an ASCII character, letters in upper case, or 0 when that isn't known. The
// numbers are those of the window system's key event.
int character_without_shift(std::uint32_t scan_code, std::uint32_t modifiers);

} // namespace platform
