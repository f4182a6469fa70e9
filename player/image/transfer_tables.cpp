#include "player/image/transfer_tables.h"

#include "player/base/parallel.h"
#include "player/image/color_encoding.h"
#include "player/image/tables.h"
#include "player/image/transfer.h"

#include <algorithm>
#include <cmath>

namespace img {

namespace {

using space = transfer::color_space_type;

space encoded(bool srgb)
{
    return srgb ? space::srgb : space::linear;
}

// The curve of a 1D table for one channel; they stand red first.
const double* curve_of(const double* lut1, int channel)
{
    return lut1 + static_cast<std::size_t>(2 - channel) * lookup_table::curve_size;
}

double interpolate(const double* curve, double linear)
{
    const double light = linear * 0.9892022483767229 + 0.0107977516232771;
    const double code = light > 0 ? std::log10(light) * 300 + 685 : 0;
    if (!(code > 0)) return curve[0];
    if (code >= 1023) return curve[1023];
    const int below = static_cast<int>(code);
    const double part = code - below;
    return (1 - part) * curve[below] + part * curve[below + 1];
}

// The light of a film code, as a source has it that is sRGB-encoded or linear.
double source_value(int code, bool srgb)
{
    const double light = cineon_code_to_linear(code);
    return srgb ? linear_to_srgb(light) : light;
}

// What entry i of a compiled table stands for. `curve` is the channel's curve of a 1D table, or null.
double code_value(const double* curve, int i)
{
    return curve ? curve[i] : cineon_code_to_linear(i);
}
double byte_value(const double* curve, int i)
{
    return curve ? curve[linear_to_cineon_code(srgb_to_linear(i / 255.0))] : i / 255.0;
}
double fixed_value(const double*, int i)
{
    return from_fixed_4_12(i);
}
double half_value(const double* curve, int i)
{
    const double value = half_to_float_table[i];
    return curve ? interpolate(curve, value) : value;
}

struct table_input {
    int entries;
    double (*value)(const double* curve, int i);
    space source;     // how such values are encoded
    bool uses_curves; // values that come out of a 3D table have no business with a 1D one
};
constexpr table_input film_codes{1024, code_value, space::linear, true};
constexpr table_input bytes{256, byte_value, space::srgb, true};
constexpr table_input fixed_points{fixed_4_12_count, fixed_value, space::linear, false};
constexpr table_input halves{65536, half_value, space::linear, true};

std::uint8_t table_entry(const transfer& tf, double value, int channel, space source, std::uint8_t)
{
    return tf.curve_to_byte(value, channel, source);
}
float table_entry(const transfer& tf, double value, int channel, space source, float)
{
    if (tf.effective_color_space(source) == space::srgb) value = srgb_to_linear(value);
    return static_cast<float>(tf.channel_curve(value, channel));
}

bool same_results(const transfer& tf, int a, int b)
{
    const double* lut1 = tf.get_lookup_table().table_1d();
    const auto white = white_balance_gains(tf.temperature());
    return tf.settings(a) == tf.settings(b) && white[a] == white[b] &&
           (!lut1 ||
            std::equal(curve_of(lut1, a), curve_of(lut1, a) + lookup_table::curve_size, curve_of(lut1, b)));
}

template <class T>
std::unique_ptr<T[]> compile(const transfer& tf, const table_input& input)
{
    const lookup_table& lut = tf.get_lookup_table();
    const double* lut1 = input.uses_curves ? lut.table_1d() : nullptr;
    const space source = lut1             ? encoded(lut.flag_1d())
                         : lut.table_3d() ? encoded(lut.flag_3d())
                                          : input.source;
    std::unique_ptr<T[]> table(new T[static_cast<std::size_t>(3 * input.entries)]);
    for (int channel = 0; channel < 3; ++channel) {
        T* part = table.get() + channel * input.entries;
        int same = 0;
        while (same < channel && !same_results(tf, same, channel))
            ++same;
        if (same < channel) {
            std::copy_n(table.get() + same * input.entries, input.entries, part);
            continue;
        }
        const double* curve = lut1 ? curve_of(lut1, channel) : nullptr;
        parallel_ranges(input.entries, input.entries, [&](int begin, int end) {
            for (int i = begin; i < end; ++i)
                part[i] = table_entry(tf, input.value(curve, i), channel, source, T());
        });
    }
    return table;
}

} // namespace

std::uint8_t transfer::curve_to_byte(double value, int channel, color_space_type source) const
{
    const color_space_type space = effective_color_space(source);
    if (disable_cc_) {
        if (space == color_space_type::linear) value = linear_to_srgb(value);
    } else if (!is_neutral_channel(channel, source)) {
        if (space == color_space_type::srgb) value = srgb_to_linear(value);
        value = linear_to_srgb(channel_curve(value, channel));
    }
    if (!(value > 0)) return 0;
    return value >= 1 ? 255 : static_cast<std::uint8_t>(value * 255.99);
}

const std::uint8_t* transfer::code_byte_table() const
{
    return tables_->code_bytes.get([&] { return compile<std::uint8_t>(*this, film_codes); });
}
const std::uint8_t* transfer::byte_byte_table() const
{
    return tables_->byte_bytes.get([&] { return compile<std::uint8_t>(*this, bytes); });
}
const std::uint8_t* transfer::fixed_byte_table() const
{
    return tables_->fixed_bytes.get([&] { return compile<std::uint8_t>(*this, fixed_points); });
}
const std::uint8_t* transfer::half_byte_table() const
{
    return tables_->half_bytes.get([&] { return compile<std::uint8_t>(*this, halves); });
}
const float* transfer::code_curve_table() const
{
    return tables_->code_curves.get([&] { return compile<float>(*this, film_codes); });
}
const float* transfer::byte_curve_table() const
{
    return tables_->byte_curves.get([&] { return compile<float>(*this, bytes); });
}
const float* transfer::fixed_curve_table() const
{
    return tables_->fixed_curves.get([&] { return compile<float>(*this, fixed_points); });
}
const float* transfer::half_curve_table() const
{
    return tables_->half_curves.get([&] { return compile<float>(*this, halves); });
}

lookup_table transfer::bake_lookup_table(bool srgb_source, bool srgb_output) const
{
    if (disable_cc_) return bake_table_only(srgb_source);

    // The values that data has after the lookup table, still encoded as that leaves them.
    const double* lut1 = lookup_table_.table_1d();
    const std::uint16_t* lut3 = lookup_table_.table_3d();
    if (lut3)
        srgb_source = lookup_table_.flag_3d();
    else if (lut1)
        srgb_source = lookup_table_.flag_1d();
    const bool decode = effective_color_space(encoded(srgb_source)) == color_space_type::srgb;
    const auto corrected = [&](double value, int channel) {
        return channel_curve(decode ? srgb_to_linear(value) : value, channel);
    };
    const auto value_at = [&](int code, int channel) {
        return lut1 ? curve_of(lut1, channel)[code] : source_value(code, srgb_source);
    };

    if (!lut3 && !has_hue_saturation()) {
        std::vector<double> curves(lookup_table::size_1d);
        for (int channel = 0; channel < 3; ++channel) {
            const std::size_t first = static_cast<std::size_t>(2 - channel) * lookup_table::curve_size;
            for (int i = 0; i < 1024; ++i)
                curves[first + static_cast<std::size_t>(i)] = corrected(value_at(i, channel), channel);
        }
        return make_lookup_table_1d(std::move(curves), false);
    }

    constexpr int nodes = lookup_table::nodes;
    const bool mixes = has_hue_saturation();
    const std::array<double, 9> m = color_matrix();
    std::vector<std::uint16_t> values(lookup_table::size_3d);
    for (int node = 0; node < nodes * nodes * nodes; ++node) {
        const std::size_t at = static_cast<std::size_t>(node) * 4;
        const int axis[3] = {node / (nodes * nodes), node / nodes % nodes, node % nodes};
        double color[3]; // red first, like the table
        for (int i = 0; i < 3; ++i) {
            const int channel = 2 - i;
            color[i] = corrected(lut3 ? from_fixed_4_12(lut3[at + static_cast<std::size_t>(i)])
                                      : value_at(std::min(axis[i] * 64, 1023), channel),
                                 channel);
        }
        if (mixes) {
            const double old[3] = {color[0], color[1], color[2]};
            for (std::size_t i = 0; i < 3; ++i)
                color[i] = m[i * 3] * old[0] + m[i * 3 + 1] * old[1] + m[i * 3 + 2] * old[2];
            if (srgb_output)
                for (double& value : color)
                    value = linear_to_srgb(value);
        }
        for (std::size_t i = 0; i < 3; ++i)
            values[at + i] = to_fixed_4_12(color[i]);
    }
    return make_lookup_table_3d(std::move(values), mixes && srgb_output);
}

lookup_table transfer::bake_table_only(bool srgb_source) const
{
    const bool automatic = color_space_ == color_space_type::automatic;
    const bool decode = effective_color_space(encoded(srgb_source)) == color_space_type::srgb;
    if (lookup_table_.table_3d())
        return automatic ? lookup_table_ : make_lookup_table_3d(lookup_table_.values_3d(), decode);
    if (lookup_table_.table_1d())
        return automatic ? lookup_table_ : make_lookup_table_1d(lookup_table_.values_1d(), decode);

    std::vector<double> curves(lookup_table::size_1d);
    for (std::size_t i = 0; i < curves.size(); ++i) {
        const double value = source_value(static_cast<int>(i % lookup_table::curve_size), srgb_source);
        curves[i] = decode ? srgb_to_linear(value) : value;
    }
    return make_lookup_table_1d(std::move(curves), false);
}

} // namespace img
