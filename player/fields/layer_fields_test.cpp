/*
 * Checks what setting a layer field from text does to the layer, and what reading it back gives. A
 * fixture holds a composition with a text layer at index 0 and an image layer at index 1, and
 * gathers reported messages in one string. The tests set a field through a helper, then compare
 * the text read back, the messages or the composition's hash. Hooks are global to the program, so
 * the fixture or the test sets them again before it ends.
 */
#include "player/fields/layer_fields.h"

#include "player/base/command_messages.h"
#include "player/document/shell_services.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// Lives outside the fixture because the hook's lambda captures nothing and so can't reach a
// member. It outlives a test, which is why the constructor empties it.
std::string heard;

class LayerFields : public testing::Test
{
  protected:
    LayerFields()
    {
        heard.clear();
        command_message_hook = [](const std::string& line) { heard += line; };
        state.tracks_.resize(2);
        track_info& title = state.layer_at(0);
        title.source_type = ti_source_type::text;
        title.frames = 1;
        track_info& plate = state.layer_at(1);
        plate.source_type = ti_source_type::image;
        plate.frames = 1;
        plate.width = 1920;
        plate.height = 1080;
    }
    // Without this, messages of later tests in the same program would still go to the string
    // above.
    ~LayerFields() override { command_message_hook = nullptr; }

    bool set(int layer, const char* name, const char* text)
    {
        return set_layer_field_text(state, state.layer_at(layer), name, text);
    }
    std::string read(int layer, const std::string& name)
    {
        // A mark for a failed read, as the result of the call below is dropped. Where nothing is
        // written to the text, a comparison shows this and not an empty string, which is a valid
        // value.
        std::string text = "no such field";
        get_layer_field_text(state, state.layer_at(layer), name, text);
        return text;
    }

    jiv::state state;
};

// One step of a table: the field, the text to set, and the text that reading must then give, which
// may differ through clamping or rounding.
struct change {
    const char* name;
    const char* text;
    const char* shown;
};

TEST_F(LayerFields, SetAndRead)
{
    // The rows run in order on one layer, so a row may build on those before it: border_color 0
    // reads as none, and 1 brings back the 10,20,30 set earlier. Some values out of range are
    // clamped, as gamma 500 to 100, while hue wraps: 190 - 360 = -170. A crop is the offset of its
    // centre from the layer's centre, then its size: the left half of 1920 has its centre at 480,
    // and 480 - 960 = -480.
    const change cases[] = {
        {"opacity", "50", "50"},
        {"opacity", "0", "0"},
        {"begin", "-5", "-5"},
        {"length", "10", "10"},
        {"in_point", "2", "2"},
        {"out_point", "8", "8"},
        {"loop_count", "3", "3"},
        {"retime_fps", "12.5", "12.5"},
        {"retime", "2", "2"},
        {"position", "3,-4", "3,-4"},
        {"alpha", "mask", "mask"},
        {"gain", "1.5", "1.5"},
        {"gain", "-1", "0"},
        {"gain_wheel", "0,0,0.5", "-0,0,0.5"},
        {"gamma", "2", "2"},
        {"gamma", "0.001", "0.01"},
        {"gamma", "500", "100"},
        {"gamma_wheel", "0,0,0", "-0,0,0"},
        {"lift", "0.1,0.2,-0.3", "0.1,0.2,-0.3"},
        {"hue", "190", "-170"},
        {"saturation", "-150", "-100"},
        {"soft_clip", "0.255", "0.26"},
        {"temperature", "5000", "5000"},
        {"color_space", "sRGB", "srgb"},
        {"primary_color_key", "1,2,3,4,5", "1,2,3,4,5"},
        {"primary_color_key", "none", "none"},
        {"scale", "50", "50,50"},
        {"scale", "50,75", "50,75"},
        {"scale_x", "0", "1"},
        {"crop", "left_half", "-480,0,960,1080"},
        {"crop", "right_half", "480,0,960,1080"},
        {"crop", "top_half", "0,-270,1920,540"},
        {"crop", "bottom_half", "0,270,1920,540"},
        {"crop", "1,2,3,4", "1,2,3,4"},
        {"crop", "none", "none"},
        {"border_color", "10,20,30", "10,20,30"},
        {"border_color", "0", "none"},
        {"border_color", "1", "10,20,30"},
        {"version", "", ""},
        {"alpha_source", "1", "1"},
        {"image_layer", "Z", ""}, // and says that there is none
        {"r3d_tint", "1.5", "1.5"},
        {"r3d_preset", "clip", "raw"}, // no decoder follows it
    };
    for (const auto& [name, text, shown] : cases) {
        EXPECT_TRUE(set(1, name, text)) << name << '=' << text;
        EXPECT_EQ(read(1, name), shown) << name << '=' << text;
    }
    // The table left alpha_source at 1. With the first layer gone the image layer moves to index
    // 0, and must read 0 instead of the old number.
    state.tracks_.erase(state.tracks_.begin());
    EXPECT_EQ(read(0, "alpha_source"), "0");
}

