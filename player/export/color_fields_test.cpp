#include "player/base/command_messages.h"
#include "player/base/usage.h"
#include "player/export/after_effects_script.h"
#include "player/export/command_file.h"
#include "player/export/left_out.h"
#include "player/export/nuke_script.h"
#include "player/fields/layer_fields.h"
#include "player/panel/tabs.h"
#include "player/persistence/composition_file.h"
#include "player/views/composition_testing.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <sstream>

// Many places have to know each field that changes colours, and a field that one of them forgets is lost
// there in silence. These tests find such fields by what they do.

namespace {

std::vector<double> colors_of(const track_info& layer)
{
    std::vector<double> colors;
    for (const double value : {0.02, 0.3, 3.0})
        for (const int channel : {0, 1, 2})
            colors.push_back(layer.tf.channel_curve(value, channel));
    std::ranges::copy(layer.tf.color_matrix(), std::back_inserter(colors));
    return colors;
}

// A still that no file has to be read for.
jiv::state composition()
{
    jiv::state document;
    track_info still;
    still.source_type = ti_source_type::image;
    still.path = "/a.png";
    still.frames = still.width = still.height = 1;
    still.visible = true;
    document.add_layer(still, false);
    return document;
}

struct color_field {
    std::string name;
    jiv::state document; // with this field set
};
std::vector<color_field> color_fields()
{
    command_message_hook = [](const std::string&) {}; // most fields have no such values
    const std::vector<double> usual = colors_of(composition().layer_at(0));
    std::vector<color_field> found;
    for (const std::string& name : list_layer_field_names())
        for (const char* value : {"2", "2,1.5,3"}) {
            jiv::state document = composition();
            set_layer_field_text(document, document.layer_at(0), name, value);
            if (colors_of(document.layer_at(0)) != usual) found.push_back({name, document});
        }
    command_message_hook = nullptr;
    return found;
}

std::string other_programs(const jiv::state& document, bool nuke)
{
    std::string text;
    if (nuke)
        write_nuke_script(text, document);
    else
        write_after_effects_script(text, document, "a");
    return text + (nuke ? left_out_of_nuke_script(document) : left_out_of_after_effects_script(document));
}

// The colours of another layer that is told the same.
std::vector<double> told(const std::string& options)
{
    jiv::state document = composition();
    std::istringstream lines(options);
    for (std::string line; std::getline(lines, line);) {
        const std::size_t value = line.find('=');
        if (is_color_option(line))
            set_layer_field_text(document, document.layer_at(0), line.substr(2, value - 2),
                                 line.substr(value + 1));
    }
    return colors_of(document.layer_at(0));
}

img::image panel(jiv::state& document)
{
    pp_tab_color tab(document);
    img::image picture = img::construct_image("BGRA", 8, 200, tab.height());
    tab.draw(picture, {100, 0});
    return picture;
}

TEST(ColorFields, AreKnownEverywhere)
{
    views::need_fonts();
    const std::vector<color_field> fields = color_fields();
    for (const auto* setting : track_info::color_settings())
        EXPECT_EQ(std::ranges::count(fields, setting->name, &color_field::name), 2)
            << "fields/layer_fields.cpp has no field that changes colours: " << setting->name;

    jiv::state plain = composition();
    for (auto [name, document] : fields) {
        const track_info& layer = document.layer_at(0);
        const std::vector<double> colors = colors_of(layer);

        jiv::state read;
        unpack_composition(pack_composition(document), read);
        EXPECT_EQ(colors_of(read.layer_at(0)), colors) << "compositions: " << name;

        std::string copied;
        write_cc_options(copied, layer);
        EXPECT_EQ(told(copied), colors) << "copied colour corrections: " << name;

        EXPECT_NE(other_programs(document, true), other_programs(plain, true)) << "Nuke: " << name;
        EXPECT_NE(other_programs(document, false), other_programs(plain, false)) << "After Effects: " << name;
        EXPECT_FALSE(panel(document).planes == panel(plain).planes) << "the panel: " << name;

        usage.color_corrections_used = false;
        layer.note_usage();
        EXPECT_TRUE(usage.color_corrections_used) << "the usage report: " << name;
    }
}

// Pictures have faster ways than the curve, which have to end where it does.
TEST(ColorFields, ShowWhatTheirCurveSays)
{
    constexpr int byte = 240;
    const auto light = static_cast<float>(img::srgb_to_linear(byte / 255.0));
    for (auto& [name, document] : color_fields())
        for (const int exposure : {0, 50}) {
            img::transfer tf = document.layer_at(0).tf;
            if (tf.has_hue_saturation()) continue;
            if (exposure != 0)
                for (const int channel : {0, 1, 2})
                    tf.set_exposure(channel, exposure);
            img::image bytes = img::construct_image("BGR", 8, 1, 1);
            img::image_fp floats = img::construct_image_fp(1, 1, false);
            img::fill_image_fp(floats, light, light, light, 1);
            for (const int channel : {0, 1, 2})
                bytes.planes[channel][0] = byte;
            img::apply_transfer_in_place(bytes, tf);
            img::apply_transfer_fp(floats, tf, false);
            for (const int channel : {0, 1, 2}) {
                const double curved = tf.channel_curve(light, channel);
                const double shown = std::clamp(img::linear_to_srgb(curved), 0.0, 1.0) * 255;
                EXPECT_NEAR(bytes.planes[channel][0], shown, 1) << name;
                EXPECT_NEAR(floats.planes[channel][0], curved, std::abs(curved) / 500) << name;
            }
        }
}

} // namespace
