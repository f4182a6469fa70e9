#include "player/views/layer_frames.h"

#include "player/views/composition_testing.h"
#include "player/views/render_frame.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace views {
namespace {

using channel = alpha_source_channel;
using mode = alpha_source_mode;
using range = alpha_source_range;

// A layer that covers 0.4 borrows from one below, which is hidden.
class alpha_source : public testing::Test
{
  protected:
    void SetUp() override
    {
        document.tracks_.push_back(plain_layer(8, 8, {0, 0, 0, 102}));
        document.tracks_.push_back(plain_layer(8, 8, {188, 0, 0, 51}));
        top().alpha_source_id = source().id;
        source().visible = false;
    }
    track_info& top() { return document.layer_at(0); }
    track_info& source() { return document.layer_at(1); }
    void lend(track_info layer)
    {
        layer.id = source().id;
        layer.visible = false;
        source() = std::move(layer);
    }
    float cover(int x = 4, int y = 4)
    {
        img::image_fp out = img::construct_image_fp(8, 8, true);
        render_frame(document, out, 0, false);
        return out.planes[3][y * 8 + x];
    }

    jiv::state document;
};

TEST_F(alpha_source, channels_are_combined)
{
    struct combined {
        channel lent;
        mode how;
        bool invert_source, invert_alpha;
        channel own;
        float cover;
    };
    constexpr float blue = 0.5029f;
    const combined cases[] = {
        {channel::alpha, mode::replace, false, false, channel::alpha, 0.2f},
        {channel::alpha, mode::replace, true, false, channel::alpha, 0.8f},
        {channel::alpha, mode::replace, false, true, channel::alpha, 0.8f},
        {channel::alpha, mode::replace, true, true, channel::alpha, 0.2f},
        {channel::blue, mode::replace, false, false, channel::alpha, blue},
        {channel::red, mode::replace, false, false, channel::alpha, 0},
        {channel::luma, mode::replace, false, false, channel::alpha, 0.0722f * blue},
        {channel::alpha, mode::combine, false, false, channel::alpha, 0.52f},
        {channel::alpha, mode::combine, true, false, channel::alpha, 0.88f},
        {channel::alpha, mode::multiply, false, false, channel::alpha, 0.08f},
        {channel::alpha, mode::multiply, true, false, channel::alpha, 0.32f},
        {channel::alpha, mode::multiply, false, true, channel::alpha, 0.92f},
        {channel::alpha, mode::multiply, false, false, channel::luma, 0},
    };
    for (const combined& c : cases) {
        top().alpha_source_channel = c.lent;
        top().alpha_source_mode = c.how;
        top().alpha_source_invert = c.invert_source;
        top().invert_alpha = c.invert_alpha;
        top().alpha_source_channel2 = c.own;
        EXPECT_NEAR(cover(), c.cover, 1e-4) << &c - cases;
    }
}

TEST_F(alpha_source, what_is_missing_changes_nothing)
{
    lend(plain_layer(8, 8, white)); // has no alpha
    EXPECT_FLOAT_EQ(cover(), 0.4f);
    top().invert_alpha = true;
    EXPECT_FLOAT_EQ(cover(), 0.6f);
    top().alpha_source_id = 9999;
    EXPECT_FLOAT_EQ(cover(), 0.6f);
    // Combined with a channel that the layer hasn't, the source is taken alone.
    top() = plain_layer(8, 8, white);
    top().alpha_source_id = source().id;
    top().alpha_source_channel = channel::blue;
    top().alpha_source_mode = mode::multiply;
    top().alpha_source_invert = true;
    EXPECT_EQ(cover(), 0);
}

TEST_F(alpha_source, smaller_sources_are_centred_or_stretched)
{
    lend(plain_layer(4, 2, {0, 0, 0, 204}));
    EXPECT_FLOAT_EQ(cover(2, 3), 0.8f);
    EXPECT_FLOAT_EQ(cover(5, 4), 0.8f);
    EXPECT_EQ(cover(1, 3), 0);
    EXPECT_EQ(cover(2, 5), 0);
    top().alpha_source_stretch = true;
    EXPECT_FLOAT_EQ(cover(0, 0), 0.8f);
    EXPECT_FLOAT_EQ(cover(7, 7), 0.8f);
    source().crop = true; // counts in the source's own pixels, whatever its scale
    source().crop_wh = {2, 2};
    source().scale_x = 400;
    EXPECT_EQ(cover(0, 4), 0);
    EXPECT_FLOAT_EQ(cover(4, 4), 0.8f);
}

TEST_F(alpha_source, tones_are_told_apart)
{
    const auto covers = [&](std::uint8_t grey) {
        lend(plain_layer(8, 8, {grey, 0, 0, 255}));
        top().alpha_source_channel = channel::blue;
        std::array<float, 3> found;
        for (const range r : {range::shadows, range::midtones, range::highlights}) {
            top().alpha_source_range = r;
            found[static_cast<std::size_t>(r) - 1] = cover();
        }
        return found;
    };
    EXPECT_EQ(covers(40), (std::array{1.0f, 0.0f, 0.0f}));
    EXPECT_EQ(covers(150), (std::array{0.0f, 1.0f, 0.0f}));
    EXPECT_EQ(covers(255), (std::array{0.0f, 0.0f, 1.0f}));
}

TEST_F(alpha_source, works_in_comparisons_and_in_circles)
{
    source().alpha_source_id = top().id;
    EXPECT_NEAR(cover(), 0.4f, 1e-4); // what the source has borrowed itself
    source().alpha_source_id = 0;
    document.assign_comparison_slot(top().id, 0);
    document.set_comparison_state(jiv::img_comparison::state_t::ab_horizontal, true);
    document.comparison_split_ = {4, 0};
    EXPECT_NEAR(cover(), 0.2f, 1e-4);
}

// Frames that were cached at half their size cover the same part of a layer.
TEST(borrowed_alpha, does_not_depend_on_the_cache)
{
    const auto matte = [](int width, int height) {
        img::image_fp made = img::construct_image_fp(width, height, true);
        std::ranges::fill(made.planes[3], 1.0f);
        return made;
    };
    const img::image_fp full = matte(8, 8), half = matte(4, 4), text = matte(16, 16);
    frame_recipe source;
    frame_recipe recipe;
    recipe.frame = picture(text);
    recipe.source = 0;
    recipe.source_cropped = true;
    recipe.source_crop = {-2, -4, 4, 4};
    const auto covered = [&](const img::image_fp& lent, int reduction) {
        source.frame = picture(lent);
        source.reduction = reduction;
        img::image_fp made;
        const picture result = prepare_frame(recipe, &source, source.frame, false, made);
        EXPECT_EQ(result.planes[0], text.planes[0].data()); // colours aren't copied
        rect area{16, 16, 0, 0};
        for (int y = 0; y < 16; ++y)
            for (int x = 0; x < 16; ++x)
                if (result.row(y, x)[3][0] == 1)
                    area = {std::min(area.left, x), std::min(area.top, y), std::max(area.right, x + 1),
                            std::max(area.bottom, y + 1)};
        return area;
    };
    EXPECT_EQ(covered(full, 1), (rect{6, 4, 12, 12}));
    EXPECT_EQ(covered(half, 2), (rect{6, 4, 12, 12}));
}

} // namespace
} // namespace views