TEST_F(LayerFields, OfText)
{
    // Here too the rows share a layer. Only the first two numbers before a text are dropped, so
    // 0,0,10,20,Title keeps its 10,20. The text_nq field takes commas, quotes and line breaks as
    // they are.
    const change cases[] = {
        {"text", "10,20,Title", "Title"},
        {"text", "0,0,10,20,Title", "10,20,Title"},
        {"text", "a\\nb\\q\\\\\\x\\", "a\\nb\\q\\\\\\\\x"},
        {"text_nq", "a\nb\\n\"", "a\nb\\n\""},
        {"text_nq", "Größe, 1, 2", "Größe, 1, 2"},
        {"text_size", "3", "6"},
        {"text_align_x", "right", "right"},
        {"text_outline_color", "none", "none"},
        {"text_outline_color", "0,0,0", "0,0,0"},
        {"text_shadow_color", "0,0,0", "0,0,0"},
        {"text_back_color", "9,8,7,6", "9,8,7,6"},
        {"text_back_color", "none", "none"},
        {"dimensions", "640,360", "640,360"},
        {"width", "100", "100"},
    };
    for (const auto& [name, text, shown] : cases) {
        EXPECT_TRUE(set(0, name, text)) << name << '=' << text;
        EXPECT_EQ(read(0, name), shown) << name << '=' << text;
    }
    // Reading gives just three channels, so the stored colour itself is compared: setting 0,0,0
    // must leave its first component at 128.
    EXPECT_EQ(state.layer_at(0).text_attr.shadow_color, (lib::color{128, 0, 0, 0}));
}

TEST_F(LayerFields, OneChannelLeavesTheOthers)
{
    set(1, "gain", "1.5");
    set(1, "gain_g", "2");
    // Setting gain gave 1.5 to all three channels; gain_g then changes one of them and must clear
    // the link. Equal channels read as one number, unequal ones as three.
    EXPECT_EQ(read(1, "gain"), "1.5,2,1.5");
    EXPECT_FALSE(state.layer_at(1).gain_linked);
    set(1, "gamma_b", "2");
    EXPECT_EQ(read(1, "gamma"), "1,1,2");
}

TEST_F(LayerFields, WheelsComeBack)
{
    for (const char* name : {"lift", "gamma", "gain"}) {
        const std::string wheel = std::string(name) + "_wheel";
        ASSERT_TRUE(set(1, name, "0.8,1.25,2"));
        const std::string channels = read(1, name);
        // An ASSERT, because a refused wheel would leave the channels as they were and the
        // comparison below would pass without testing anything.
        ASSERT_TRUE(set(1, wheel.c_str(), read(1, wheel).c_str()));
        EXPECT_EQ(read(1, name), channels);
    }
}

TEST_F(LayerFields, WhatIsRefusedChangesNothing)
{
    const std::pair<const char*, const char*> cases[] = {
        {"opacity", "101"},
        {"opacity", "-1"},
        {"volume", "30"},
        {"length", "0"},
        {"retime", "0"},
        {"fade_in", "-1"},
        {"loop_count", "0"},
        {"scale", "1,2,3"},
        {"scale", ""},
        {"crop", "0,0,0,10"},
        {"border", "2"},
        {"width", "100"},
        {"text_size", "0"},
        {"version", "v2"},
        {"alpha_source", "3"},
        {"r3d_iso", "-1"},
        {"text_color2", "1"},
        {"frames", "5"},
        {"text_back_color", "1,2,3"},
    };
    // Compared again after the refusals, so that a value that is stored and then refused is
    // noticed too.
    const std::uint64_t before = state.composition_hash();
    for (const auto& [name, text] : cases)
        EXPECT_FALSE(set(1, name, text)) << name << '=' << text;
    EXPECT_FALSE(set(0, "width", "65537"));
    // 65536 times 65536 is 4294967296, one more than 32 unsigned bits can hold.
    EXPECT_FALSE(set(0, "dimensions", "65536,65536"));
    EXPECT_EQ(state.composition_hash(), before);

    // Drops what the refusals above may have reported. Of the two calls below, a begin that isn't
    // a number gives true and a colour out of range gives false, yet both report.
    heard.clear();
    EXPECT_TRUE(set(1, "begin", "abc"));
    EXPECT_FALSE(set(1, "border_color", "300,0,0"));
    EXPECT_EQ(heard, "'abc': identifiers not supported\n"
                     "Invalid value \"abc\" for layer field \"begin\"\n"
                     "300: value out of range 0-255\n"
                     "'300,0,0': unexpected trailing ',0,0'\n");
}

