#include "player/formats/dpx_format.h"
#include "player/formats/film_codes.h"
#include "player/formats/image_file.h"

#include "player/base/parallel.h"
#include "player/base/printed.h"
#include "player/image/tables.h"

#include <algorithm>

namespace img {

namespace {

constexpr std::size_t header_size = 2048;

// Fields that we don't know, by offset and size. Unknown texts are empty instead.
constexpr std::pair<std::size_t, std::size_t> undefined_fields[] = {
    {660, 4},   // encryption key
    {784, 16},  // reference codes and quantities
    {1408, 24}, // offset, centre and size of the source
    {1620, 24}, // border, pixel aspect and size of the scan
    {1664, 16}, // film edge code
    {1716, 4},  // length of the sequence
    {1724, 8},  // frame rate and shutter angle
    {1928, 3},  // interlace, field, video standard
    {1932, 40}, // sampling rates, frame rate, levels
};

// A DPX file in memory with everything but its pixels.
template <class Image>
file_bytes begin_dpx(const Image& in, const std::string& path)
{
    file_bytes file(header_size + in.pixel_count() * 4);
    const auto put = [&](std::size_t offset, auto value) {
        std::memcpy(file.data() + offset, &value, sizeof value);
    };
    const auto put_text = [&](std::size_t offset, std::string_view text) {
        std::copy(text.begin(), text.end(), file.begin() + static_cast<std::ptrdiff_t>(offset));
    };
    for (const auto& [offset, size] : undefined_fields)
        std::fill_n(file.begin() + static_cast<std::ptrdiff_t>(offset), size, std::uint8_t{0xff});

    put(0, std::uint32_t{0x53445058});
    put(4, std::uint32_t{header_size});
    put_text(8, "V2.0");
    put(16, static_cast<std::uint32_t>(file.size()));
    put(20, std::uint32_t{1}); // ditto key
    put(24, std::uint32_t{1664});
    put(28, std::uint32_t{384});
    put_text(36, std::string_view(path).substr(0, 99));
    put(770, std::uint16_t{1}); // elements
    put(772, in.width);
    put(776, in.height);
    put(800, std::uint8_t{50}); // red, green, blue
    put(801, std::uint8_t{1});  // printing density
    put(802, std::uint8_t{1});
    put(803, std::uint8_t{10}); // bits
    put(804, std::uint16_t{1}); // three values fill a word
    put(808, std::uint32_t{header_size});
    put(1712, in.frame);
    put(1720, std::uint32_t{1}); // held count
    put(1920, in.timecode.time);
    put(1924, in.timecode.user_bits);
    if (in.rate_num >= 1 && in.rate_den >= 1) {
        const float rate = static_cast<float>(in.rate_num) / static_cast<float>(in.rate_den);
        put(1724, rate);
        put(1940, rate);
    }
    if (const keycode& k = in.keycode; k.is_valid())
        put_text(1664, printed("%02d%02d%02d%06d%04d", k.film_mfc_code, k.film_type,
                               std::min(k.perf_offset, 99), k.prefix, k.count)
                           .substr(0, 16));
    return file;
}

// Fills the words by code(plane, pixel) and writes the file.
template <class Image, class Code>
void write_dpx(const Image& in, const std::string& path, Code code)
{
    file_bytes file = begin_dpx(in, path);
    const auto width = static_cast<std::size_t>(in.width);
    parallel_ranges(in.height, static_cast<std::int64_t>(in.pixel_count()), [&](int begin, int end) {
        for (std::size_t i = begin * width; i < end * width; i++) {
            const std::uint32_t word = code(2, i) << 22 | code(1, i) << 12 | code(0, i) << 2;
            std::memcpy(file.data() + header_size + 4 * i, &word, 4);
        }
    });
    write_file(path, file);
}

} // namespace

void dpx_fmt::save(const image& in, const std::string& path, const export_options&) const
{
    if (!in.names[0]) throw io::invalid_format(path, "Cannot export an empty image");
    const bool color = in.names[1] && in.names[2];
    write_dpx(in, path, [&](std::size_t plane, std::size_t i) {
        return static_cast<std::uint32_t>(srgb8_to_code_table[in.planes[color ? plane : 0][i]]);
    });
}

void dpx_fmt::save_fp(const image_fp& in, const std::string& path, const export_options&) const
{
    static const film_coder code(0.13);
    write_dpx(in, path, [&](std::size_t plane, std::size_t i) {
        return static_cast<std::uint32_t>(code(in.planes[plane][i]));
    });
}

} // namespace img
