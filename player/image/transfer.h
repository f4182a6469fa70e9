#pragma once

#include "player/image/image.h"
#include "player/image/image_fp.h"
#include "player/image/lookup_table.h"

#include <array>
#include <cstdint>
#include <memory>
#include <string>

namespace img {

struct transfer_tables;

// What a channel's curve is made of, besides what holds for all channels. Whoever compares two channels, or
// asks whether one is changed at all, compares these.
struct channel_settings {
    int exposure = 0;   // stops x 100
    int lift = 0;       // x 1000
    int gamma = 100;    // exponent x 100
    int gain = 100;     // percent
    int brightness = 0; // x 1000
    int contrast = 0;   // stops of slope x 100
    bool operator==(const channel_settings&) const = default;
};

// The colour correction of a layer. Channels are 0 blue, 1 green, 2 red, in every function and array.
//
// A transfer is cheap to copy: copies share their lookup table and the tables compiled from the settings,
// until one of them changes. Any number of threads may read one transfer, or copies of it, at once.
class transfer
{
  public:
    // The encoding in which data reaches the curves; `automatic` leaves it to the kind of data.
    enum class color_space_type { automatic = 0, linear = 1, srgb = 2 };

    transfer();
    transfer(const transfer&) = default;
    transfer& operator=(const transfer&) = default;

    color_space_type color_space() const { return color_space_; }
    bool nonlog_cineon() const { return nonlog_cineon_; }
    const std::string& lookup_table_name() const { return lookup_table_name_; }
    const lookup_table& get_lookup_table() const { return lookup_table_; }
    const channel_settings& settings(int channel) const { return channels_[index(channel)]; }
    int exposure(int channel) const { return settings(channel).exposure; }
    int temperature() const { return temperature_; } // kelvin, 6600 is neutral
    int lift(int channel) const { return settings(channel).lift; }
    int gamma(int channel) const { return settings(channel).gamma; }
    int gain(int channel) const { return settings(channel).gain; }
    int brightness(int channel) const { return settings(channel).brightness; }
    int contrast(int channel) const { return settings(channel).contrast; }
    int soft_clip() const { return soft_clip_; }                              // 0 is off
    int hue(int channel) const { return hue_[index(channel)]; }               // degrees
    int saturation(int channel) const { return saturation_[index(channel)]; } // percent
    bool disable_cc() const { return disable_cc_; }

    void set_color_space(color_space_type space);
    void set_nonlog_cineon(bool flag) { nonlog_cineon_ = flag; }
    void set_lookup_table(const std::string& name, const lookup_table& table);
    void clear_lookup_table();
    void set_exposure(int channel, int value);
    void set_temperature(int kelvin); // kept within 1000 to 40000
    void set_lift(int channel, int value);
    void set_gamma(int channel, int value);
    void set_gain(int channel, int value);
    void set_brightness(int channel, int value);
    void set_contrast(int channel, int value);
    void set_soft_clip(int value);
    void set_hue(int channel, int degrees);
    void set_saturation(int channel, int percent);
    void set_disable_cc(bool disable);

    // Files store the colour space as 0, 100 or 220; 1 and 2 are read too, anything else is automatic.
    int color_space_code() const;
    void set_color_space_code(int code);

    // The colour space, or `source` when it is automatic.
    color_space_type effective_color_space(color_space_type source) const
    {
        return color_space_ == color_space_type::automatic ? source : color_space_;
    }

    // Copies have the same settings until one of them changes. Others may have them by chance: false for
    // those.
    bool is_copy_of(const transfer& other) const
    {
        return tables_ == other.tables_ && hue_ == other.hue_ && saturation_ == other.saturation_;
    }

    // Derives everything that follows from the settings. The setters have done it already.
    void update_channel_gains();

    bool has_lut3d() const { return lookup_table_.table_3d() != nullptr; }
    // Tells 3D tables apart in the keys of cached frames; 0 without one.
    std::uint64_t lut3d_hash() const;

    // One linear value through all settings but hue and saturation.
    double channel_curve(double value, int channel) const;
    // The same for 8-bit display; `source` says how data is encoded that reaches an automatic transfer.
    std::uint8_t curve_to_byte(double value, int channel, color_space_type source) const;

    bool has_hue_saturation() const;
    // Rows red, green, blue; columns likewise.
    std::array<double, 9> color_matrix() const;
    std::array<std::array<double, 3>, 3> get_color_matrix() const;

    // Whether a channel comes through unchanged, for 8-bit data (which is sRGB-encoded unless `source` says
    // otherwise) and for linear floats.
    bool is_neutral_channel(int channel, color_space_type source = color_space_type::srgb) const;
    bool is_neutral_channel_fp(int channel) const;
    // True when the curve is no more than offset + slope x value.
    bool linear_channel_part(int channel, float& offset, float& slope) const;

    // The settings compiled into tables: three parts one after another, blue first. Each is made when it is
    // first asked for; the pointer holds until this transfer changes. Bytes are for display, floats are
    // linear.
    const std::uint8_t* code_byte_table() const;  // 3 x 1024, by film code
    const std::uint8_t* byte_byte_table() const;  // 3 x 256, by 8-bit value
    const std::uint8_t* fixed_byte_table() const; // 3 x 16384, by value of a 3D table
    const std::uint8_t* half_byte_table() const;  // 3 x 65536, by the bits of a half float
    const float* code_curve_table() const;
    const float* byte_curve_table() const;
    const float* fixed_curve_table() const;
    const float* half_curve_table() const;

    // A lookup table that does what this transfer does, for data that is sRGB-encoded or linear.
    lookup_table bake_lookup_table(bool srgb_source, bool srgb_output) const;
    // The same without the colour correction.
    lookup_table bake_table_only(bool srgb_source) const;

    // Images through the 3D table, which the transfer must have unless stated otherwise. The conversions in
    // conversions.h choose among these.
    void render_to_bgr8(const image& source, image& out) const;
    void render_to_image_fp(const image& source, image_fp& out) const;
    void apply_lut3d_to_packed_image(const image& source, image& out) const; // without the curves
    void apply_lut3d(image& target) const;                                   // nothing without a 3D table
    void apply_lut3d_fp(image_fp& target) const;                             // nothing without a 3D table
    void apply_hue_saturation(image& target) const;                          // 8-bit colour images only
    void apply_hue_saturation_fp(image_fp& target, bool on_srgb_values) const;

  private:
    static std::size_t index(int channel) { return static_cast<std::size_t>(channel); }
    template <class Value>
    void change(Value& setting, Value value);
    bool has_channel_correction(int channel) const;

    color_space_type color_space_ = color_space_type::automatic;
    bool nonlog_cineon_ = false;
    std::string lookup_table_name_;
    lookup_table lookup_table_;
    std::array<channel_settings, 3> channels_;
    int temperature_ = 6600;
    int soft_clip_ = 0;
    std::array<int, 3> hue_{};
    std::array<int, 3> saturation_{100, 100, 100};
    bool disable_cc_ = false;

    std::array<double, 3> exposure_gains_{1, 1, 1};
    std::array<double, 3> white_balance_{1, 1, 1};
    std::array<double, 3> contrast_gains_{1, 1, 1};
    double knee_ = 1;
    std::shared_ptr<transfer_tables> tables_; // never null
};

// What a colour temperature makes of white: blue, green, red.
std::array<double, 3> white_balance_gains(int kelvin);
// Rows and columns red, green, blue.
std::array<double, 9> hue_saturation_matrix(int degrees, int percent);

} // namespace img
