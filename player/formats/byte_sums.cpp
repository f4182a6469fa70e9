#include "player/formats/byte_sums.h"

#include <immintrin.h>

namespace img {

// The same as below for twice as many bytes at a time. Returns how many are done.
__attribute__((target("avx2"))) static std::size_t add_up_wide(std::uint8_t* data, std::size_t size,
                                                               std::uint8_t more)
{
    const __m256i each = _mm256_set1_epi8(static_cast<char>(more));
    const __m256i last_of_half = _mm256_set1_epi8(15);
    __m256i sum = _mm256_setzero_si256();
    std::size_t i = 0;
    for (; i + 32 <= size; i += 32) {
        auto* at = reinterpret_cast<__m256i*>(data + i);
        __m256i v = _mm256_add_epi8(_mm256_loadu_si256(at), each);
        v = _mm256_add_epi8(v, _mm256_slli_si256(v, 1));
        v = _mm256_add_epi8(v, _mm256_slli_si256(v, 2));
        v = _mm256_add_epi8(v, _mm256_slli_si256(v, 4));
        v = _mm256_add_epi8(v, _mm256_slli_si256(v, 8));
        // Both halves begin at 0 so far.
        const __m256i halves = _mm256_shuffle_epi8(v, last_of_half);
        const __m256i lower = _mm256_permute2x128_si256(halves, halves, 0x08);
        _mm256_storeu_si256(at, _mm256_add_epi8(_mm256_add_epi8(v, lower), sum));
        const __m256i both = _mm256_add_epi8(halves, _mm256_permute2x128_si256(halves, halves, 0x01));
        sum = _mm256_add_epi8(sum, both);
    }
    return i;
}

void add_up_bytes(std::uint8_t* data, std::size_t size, std::uint8_t more)
{
    static const bool wide = __builtin_cpu_supports("avx2");
    if (const std::size_t done = wide ? add_up_wide(data, size, more) : 0; done > 0) {
        // The rest goes on from the last byte.
        if (done == size) return;
        data += done;
        size -= done;
        data[0] = static_cast<std::uint8_t>(data[0] + data[-1]);
    }
    const __m128i each = _mm_set1_epi8(static_cast<char>(more));
    __m128i sum = _mm_setzero_si128(); // of all so far, in every place
    std::size_t i = 0;
    for (; i + 16 <= size; i += 16) {
        auto* at = reinterpret_cast<__m128i*>(data + i);
        __m128i v = _mm_add_epi8(_mm_loadu_si128(at), each);
        v = _mm_add_epi8(v, _mm_slli_si128(v, 1));
        v = _mm_add_epi8(v, _mm_slli_si128(v, 2));
        v = _mm_add_epi8(v, _mm_slli_si128(v, 4));
        v = _mm_add_epi8(v, _mm_slli_si128(v, 8));
        _mm_storeu_si128(at, _mm_add_epi8(v, sum));
        // What one round hands to the next is a single addition: that's all the next has to wait for.
        const __m128i last = _mm_unpackhi_epi8(v, v);
        sum = _mm_add_epi8(sum, _mm_shuffle_epi32(_mm_shufflehi_epi16(last, 0xff), 0xff));
    }
    std::uint8_t last = i ? data[i - 1] : 0;
    for (; i < size; i++)
        last = data[i] = static_cast<std::uint8_t>(last + data[i] + more);
}

} // namespace img
