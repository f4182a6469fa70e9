#pragma once

#include <cstdint>

namespace platform {

// The numbers are those of the window system's key event.

// What a key types without Shift: an ASCII character, letters in upper case, or 0 when that isn't known.
int character_without_shift(std::uint32_t scan_code, std::uint32_t modifiers);
// Whether the key is down at this moment. Where that isn't known, it is.
bool is_key_down(std::uint32_t scan_code);

} // namespace platform
