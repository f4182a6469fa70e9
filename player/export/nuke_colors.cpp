#include "player/export/nuke_colors.h"

#include "player/export/script_text.h"

#include <array>
#include <cmath>

namespace {

using img::transfer;

// Red first, as in Nuke.
template <class Function>
std::array<double, 3> each_channel(Function value)
{
    return {double(value(2)), double(value(1)), double(value(0))};
}

bool all_are(const transfer& tf, int (transfer::*setting)(int) const, int value)
{
    return (tf.*setting)(0) == value && (tf.*setting)(1) == value && (tf.*setting)(2) == value;
}

const char* disabled(const transfer& tf)
{
    return tf.disable_cc() ? " disable true\n" : "";
}

// " name {red green blue more}"
void write_knob(std::string& out, const char* name, const std::array<double, 3>& values,
                const char* more = "")
{
    script_printf(out, " %s {%f %f %f%s}\n", name, values[0], values[1], values[2], more);
}

void write_nuke_grade_node(std::string& out, const transfer& tf)
{
    if (all_are(tf, &transfer::exposure, 0) && tf.temperature() == 6600 && all_are(tf, &transfer::lift, 0) &&
        all_are(tf, &transfer::gain, 100) && all_are(tf, &transfer::gamma, 100))
        return;
    const std::array<double, 3> white = img::white_balance_gains(tf.temperature());
    out += "Grade {\n";
    write_knob(out, "multiply", each_channel([&](int channel) {
                   return std::pow(2.0, tf.exposure(channel) / 100.0) * white[channel];
               }));
    write_knob(out, "black", each_channel([&](int channel) { return tf.lift(channel) / 1000.0; }), " 0");
    write_knob(out, "white", each_channel([&](int channel) { return tf.gain(channel) / 100.0; }), " 1");
    if (tf.gamma(0) != 0 && tf.gamma(1) != 0 && tf.gamma(2) != 0)
        write_knob(out, "gamma", each_channel([&](int channel) { return 100.0 / tf.gamma(channel); }), " 1");
    script_printf(out, "%s}\n\n", disabled(tf));
}

// Both work on display values, the contrast around the player's middle grey.
void write_nuke_bright_contrast_group(std::string& out, const transfer& tf)
{
    const bool brightness = !all_are(tf, &transfer::brightness, 0);
    const bool contrast = !all_are(tf, &transfer::contrast, 0);
    if (!brightness && !contrast) return;
    script_printf(out,
                  "Group {\n label \"Bright/Contr\"\n%s}\nInput {}\n\n"
                  "Colorspace {\n colorspace_out sRGB\n}\n\n",
                  disabled(tf));
    if (brightness) {
        out += "Grade {\n";
        write_knob(out, "add", each_channel([&](int channel) { return tf.brightness(channel) / 1000.0; }));
        out += "}\n\n";
    }
    if (contrast) {
        const auto slope = [&](int channel) { return std::pow(2.0, tf.contrast(channel) / 100.0); };
        out += "Grade {\n";
        write_knob(out, "multiply", each_channel(slope));
        write_knob(out, "add", each_channel([&](int channel) { return (1 - slope(channel)) * 0.23; }));
        out += "}\n\n";
    }
    out += "Colorspace {\n colorspace_in sRGB\n}\n\nOutput {}\nend_group\n\n";
}

void write_nuke_saturation_node(std::string& out, const transfer& tf)
{
    const bool no_hue = all_are(tf, &transfer::hue, 0);
    const int saturation = tf.saturation(0);
    const bool same_saturation = all_are(tf, &transfer::saturation, saturation);
    if (no_hue && same_saturation && saturation == 100) return;
    if (no_hue && same_saturation) {
        script_printf(out, "Saturation {\n saturation %f\n", saturation / 100.0);
    } else {
        const auto m = tf.color_matrix();
        out += "ColorMatrix {\n matrix {\n";
        for (std::size_t row = 0; row < 9; row += 3)
            script_printf(out, "  { %f %f %f }\n", m[row], m[row + 1], m[row + 2]);
        out += " }\n";
    }
    script_printf(out, "%s}\n\n", disabled(tf));
}

} // namespace

void write_nuke_color_nodes(std::string& out, const img::transfer& tf)
{
    write_nuke_grade_node(out, tf);
    write_nuke_bright_contrast_group(out, tf);
    if (tf.soft_clip() != 0)
        script_printf(out, "SoftClip {\n softclip_min %f\n softclip_max 32.0\n%s}\n\n",
                      std::pow(2.0, -tf.soft_clip() / 100.0), disabled(tf));
    write_nuke_saturation_node(out, tf);
}
