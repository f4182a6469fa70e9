#pragma once

#include <cstdint>

namespace TUtils {

// Writes the value in a radix from 2 to 16; any other gives an empty text. A size that is too small keeps the
// low digits. Only radix 10 has a minus sign.
void int64ToString(std::int64_t value, char* buffer, int radix, int size);
void uint64ToString(std::uint64_t value, char* buffer, int radix, int size);

// Blanks, a sign, then digits to the end of the text; 0 for anything else. Wraps when it is too large.
std::int32_t parseInt(const char* text);
// The whole text or nothing: the output is only written when these are true.
bool parseInt32Strict(std::int32_t* output, const char* text);
bool parseUInt32Strict(std::uint32_t* output, const char* text, int radix = 10);

} // namespace TUtils
