#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

// The MD5 digest (RFC 1321) of all bytes, zeros included. Stored passwords have it; for anything new take
// something stronger.
std::array<std::uint8_t, 16> md5_final(std::string_view bytes);
// The same as 32 hexadecimal digits in lower case.
std::string md5_hex(std::string_view text);

// Takes as long for texts that differ at once as for equal ones, so that a digest can't be guessed digit by
// digit.
bool equal_in_constant_time(std::string_view a, std::string_view b);
