#include "player/formats/lzw.h"

#include "player/formats/image_file.h"

#include <algorithm>

namespace img {

namespace {

constexpr std::uint32_t clear = 256;
constexpr std::uint32_t first_free = 258;

// Copies go by so many bytes, and may pass the end of what they are for.
constexpr std::size_t step = 16;

void copy_string(std::uint8_t* to, const std::uint8_t* from, std::size_t length)
{
    for (std::size_t i = 0; i < length; i += step) {
        std::uint64_t words[2]; // the two may overlap
        std::memcpy(words, from + i, step);
        std::memcpy(to + i, words, step);
    }
}

} // namespace

// A code stands for the bytes of the code that was read when it was made, and one more: what follows them
// here. So it's enough to know where those begin, and the next code's begin at the last one. The single bytes
// lie in front of all others.
std::span<std::uint8_t> lzw_unpacker::unpack(std::span<const unsigned char> codes, std::size_t count)
{
    if (codes.size() < 2 || codes[0] != 0x80 || codes[1] >= 0x80 || count > INT32_MAX) return {};
    const std::size_t room = clear + count + most_codes + step;
    if (bytes_.size() < room) bytes_.resize(room);
    for (std::uint32_t i = 0; i <= clear; i++) {
        bytes_[i] = static_cast<std::uint8_t>(i);
        begins_[i] = i;
    }

    std::uint8_t* const bytes = bytes_.data();
    std::uint32_t* const begins = begins_.data();
    const std::size_t end = clear + count;
    std::size_t at = clear, bit = 9;
    std::uint32_t next = first_free; // the code that is made now
    for (int width = 9; at < end;) {
        const std::size_t left = (8 * codes.size() - std::min(8 * codes.size(), bit)) / width;
        const auto limit = static_cast<std::uint32_t>(std::min(std::size_t{1} << width, next + left));
        if (next == limit) return {};
        while (next < limit && at < end) {
            const auto word = __builtin_bswap64(load_little<std::uint64_t>(codes.data() + bit / 8))
                              << bit % 8;
            const auto code = static_cast<std::uint32_t>(word >> (64 - width));
            bit += static_cast<std::size_t>(width);
            if (code == clear) {
                next = first_free;
                width = 9;
                break;
            }
            if (code >= next || code == clear + 1) return {};
            begins[next] = static_cast<std::uint32_t>(at);
            const std::size_t begin = begins[code];
            const std::size_t length = begins[code + 1] - begin + (code > clear);
            copy_string(bytes + at, bytes + begin, length);
            at += length;
            next++;
            if (code + 2 == next) bytes[at - 1] = bytes[begin]; // it wasn't there yet
        }
        if (next == std::uint32_t{1} << width && width < 12) width++;
    }
    return {bytes + clear, count};
}

} // namespace img
