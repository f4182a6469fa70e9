#include "player/image/color_encoding.h"
#include "player/image/frame_layout.h"
#include "player/image/lut3d_rows.h"
#include "player/image/lut3d_sample.h"
#include "player/image/pixel_runs.h"
#include "player/image/tables.h"
#include "player/image/transfer.h"

#include <cstring>

namespace img {

namespace {

// What a row may come as: each gives pixel i as film codes.

template <bool swapped>
struct packed_source {
    const void* words;
    film_color operator()(std::size_t i) const
    {
        std::uint32_t word;
        std::memcpy(&word, static_cast<const char*>(words) + 4 * i, 4);
        if (swapped) word = __builtin_bswap32(word);
        return {word >> 22, word >> 12 & 1023, word >> 2 & 1023};
    }
};

// Bytes and halves, whose tables hold film codes.
template <class T>
struct plane_source {
    const T *red, *green, *blue;
    const std::int32_t* codes;
    film_color operator()(std::size_t i) const
    {
        const auto code = [&](T value) { return static_cast<std::uint32_t>(codes[value]); };
        return {code(red[i]), code(green[i]), code(blue[i])};
    }
};

struct float_source {
    const float *red, *green, *blue;
    film_color operator()(std::size_t i) const
    {
        const auto code = [](float value) {
            return static_cast<std::uint32_t>(half_to_code_table[float_table_index(value)]);
        };
        return {code(red[i]), code(green[i]), code(blue[i])};
    }
};

// What a row may become: each takes pixel i as it leaves the 3D table.

template <class T>
struct plane_target {
    T *red, *green, *blue;
    const T* table; // of the transfer, by fixed-point value
    void operator()(std::size_t i, fixed_color color) const
    {
        red[i] = table[2 * fixed_4_12_count + color.red];
        green[i] = table[fixed_4_12_count + color.green];
        blue[i] = table[color.blue];
    }
};

struct packed_target {
    unsigned char* words;
    void operator()(std::size_t i, fixed_color color) const
    {
        const auto code = [](std::uint32_t value) { return std::uint32_t{fixed_to_code_table[value]}; };
        const std::uint32_t word = code(color.red) << 22 | code(color.green) << 12 | code(color.blue) << 2;
        std::memcpy(words + 4 * i, &word, 4);
    }
};

template <class Source, class Target>
void convert(const std::uint16_t* lut3, Source source, Target target, std::size_t first, std::size_t count)
{
    for (std::size_t i = first; i < first + count; ++i)
        target(i, lut3d_color(lut3, source(i)));
}

// All colours of an image; a target in the same image is fine.
template <class Target>
void convert_image(const std::uint16_t* lut3, const image& source, Target target)
{
    const frame_layout at = layout_of(source);
    if (at.color[0] < 0) return;
    const auto plane = [&](std::size_t channel) { return source.planes[at.color[channel]].data(); };
    const auto run = [&](auto from) {
        parallel_pixels(source.width, source.height, [&](std::size_t first, std::size_t count) {
            convert(lut3, from, target, first, count);
        });
    };
    const auto halves = [&](std::size_t channel) {
        return reinterpret_cast<const std::uint16_t*>(plane(channel));
    };
    switch (at.pixels) {
    case frame_layout::kind::packed:
        return run(packed_source<false>{plane(0)});
    case frame_layout::kind::packed_swapped:
        return run(packed_source<true>{plane(0)});
    case frame_layout::kind::halves:
        return run(plane_source<std::uint16_t>{halves(2), halves(1), halves(0), half_to_code_table.data()});
    case frame_layout::kind::bytes:
        return run(plane_source<std::uint8_t>{plane(2), plane(1), plane(0), srgb8_to_code_table.data()});
    }
}

template <class Image, class T>
plane_target<T> planes_of(Image& out, const T* table)
{
    return {out.planes[2].data(), out.planes[1].data(), out.planes[0].data(), table};
}

} // namespace

std::array<std::uint16_t, 4> lut3d_sample(const std::uint16_t* lut3, int red, int green, int blue)
{
    std::array<std::uint16_t, 4> result;
    const __m128i lanes =
        lut3d_lanes(lut3, {static_cast<std::uint32_t>(red), static_cast<std::uint32_t>(green),
                           static_cast<std::uint32_t>(blue)});
    _mm_storel_epi64(reinterpret_cast<__m128i*>(result.data()), lanes);
    return result;
}

void lut3d_packed10_to_planes8(const void* words, std::uint8_t* red, std::uint8_t* green, std::uint8_t* blue,
                               const std::uint16_t* lut3, const std::uint8_t* fixed_bytes, std::size_t count)
{
    convert(lut3, packed_source<false>{words}, plane_target<std::uint8_t>{red, green, blue, fixed_bytes}, 0,
            count);
}

void lut3d_packed10_to_planes32(const void* words, float* red, float* green, float* blue,
                                const std::uint16_t* lut3, const float* fixed_curves, std::size_t count)
{
    convert(lut3, packed_source<false>{words}, plane_target<float>{red, green, blue, fixed_curves}, 0, count);
}

void apply_lut3d_row_fp(float* red, float* green, float* blue, const std::uint16_t* lut3,
                        const float* fixed_curves, std::size_t count)
{
    convert(lut3, float_source{red, green, blue}, plane_target<float>{red, green, blue, fixed_curves}, 0,
            count);
}

void transfer::render_to_bgr8(const image& source, image& out) const
{
    start_display_image(out, source);
    convert_image(lookup_table_.table_3d(), source, planes_of(out, fixed_byte_table()));
}

void transfer::render_to_image_fp(const image& source, image_fp& out) const
{
    start_float_image(out, source);
    convert_image(lookup_table_.table_3d(), source, planes_of(out, fixed_curve_table()));
}

void transfer::apply_lut3d_to_packed_image(const image& source, image& out) const
{
    start_packed_image(out, source);
    convert_image(lookup_table_.table_3d(), source, packed_target{out.planes[0].data()});
}

void transfer::apply_lut3d(image& target) const
{
    const std::uint16_t* lut3 = lookup_table_.table_3d();
    if (!lut3) return;
    const frame_layout at = layout_of(target);
    if (at.is_packed()) {
        convert_image(lut3, target, packed_target{target.planes[0].data()});
        target.names[0] = 'W';
    } else if (at.pixels == frame_layout::kind::bytes && at.color == std::array{0, 1, 2}) {
        convert_image(lut3, target, planes_of(target, fixed_byte_table()));
    } else {
        image made;
        if (at.pixels == frame_layout::kind::halves)
            apply_lut3d_to_packed_image(target, made);
        else
            render_to_bgr8(target, made);
        target.swap(made);
    }
}

void transfer::apply_lut3d_fp(image_fp& target) const
{
    const std::uint16_t* lut3 = lookup_table_.table_3d();
    if (!lut3) return;
    const float* curves = fixed_curve_table();
    float *blue = target.planes[0].data(), *green = target.planes[1].data(), *red = target.planes[2].data();
    parallel_pixels(target.width, target.height, [&](std::size_t first, std::size_t count) {
        apply_lut3d_row_fp(red + first, green + first, blue + first, lut3, curves, count);
    });
}

} // namespace img
