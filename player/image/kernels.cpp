/*
 * Moves, fills and converts runs of values, the innermost steps of work on planes. Bytes are
 * packed into pixels as whole 32-bit words, and values are converted through lookup tables or, for
 * halves, by the processor where it can. Each function handles count values and leaves what lies
 * behind them alone, so work in blocks of eight ends with a loop or table for the rest.
 */
#include "player/image/kernels.h"

#include "player/image/wide_loops.h"

#include <immintrin.h>

#include <algorithm>
#include <bit>
#include <cstring>

namespace img {

void copy_bytes(const std::uint8_t* from, std::uint8_t* to, std::size_t count)
{
    // Even for no bytes memmove must not be given null, which an empty run may have. Unlike memcpy
    // it allows the runs to overlap.
    if (count) std::memmove(to, from, count);
}

void copy_words(const void* from, void* to, std::size_t count)
{
    if (count) std::memmove(to, from, count * 4);
}

void fill_bytes(std::uint8_t value, std::uint8_t* to, std::size_t count)
{
    if (count) std::memset(to, value, count);
}

void fill_plane_fp(float value, float* to, std::size_t count)
{
    std::fill_n(to, count, value);
}

WIDE_LOOPS void interleave_bgra(const std::uint8_t* first, const std::uint8_t* second,
                                const std::uint8_t* third, const std::uint8_t* fourth, std::uint8_t* pixels,
                                std::size_t count)
{
    // Whole words, since separate bytes are written one by one.
    each_value(count, [=](std::size_t i) {
        // The lowest byte comes first in memory on x86, so the value of first lands in front. The
        // cast keeps the shift by 24 out of the sign bit of an int.
        const std::uint32_t word =
            first[i] | second[i] << 8 | third[i] << 16 | std::uint32_t{fourth[i]} << 24;
        std::memcpy(pixels + 4 * i, &word, sizeof word);
    });
}

WIDE_LOOPS void interleave_bgr_opaque(const std::uint8_t* first, const std::uint8_t* second,
                                      const std::uint8_t* third, std::uint8_t* pixels, std::size_t count)
{
    each_value(count, [=](std::size_t i) {
        const std::uint32_t word = first[i] | second[i] << 8 | third[i] << 16 | 0xff000000;
        std::memcpy(pixels + 4 * i, &word, sizeof word);
    });
}

void halves_through_table8(const std::uint16_t* from, const std::uint8_t* table, std::uint8_t* to,
                           std::size_t count)
{
    for (std::size_t i = 0; i < count; ++i)
        to[i] = table[from[i]];
}

void floats_through_half_table8(const float* from, const std::uint8_t* table, std::uint8_t* to,
                                std::size_t count)
{
    for (std::size_t i = 0; i < count; ++i)
        to[i] = table[float_table_index(from[i])];
}

void floats_through_hi16_table8(const float* from, const std::uint8_t* table, std::uint8_t* to,
                                std::size_t count)
{
    const auto entry = [&](std::size_t i) {
        // The upper half lies two bytes in: 1.0f is 0x3f800000 and picks entry 0x3f80.
        std::uint16_t upper;
        std::memcpy(&upper, reinterpret_cast<const char*>(from + i) + 2, 2);
        return table[upper];
    };
    std::size_t i = 0;
    for (; i + 8 <= count; i += 8) { // with one store for all
        std::uint64_t eight = 0;
        // Entry k goes to bits 8k and up, which the store puts at to[i + k].
        for (std::size_t k = 0; k < 8; ++k)
            eight |= std::uint64_t{entry(i + k)} << 8 * k;
        std::memcpy(to + i, &eight, 8);
    }
    for (; i < count; ++i)
        to[i] = entry(i);
}

void halves_to_bytes(const std::uint16_t* from, std::uint8_t* to, std::size_t count)
{
    halves_through_table8(from, half_to_byte_table.data(), to, count);
}

WIDE_LOOPS void bytes_to_shares(const std::uint8_t* from, float* to, std::size_t count)
{
    each_value(count, [=](std::size_t i) { to[i] = static_cast<float>(from[i]) / 255; });
}

// Eight at a time, by the processor itself. It gives what the table gives, but for the bits within a NaN.
__attribute__((target("avx,f16c"))) static std::size_t widen_halves(const std::uint16_t* from, float* to,
                                                                    std::size_t count)
{
    std::size_t i = 0;
    for (; i + 8 <= count; i += 8) {
        const __m128i halves = _mm_loadu_si128(reinterpret_cast<const __m128i*>(from + i));
        _mm256_storeu_ps(to + i, _mm256_cvtph_ps(halves));
    }
    // A multiple of 8; the caller must do the rest.
    return i;
}

void halves_to_floats(const std::uint16_t* from, float* to, std::size_t count)
{
    // Asked once and kept. Without this check widen_halves could stop the program with an illegal
    // instruction.
    static const bool wide = __builtin_cpu_supports("f16c");
    const std::size_t done = wide ? widen_halves(from, to, count) : 0;
    // Of 20 values, 16 are done by then and the table does the last 4; without the instruction it
    // does all 20.
    halves_through_table32(from + done, half_to_float_table.data(), to + done, count - done);
}

} // namespace img
