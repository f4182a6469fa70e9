#pragma once

#include <string_view>

// Whether a packed installer is as it was packed: it ends with a check sum of all before it, which a
// signature may follow.
bool verifyPayloadChecksum(const char* path);

// Stands before the 16 bytes of the check sum.
inline constexpr std::string_view checksumMarker = "MD5SUM: ";