TEST_F(LayerFields, AnImageLayerThatTheFileLacksIsTold)
{
    track_info& layer = state.layer_at(1);
    layer.name = "a.exr";
    layer.layers = {{2, 0, "diffuse"}};
    EXPECT_TRUE(set(1, "image_layer", "diffuse"));
    EXPECT_EQ(heard, "");
    // A name or an index that the list lacks still gives true; the failure is only told, and the
    // choice made before stays.
    EXPECT_TRUE(set(1, "image_layer", "difuse"));
    EXPECT_TRUE(set(1, "image_layer_index", "7"));
    EXPECT_EQ(read(1, "image_layer"), "diffuse");
    EXPECT_EQ(heard, "\"a.exr\": There is no image layer \"difuse\"\n"
                     "\"a.exr\": There is no image layer \"7\"\n");
}

TEST_F(LayerFields, LookupTablesThatCannotBeReadLeaveTheOldOne)
{
    // Kept here and restored in the last line. The checks use EXPECT, not ASSERT, so a failing one
    // doesn't leave the test before that line.
    const auto old_hook = import_lookup_table_hook;
    // Any other path returns without touching the table, which counts as a successful read. The
    // two exceptions have different types and must end in different messages.
    import_lookup_table_hook = [](const std::string& path, img::lookup_table&) {
        if (path == "bad.cube") throw io::eof_error(path);
        if (path == "huge.cube") throw std::bad_alloc();
    };
    EXPECT_TRUE(set(1, "lookup_table", "good.cube"));
    EXPECT_TRUE(set(1, "lookup_table", "bad.cube"));
    EXPECT_TRUE(set(1, "lookup_table", "huge.cube"));
    EXPECT_EQ(read(1, "lookup_table"), "good.cube");
    EXPECT_EQ(heard, "\"bad.cube\": Unexpected end of file\n"
                     "\"huge.cube\": Not enough memory\n");
    EXPECT_TRUE(set(1, "lookup_table", "default"));
    EXPECT_EQ(read(1, "lookup_table"), "");
    import_lookup_table_hook = old_hook;
}

TEST_F(LayerFields, NewFilesGetTheirAlphaFromTheWindowUnlessItIsNamed)
{
    const std::string of_compositions = read(0, "alpha");
    state.default_alpha_type_ = img::alpha_type::ignore;
    // A new file layer goes to index 0 and pushes the others back, so after these two calls the
    // text layer is at 2.
    state.add_file_layer({});
    state.add_file_layer({});
    EXPECT_TRUE(set(0, "alpha", "normal"));
    // Until there is a window, the default chosen above has no effect on new layers.
    EXPECT_EQ(read(1, "alpha"), of_compositions);

    jiv::shell.has_window = [] { return true; };
    state.choose_open_alphas();
    state.add_file_layer({});
    jiv::shell.has_window = [] { return false; };
    // From the front: the layer added with a window, the one whose alpha was set by name and is
    // kept, and the first file layer, which choose_open_alphas changed afterwards. The text layer,
    // now at 3, didn't come from add_file_layer and keeps its alpha.
    EXPECT_EQ(read(0, "alpha") + ' ' + read(1, "alpha") + ' ' + read(2, "alpha"), "ignore normal ignore");
    EXPECT_EQ(read(3, "alpha"), of_compositions);
}

TEST_F(LayerFields, ListedInOrderAndReadable)
{
    const std::vector<std::string> names = list_layer_field_names();
    EXPECT_TRUE(std::ranges::is_sorted(names));
    // No read may leave the helper's mark behind, even for fields that mean little to a text
    // layer.
    for (const std::string& name : names)
        EXPECT_NE(read(0, name), "no such field") << name;
    EXPECT_FALSE(is_layer_field("border"));
    EXPECT_TRUE(is_settable_layer_field("border"));
    EXPECT_FALSE(is_settable_layer_field("id"));
}

} // namespace
