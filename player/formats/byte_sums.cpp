#include "player/formats/byte_sums.h"

#include <emmintrin.h>

namespace img {

void add_up_bytes(std::uint8_t* data, std::size_t size, std::uint8_t more)
{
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
