#include "player/export/command_file.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;

namespace {

using T = track_info;

track_info still()
{
    track_info layer;
    layer.source_type = ti_source_type::image;
    layer.path = "/a.png";
    layer.name = "a";
    layer.frames = 1;
    layer.visible = true;
    return layer;
}

std::string options_of(const track_info& layer)
{
    std::string text;
    write_layer_options(text, nullptr, layer);
    return text;
}

TEST(CommandFile, SaysWhatALayerHas)
{
    struct {
        void (*change)(T& layer);
        const char* lines;
    } const cases[] = {
        {[](T&) {},
         "\"/a.png\"\n--still_image\n--length=1\n--name=\"a\"\n--alpha=pm\n--color_space=default\n"},
        {[](T& l) { l.path = "/100%{x}/\\\"%%{\\"; }, "\"/100%%{x}/\\\\\\\"%%%%{\\\\\"\n"},
        {[](T& l) { l.visible = false, l.opacity = 80; }, "--opacity=0\n"},
        {[](T& l) { l.safe_area = true; }, "--border_color=59,169,161\n--border=0\n--layer_safe_area=1\n"},
        {[](T& l) { l.border = true; }, "--border=59,169,161\n"},
        {[](T& l) {
             l.ck_primary = {true, {255, 1, 2, 3}, 7, 9};
         },
         "--primary_color_key=1,2,3,3.5,9\n"},
        {[](T& l) { l.tf.set_gamma(1, 50); }, "--gamma=1,2,1\n"},
        {[](T& l) { l.tf.set_gamma(2, 30), l.tf.set_gamma(1, 30), l.tf.set_gamma(0, 30); },
         "--gamma=3.33333\n"},
        {[](T& l) {
             l.layer = {2, 0, "left"};
         },
         "--image_layer=\"left\"\n"},
        {[](T& l) {
             l.source_type = ti_source_type::ffmpeg, l.frames = 100, l.retime = 2;
             l.set_in_out_points(5, 150);
         },
         "\"/a.png\"\n--name=\"a\"\n--retime=2\n--in_point=5\n--out_point=150\n"},
        {[](T& l) { l.source_type = ti_source_type::sequence, l.path = "/d/", l.mask = "*"; },
         "\"/d\"\n--name"},
        {[](T& l) {
             l.source_type = ti_source_type::sequence, l.path = "/d/", l.mask = "s.??.exr", l.range = "1-9/2";
         },
         "\"/d/s.##.exr\"\n--range=1-9/2\n"},
        {[](T& l) { l.source_type = ti_source_type::text, l.width = 4, l.height = 5, l.text = u"\"a\"\n\\"; },
         "--text=0,0,\"\\qa\\q\\n\\\\\\\\\"\n"},
    };
    for (const auto& [change, lines] : cases) {
        track_info layer = still();
        change(layer);
        EXPECT_THAT(options_of(layer), HasSubstr(lines));
    }
    track_info pasted = still();
    pasted.source_type = ti_source_type::clipboard_image;
    EXPECT_EQ(options_of(pasted), "");
}

TEST(CommandFile, AllOfTheColorCorrection)
{
    std::string text;
    write_cc_options(text, still());
    EXPECT_EQ(text, "--exposure=0\n--soft_clip=0\n--temperature=6600\n--lift=0\n--gamma=1\n--gain=1\n"
                    "--brightness=0\n--contrast=0\n--hue=0\n--saturation=0\n");
}

TEST(CommandFile, LayersThatAreLeftOutHaveNoNumber)
{
    jiv::state state;
    std::string text;
    write_command_file(text, state);
    EXPECT_EQ(std::ranges::count(text, '\n'), 16);

    for (int i = 0; i < 4; i++)
        state.insert_layer_at(0, still());
    state.layer_at(1).source_type = ti_source_type::clipboard_image;
    state.layer_at(0).alpha_source_id = state.layer_at(3).id;
    state.layer_at(2).alpha_source_id = state.layer_at(1).id;
    text.clear();
    write_command_file(text, state);
    EXPECT_THAT(text,
                HasSubstr("\n\n--1:alpha_source=3\n--timeline=250\n--wa_begin=0\n--wa_end=250\n--time=0\n"));
    EXPECT_THAT(text, Not(HasSubstr("--2:alpha_source")));
}

} // namespace
