/*
 * Computes MD5 over a stream of bytes. update collects them into blocks of 64 and hands each full
 * one to transform, which mixes it into the state in four rounds of sixteen steps. finish sends
 * the padding and the length through update as well, takes the digest from the state and resets
 * the context.
 */
#include "utility/md5.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace TUtils {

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

// What depends on b, which the step before has only just made, comes last.
template <int Round>
inline void step(std::uint32_t& a, std::uint32_t b, std::uint32_t c, std::uint32_t d,
                 const std::uint32_t* words, int i)
{
    constexpr int factors[] = {1, 5, 3, 7};
    constexpr int offsets[] = {0, 1, 5, 0};
    // Each round reads the sixteen words in its own order: round 1 starts with words 1, 6, 11,
    // round 2 with 5, 8, 11.
    a += sine_table[Round * 16 + i] + words[(factors[Round] * i + offsets[Round]) % 16];
    // This picks the bits of c where b is set and those of d elsewhere. In round 1 the two masked
    // parts share no bits, so adding them equals an OR.
    if constexpr (Round == 0)
        a += d ^ (b & (c ^ d));
    else if constexpr (Round == 1)
        a = a + (~d & c) + (d & b);
    else if constexpr (Round == 2)
        a += (c ^ d) ^ b;
    else
        a += c ^ (b | ~d);
    a = b + std::rotl(a, rotations[Round][i % 4]);
}

template <int Round>
void run_round(std::array<std::uint32_t, 4>& state, const std::uint32_t* words)
{
    // The values stay in place and the arguments rotate instead. After four steps the roles are
    // back where they began, hence the stride of 4.
    auto& [a, b, c, d] = state;
#pragma GCC unroll 4
    for (int i = 0; i < 16; i += 4) {
        step<Round>(a, b, c, d, words, i);
        step<Round>(d, a, b, c, words, i + 1);
        step<Round>(c, d, a, b, words, i + 2);
        step<Round>(b, c, d, a, words, i + 3);
    }
}

void transform(std::array<std::uint32_t, 4>& state, const char* block)
{
    std::uint32_t words[16];
    // The copy allows a block at any address. Words take the machine's byte order, as do the
    // length and digest in finish, so the result relies on a little-endian machine.
    std::memcpy(words, block, sizeof words);
    auto next = state;
    run_round<0>(next, words);
    run_round<1>(next, words);
    run_round<2>(next, words);
    run_round<3>(next, words);
    for (std::size_t i = 0; i < 4; ++i)
        state[i] += next[i];
}

} // namespace

void Md5Context::update(std::string_view bytes)
{
    // The fill of block_ follows from length_ alone, so it must be read before the new size is
    // added.
    const std::size_t held = length_ % sizeof block_;
    length_ += bytes.size();
    if (held > 0) {
        const std::string_view part = bytes.substr(0, sizeof block_ - held);
        std::copy(part.begin(), part.end(), block_ + held);
        if (held + part.size() < sizeof block_) return;
        transform(state_, block_);
        bytes.remove_prefix(part.size());
    }
    for (; bytes.size() >= sizeof block_; bytes.remove_prefix(sizeof block_))
        transform(state_, bytes.data());
    std::copy(bytes.begin(), bytes.end(), block_);
}

// A mark, zeros, and the length in bits at the end of a block.
Md5Digest Md5Context::finish()
{
    static constexpr char padding[64] = {'\x80'};
    // Taken first, because the padding passes through update and adds to length_.
    const std::uint64_t bits = length_ * 8;
    // Fills up to 8 bytes before a block's end: 55 bytes get 1 byte of padding, 56 get 64 and
    // reach into a second block.
    update({padding, 1 + (119 - length_ % 64) % 64});
    char length[8];
    std::memcpy(length, &bits, sizeof length);
    update({length, sizeof length});
    const auto digest = std::bit_cast<Md5Digest>(state_);
    *this = {};
    return digest;
}

Md5Digest computeMd5(std::string_view bytes)
{
    Md5Context context;
    context.update(bytes);
    return context.finish();
}

} // namespace TUtils
