/*
 * Computes MD5 digests, writes them as hexadecimal digits and compares texts without stopping at
 * the first difference.
 */
#include "player/base/md5.h"

#include "utility/md5.h"

std::array<std::uint8_t, 16> md5_final(std::string_view bytes)
{
    return TUtils::computeMd5(bytes);
}

std::string md5_hex(std::string_view text)
{
    static constexpr char digits[] = "0123456789abcdef";
    std::string hex;
    for (const std::uint8_t byte : md5_final(text))
        hex += {digits[byte >> 4], digits[byte & 15]};
    return hex;
}

bool equal_in_constant_time(std::string_view a, std::string_view b)
{
    if (a.size() != b.size()) return false;
    // Gathers the differing bits of all positions; volatile keeps the compiler from leaving the
    // loop early.
    volatile unsigned char different = 0;
    for (std::size_t i = 0; i < a.size(); ++i)
        different = different | static_cast<unsigned char>(a[i] ^ b[i]);
    return different == 0;
}
