#include "player/image/transfer.h"

#include "player/image/color_encoding.h"
#include "player/image/transfer_tables.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace img {

namespace {

using matrix = std::array<double, 9>;

constexpr matrix operator*(const matrix& a, const matrix& b)
{
    matrix product{};
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            for (int i = 0; i < 3; ++i)
                product[row * 3 + column] += a[row * 3 + i] * b[i * 3 + column];
    return product;
}

// Most transfers are neutral; they all share what one of them has compiled.
const std::shared_ptr<transfer_tables>& neutral_tables()
{
    static const std::shared_ptr<transfer_tables> tables = std::make_shared<transfer_tables>();
    return tables;
}

} // namespace

transfer::transfer() : tables_(neutral_tables()) {}

template <class Value>
void transfer::change(Value& setting, Value value)
{
    if (setting == value) return;
    setting = value;
    update_channel_gains();
}

void transfer::set_color_space(color_space_type space)
{
    change(color_space_, space);
}
void transfer::set_exposure(int channel, int value)
{
    change(channels_[index(channel)].exposure, value);
}
void transfer::set_temperature(int kelvin)
{
    change(temperature_, std::clamp(kelvin, 1000, 40000));
}
void transfer::set_lift(int channel, int value)
{
    change(channels_[index(channel)].lift, value);
}
void transfer::set_gamma(int channel, int value)
{
    change(channels_[index(channel)].gamma, value);
}
void transfer::set_gain(int channel, int value)
{
    change(channels_[index(channel)].gain, value);
}
void transfer::set_brightness(int channel, int value)
{
    change(channels_[index(channel)].brightness, value);
}
void transfer::set_contrast(int channel, int value)
{
    change(channels_[index(channel)].contrast, value);
}
void transfer::set_soft_clip(int value)
{
    change(soft_clip_, value);
}
void transfer::set_disable_cc(bool disable)
{
    change(disable_cc_, disable);
}

// Hue and saturation are in no table.
void transfer::set_hue(int channel, int degrees)
{
    hue_[index(channel)] = degrees;
}
void transfer::set_saturation(int channel, int percent)
{
    saturation_[index(channel)] = percent;
}

void transfer::set_lookup_table(const std::string& name, const lookup_table& table)
{
    lookup_table_name_ = name;
    lookup_table_ = table;
    update_channel_gains();
}

void transfer::clear_lookup_table()
{
    set_lookup_table({}, {});
}

int transfer::color_space_code() const
{
    switch (color_space_) {
    case color_space_type::linear:
        return 100;
    case color_space_type::srgb:
        return 220;
    default:
        return 0;
    }
}

void transfer::set_color_space_code(int code)
{
    const bool linear = code == 1 || code == 100;
    const bool srgb = code == 2 || code == 220;
    set_color_space(linear ? color_space_type::linear
                    : srgb ? color_space_type::srgb
                           : color_space_type::automatic);
}

void transfer::update_channel_gains()
{
    for (std::size_t c = 0; c < 3; ++c) {
        exposure_gains_[c] = std::pow(2.0, channels_[c].exposure / 100.0);
        contrast_gains_[c] = std::pow(2.0, channels_[c].contrast / 100.0);
    }
    white_balance_ = white_balance_gains(temperature_);
    knee_ = std::pow(2.0, -soft_clip_ / 100.0 / 3.5);
    tables_ = std::make_shared<transfer_tables>();
}

std::uint64_t transfer::lut3d_hash() const
{
    const std::uint16_t* lut3 = lookup_table_.table_3d();
    if (!lut3) return 0;
    std::uint64_t hash = tables_->lut3d_hash.load(std::memory_order_relaxed);
    if (hash) return hash;

    // The constants of the 32-bit hash, but all 64 bits are kept: stored keys were made so.
    hash = 2166136261;
    for (std::size_t i = 0; i < lookup_table::size_3d; ++i) {
        hash = (hash ^ (lut3[i] & 255)) * 16777619;
        hash = (hash ^ (lut3[i] >> 8)) * 16777619;
    }
    tables_->lut3d_hash.store(hash, std::memory_order_relaxed);
    return hash;
}

double transfer::channel_curve(double value, int channel) const
{
    if (disable_cc_) return value;
    const std::size_t c = index(channel);
    const channel_settings& set = channels_[c];
    double r = value * exposure_gains_[c] * white_balance_[c];
    if (set.lift != 0 || set.gain != 100) r = set.gain * r / 100 + (1 - r) * set.lift / 1000;
    if (set.gamma != 100) r = std::pow(std::max(r, 0.0), set.gamma / 100.0);
    if (set.brightness != 0 || set.contrast != 0) {
        // The slope turns around middle grey, which is 0.23 here.
        const double root = std::sqrt(std::max(r, 0.0));
        r = std::max((root + set.brightness / 1000.0 - 0.23) * contrast_gains_[c] + 0.23, 0.0);
        r *= r;
    }
    if (soft_clip_ > 0 && r > knee_) {
        const double strength = soft_clip_ / 100.0 + 1;
        r = std::log((r - knee_) * strength + 1) / strength + knee_;
    }
    return r;
}

