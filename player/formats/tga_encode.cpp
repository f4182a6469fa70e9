#include "player/formats/tga_encode.h"

#include <algorithm>

namespace img {

void tga_encode_row(std::span<const std::uint8_t> row, std::size_t pixel_bytes,
                    std::vector<unsigned char>& to)
{
    constexpr std::size_t longest = 128;
    const std::size_t width = row.size() / pixel_bytes;
    const auto equal = [&](std::size_t a, std::size_t b) {
        return std::equal(row.data() + a * pixel_bytes, row.data() + (a + 1) * pixel_bytes,
                          row.data() + b * pixel_bytes);
    };
    // Files stay the same byte for byte: with alpha a packet of single pixels ends before two equal ones,
    // without it takes the first of them along.
    const std::size_t ahead = pixel_bytes == 4 ? 1 : 0;

    std::size_t at = 0;
    while (at < width) {
        std::size_t count = 1;
        while (count < longest && at + count < width && equal(at, at + count))
            count++;
        std::size_t stored = 1;
        if (count >= 2) {
            to.push_back(static_cast<unsigned char>((count - 1) | 0x80));
        } else {
            while (at + count + 1 < width && count < longest &&
                   !equal(at + count - 1 + ahead, at + count + ahead))
                count++;
            if (at + count + 1 == width && count < longest) count++;
            to.push_back(static_cast<unsigned char>(count - 1));
            stored = count;
        }
        const std::uint8_t* from = row.data() + at * pixel_bytes;
        to.insert(to.end(), from, from + stored * pixel_bytes);
        at += count;
    }
}

} // namespace img
