#include "player/media/track_info.h"

#include <QGuiApplication>

#include <gtest/gtest.h>

namespace {

track_info text_layer()
{
    static int argc = 1;
    static char name[] = "test";
    static char* argv[] = {name, nullptr};
    static const auto* const application = new QGuiApplication(argc, argv); // fonts need one until the end
    EXPECT_TRUE(application);
    track_info layer;
    layer.source_type = ti_source_type::text;
    layer.frames = 1;
    layer.retime = 100;
    layer.set_dimensions(80, 40);
    layer.set_text(u"Hi");
    return layer;
}

int values_above(const img::image& picture, std::size_t plane, int least)
{
    return static_cast<int>(std::count_if(picture.planes[plane].begin(), picture.planes[plane].end(),
                                          [=](int value) { return value > least; }));
}

TEST(text_layers, are_drawn_anew_when_their_text_changes)
{
    track_info layer = text_layer();
    const img::image* picture = layer.load_frame(0, {});
    ASSERT_TRUE(picture);
    const int letters = values_above(*picture, 3, 128);
    EXPECT_GT(letters, 20);
    EXPECT_LT(letters, 400);
    const std::uint64_t drawn = layer.held.image_fp_serial;
    layer.load_frame(0, {.time = 5});
    EXPECT_EQ(layer.held.image_fp_serial, drawn);
    const img::image_fp* floats = layer.load_frame_fp(0, {});
    ASSERT_TRUE(floats);
    EXPECT_TRUE(floats->has_alpha());
    EXPECT_EQ(layer.load_frame_fp(0, {}), floats);

    expand_text_variables_hook = [](const std::u16string& text, const composition_context& at) {
        return text + (at.time < 10 ? u"" : u" there");
    };
    layer.load_frame(0, {.time = 5});
    EXPECT_EQ(layer.held.image_fp_serial, drawn);
    EXPECT_GT(values_above(*layer.load_frame(0, {.time = 10}), 3, 128), letters);
    EXPECT_NE(layer.held.image_fp_serial, drawn);
    expand_text_variables_hook = nullptr;
}

TEST(text_layers, have_a_background_as_large_as_wanted)
{
    track_info layer = text_layer();
    layer.set_text_back_color({255, 0, 0, 200});
    layer.set_has_text_back_color(true);
    const int box = values_above(*layer.load_frame(0, {}), 3, 250);
    EXPECT_GT(box, 100);
    EXPECT_LT(box, 80 * 40);
    layer.set_text_back_cover_layer(true);
    EXPECT_EQ(values_above(*layer.load_frame(0, {}), 3, 250), 80 * 40);
    layer.set_text_size(1 << 30);
    EXPECT_TRUE(layer.load_frame(0, {}));
}

TEST(brush_layers, show_what_was_painted_on_each_frame)
{
    track_info layer;
    layer.source_type = ti_source_type::brush_sequence;
    layer.frames = 3;
    layer.held.frame_states.resize(3);
    layer.width = 4;
    layer.height = 2;
    EXPECT_FALSE(layer.load_frame(1, {}));
    EXPECT_FALSE(layer.brush_image_at(3));
    img::image* canvas = layer.brush_image_at(1);
    ASSERT_TRUE(canvas);
    const track_info before = layer; // as undo keeps it
    layer.brush_image_at(1)->planes[2][0] = 90;
    layer.invalidate_images();
    ASSERT_TRUE(layer.load_frame(1, {}));
    EXPECT_EQ(layer.load_frame(1, {})->planes[2][0], 90);
    EXPECT_EQ(before.brush_frames.at(1)->planes[2][0], 0);
    EXPECT_FALSE(layer.load_frame(0, {}));
    layer.erase_brush_frame(1);
    EXPECT_FALSE(layer.load_frame(1, {}));
}

// A pasted picture of pure green, mid grey and black.
track_info keyed_layer(const char* planes)
{
    img::image picture = img::construct_image(planes, 8, 3, 1);
    if (picture.has_color()) {
        picture.planes[1][0] = 255;
        for (std::size_t k = 0; k < 3; k++)
            picture.planes[k][1] = 128;
    }
    track_info layer;
    layer.source_type = ti_source_type::clipboard_image;
    layer.clipboard_image = std::make_shared<const img::image>(picture);
    layer.ck_primary = {true, {255, 0, 255, 0}, 6, 48};
    return layer;
}

TEST(color_keys, make_their_colors_transparent_in_bytes_and_floats)
{
    track_info layer = keyed_layer("BGR");
    const img::image* picture = layer.load_frame(0, {});
    ASSERT_TRUE(picture && picture->has_alpha());
    EXPECT_EQ(picture->planes[3][0], 0);
    EXPECT_EQ(picture->planes[3][1], 255);
    EXPECT_EQ(layer.load_frame_fp(0, {})->planes[3][0], 0);
    EXPECT_EQ(layer.load_frame_fp(0, {})->planes[3][1], 1);

    layer.ck_secondary = {true, {255, 128, 128, 128}, 6, 48};
    layer.invalidate_images();
    picture = layer.load_frame(0, {});
    EXPECT_EQ(picture->planes[3][0], 0);
    EXPECT_EQ(picture->planes[3][1], 0);
    EXPECT_EQ(picture->planes[3][2], 255);

    track_info grey = keyed_layer("L");
    picture = grey.load_frame(0, {});
    ASSERT_TRUE(picture);
    EXPECT_EQ(std::string(picture->names.data(), 4), "BGRA");
    EXPECT_EQ(grey.clipboard_image->names[1], 0);
}

} // namespace