// Whether the curve of a channel may differ from a straight line through 0 and 1.
bool transfer::has_channel_correction(int channel) const
{
    return !disable_cc_ &&
           (settings(channel) != channel_settings() || temperature_ != 6600 || soft_clip_ > 0);
}

bool transfer::is_neutral_channel(int channel, color_space_type source) const
{
    if (lookup_table_.table_1d() || lookup_table_.table_3d() || has_channel_correction(channel)) return false;
    return effective_color_space(source) == color_space_type::srgb;
}

bool transfer::is_neutral_channel_fp(int channel) const
{
    return !lookup_table_.table_1d() && !lookup_table_.table_3d() && !has_channel_correction(channel) &&
           color_space_ != color_space_type::srgb;
}

bool transfer::linear_channel_part(int channel, float& offset, float& slope) const
{
    if (lookup_table_.table_1d() || lookup_table_.table_3d() || color_space_ == color_space_type::srgb)
        return false;
    const std::size_t c = index(channel);
    if (disable_cc_) {
        offset = 0;
        slope = 1;
        return true;
    }
    // All settings but these bend the curve.
    const channel_settings straight{
        .exposure = exposure(channel), .lift = lift(channel), .gain = gain(channel)};
    if (settings(channel) != straight || soft_clip_ > 0) return false;
    const double start = straight.lift / 1000.0;
    offset = static_cast<float>(start);
    slope = static_cast<float>((straight.gain / 100.0 - start) * white_balance_[c] * exposure_gains_[c]);
    return true;
}

bool transfer::has_hue_saturation() const
{
    const auto is_not = [](int neutral) { return [neutral](int value) { return value != neutral; }; };
    return !disable_cc_ &&
           (std::ranges::any_of(hue_, is_not(0)) || std::ranges::any_of(saturation_, is_not(100)));
}

std::array<double, 9> transfer::color_matrix() const
{
    // Each input colour is turned and scaled by the settings of its own channel.
    matrix combined{};
    for (std::size_t column = 0; column < 3; ++column) {
        const matrix m = hue_saturation_matrix(hue_[2 - column], saturation_[2 - column]);
        for (std::size_t row = 0; row < 3; ++row)
            combined[row * 3 + column] = m[row * 3 + column];
    }
    return combined;
}

std::array<std::array<double, 3>, 3> transfer::get_color_matrix() const
{
    const matrix m = color_matrix();
    return {{{m[0], m[1], m[2]}, {m[3], m[4], m[5]}, {m[6], m[7], m[8]}}};
}

std::array<double, 3> white_balance_gains(int kelvin)
{
    // A fit of the colour of a black body, in sRGB-encoded values.
    const double t = std::clamp(kelvin, 1000, 40000) / 100.0;
    const auto linear = [](double encoded) { return srgb_to_linear(std::clamp(encoded, 0.0, 1.0)); };
    const double red = t <= 66 ? 1 : linear(1.292936186062745 * std::pow(t - 60, -0.1332047592));
    const double green = t <= 66 ? linear((99.4708025861 * std::log(t) - 161.1195681661) / 255)
                                 : linear(1.129890860895294 * std::pow(t - 60, -0.0755148492));
    const double blue = t >= 66   ? 1
                        : t <= 19 ? 0
                                  : linear((138.5177312231 * std::log(t - 10) - 305.0447927307) / 255);
    return {blue, green, red};
}

std::array<double, 9> hue_saturation_matrix(int degrees, int percent)
{
    constexpr double red_range = 0.7874; // of the difference red - luma; blue's is 0.9278
    constexpr double blue_range = 0.9278;
    constexpr matrix to_differences = {0.2126,  0.7152,  0.0722,  0.7874, -0.7152,
                                       -0.0722, -0.2126, -0.7152, 0.9278};
    constexpr matrix from_differences = {1, 1, 0, 1, -0.2972595078299777, -0.10095078299776288, 1, 0, 1};

    const double angle = degrees * std::numbers::pi / 180;
    const double scale = percent / 100.0;
    const double c = std::cos(angle) * scale;
    const double s = std::sin(angle) * scale;
    const matrix turn = {1, 0, 0, 0, c, s * red_range / blue_range, 0, -s * blue_range / red_range, c};
    return from_differences * turn * to_differences;
}

} // namespace img
