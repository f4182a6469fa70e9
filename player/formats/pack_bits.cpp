/*
 * Expands run-length packets into one row, moving both spans forward as it goes.
 */
#include "player/formats/pack_bits.h"

#include <algorithm>

namespace img {

bool unpack_bits(std::span<const unsigned char>& from, std::span<std::uint8_t> row)
{
    while (!row.empty() && !from.empty()) {
        const int header = static_cast<signed char>(from[0]);
        from = from.subspan(1);
        if (header == -128) continue;
        if (header >= 0) {
            const std::size_t stored =
                std::min<std::size_t>(static_cast<std::size_t>(header) + 1, from.size());
            const std::size_t used = std::min(stored, row.size());
            std::copy_n(from.begin(), used, row.begin());
            // Skips the whole packet, even the part that the row had no room for.
            from = from.subspan(stored);
            row = row.subspan(used);
        } else if (!from.empty()) {
            // A header of 0xFE is -2 and repeats the next byte 1 + 2 = 3 times.
            const std::size_t used = std::min<std::size_t>(static_cast<std::size_t>(1 - header), row.size());
            std::fill_n(row.begin(), used, from[0]);
            from = from.subspan(1);
            row = row.subspan(used);
        }
    }
    // Filling doesn't shorten `row`, so it still tells whether data was lacking.
    std::fill(row.begin(), row.end(), std::uint8_t{0});
    return row.empty();
}

} // namespace img
