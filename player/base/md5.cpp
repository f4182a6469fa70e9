#include "player/base/md5.h"

#include <bit>
#include <cstring>

namespace {

constexpr std::array<std::uint32_t, 64> sine_table = {
    0xd76aa478, 0xe8c7b756, 0x242070db, 0xc1bdceee, 0xf57c0faf, 0x4787c62a, 0xa8304613, 0xfd469501,
    0x698098d8, 0x8b44f7af, 0xffff5bb1, 0x895cd7be, 0x6b901122, 0xfd987193, 0xa679438e, 0x49b40821,
    0xf61e2562, 0xc040b340, 0x265e5a51, 0xe9b6c7aa, 0xd62f105d, 0x02441453, 0xd8a1e681, 0xe7d3fbc8,
    0x21e1cde6, 0xc33707d6, 0xf4d50d87, 0x455a14ed, 0xa9e3e905, 0xfcefa3f8, 0x676f02d9, 0x8d2a4c8a,
    0xfffa3942, 0x8771f681, 0x6d9d6122, 0xfde5380c, 0xa4beea44, 0x4bdecfa9, 0xf6bb4b60, 0xbebfbc70,
    0x289b7ec6, 0xeaa127fa, 0xd4ef3085, 0x04881d05, 0xd9d4d039, 0xe6db99e5, 0x1fa27cf8, 0xc4ac5665,
    0xf4292244, 0x432aff97, 0xab9423a7, 0xfc93a039, 0x655b59c3, 0x8f0ccc92, 0xffeff47d, 0x85845dd1,
    0x6fa87e4f, 0xfe2ce6e0, 0xa3014314, 0x4e0811a1, 0xf7537e82, 0xbd3af235, 0x2ad7d2bb, 0xeb86d391};

constexpr int rotations[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

using chain = std::array<std::uint32_t, 4>;

struct step {
    std::uint32_t mixed;
    int word;
};

step step_of_round(int i, std::uint32_t b, std::uint32_t c, std::uint32_t d)
{
    switch (i / 16) {
    case 0:
        return {(b & c) | (~b & d), i};
    case 1:
        return {(d & b) | (~d & c), (5 * i + 1) % 16};
    case 2:
        return {b ^ c ^ d, (3 * i + 5) % 16};
    default:
        return {c ^ (b | ~d), 7 * i % 16};
    }
}

void md5_transform(chain& state, const char* block)
{
    std::uint32_t words[16];
    std::memcpy(words, block, sizeof words);
    auto [a, b, c, d] = state;
    for (int i = 0; i < 64; ++i) {
        const auto [mixed, word] = step_of_round(i, b, c, d);
        const std::uint32_t sum = a + mixed + sine_table[i] + words[word];
        a = d;
        d = c;
        c = b;
        b += std::rotl(sum, rotations[i / 16][i % 4]);
    }
    state[0] += a;
    state[1] += b;
    state[2] += c;
    state[3] += d;
}

} // namespace

std::array<std::uint8_t, 16> md5_final(std::string_view bytes)
{
    chain state = {0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476};
    const std::size_t whole = bytes.size() / 64 * 64;
    for (std::size_t at = 0; at < whole; at += 64)
        md5_transform(state, bytes.data() + at);

    // The rest, a mark, zeros, and the length in bits at the end of a block.
    std::string rest(bytes.substr(whole));
    rest += '\x80';
    rest.resize(rest.size() <= 56 ? 64 : 128);
    const std::uint64_t bits = std::uint64_t{bytes.size()} * 8;
    std::memcpy(rest.data() + rest.size() - 8, &bits, 8);
    for (std::size_t at = 0; at < rest.size(); at += 64)
        md5_transform(state, rest.data() + at);
    return std::bit_cast<std::array<std::uint8_t, 16>>(state);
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
    volatile unsigned char different = 0;
    for (std::size_t i = 0; i < a.size(); ++i)
        different = different | static_cast<unsigned char>(a[i] ^ b[i]);
    return different == 0;
}
