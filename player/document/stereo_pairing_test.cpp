#include "player/document/state.h"
#include "player/document/stereo_pairing.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace {

constexpr auto left = target_view_type::left;
constexpr auto right = target_view_type::right;
constexpr auto both = target_view_type::both;

TEST(stereo_pairing, the_other_eye_has_another_word_in_its_path)
{
    const scratch_folder scratch;
    for (const char* folder : {"Left/take_L", "Right/take_R", "lf"})
        std::filesystem::create_directories(scratch / folder);
    for (const char* file :
         {"shot_left.png", "shot_right.png", "a_L_01.png", "a_R_01.png", "b_L01.png", "b_R01.png",
          "Left/take_L/Left_1.png", "Right/take_R/Right_1.png", "lf/c.png", "alone_rt.png"})
        scratch.write(file);
    const struct {
        std::string path, partner;
        target_view_type view;
        int words;
    } cases[] = {{"shot_left.png", "shot_right.png", right, 1},
                 {"shot_right.png", "shot_left.png", left, 1},
                 {"a_L_01.png", "a_R_01.png", right, 1},
                 {"b_L01.png", "", both, 0},
                 {"Left/take_L/Left_1.png", "Right/take_R/Right_1.png", right, 3},
                 {"lf/c.png", "", both, 0},
                 {"alone_rt.png", "", both, 0}};
    for (const auto& c : cases) {
        const stereo_partner found = stereo_partner_path(scratch / c.path);
        EXPECT_EQ(found.path, c.partner.empty() ? "" : scratch / c.partner);
        EXPECT_EQ(found.view, c.view) << c.path;
        EXPECT_EQ(found.words, c.words) << c.path;
    }
}

TEST(stereo_pairing, the_last_words_are_exchanged_first)
{
    EXPECT_EQ(replace_eye_words("L_Left_left.L2", left, 2), "L_Right_right.L2");
    EXPECT_EQ(replace_eye_words("LF/x_RT", left, 5), "RT/x_RT");
}

TEST(stereo_pairing, a_file_with_both_eyes_is_shown_twice)
{
    const struct {
        std::vector<std::string> layers;
        std::string shown;
        std::string own, other; // afterwards; nothing when there is no pair
        target_view_type view;
    } cases[] = {{{"left", "right"}, "", "left", "right", left},
                 {{"right"}, "", "", "right", left},
                 {{"left"}, "", "", "left", right},
                 {{"left", "right"}, "right", "right", "left", right},
                 {{"beauty.left", "beauty.right"}, "beauty.left", "beauty.left", "beauty.right", left},
                 {{"beauty", "beauty.left", "beauty.right"}, "beauty", "beauty.left", "beauty.right", left},
                 {{"beauty", "beauty.right"}, "beauty", "beauty", "beauty.right", left},
                 {{"upleft", "upright"}, "upleft", "upleft", "", both},
                 {{"beauty", "depth"}, "beauty", "beauty", "", both}};
    for (const auto& c : cases) {
        track_info layer;
        layer.source_type = ti_source_type::image;
        for (const std::string& name : c.layers)
            layer.layers.push_back({2, static_cast<int>(layer.layers.size()), name});
        layer.select_image_layer_name(c.shown);
        track_info partner = layer;
        EXPECT_EQ(pair_stereo_views(layer, partner), !c.other.empty());
        EXPECT_EQ(layer.layer.name, c.own);
        EXPECT_EQ(layer.target_view, c.view) << c.shown;
        if (!c.other.empty()) {
            EXPECT_EQ(partner.layer.name, c.other);
            EXPECT_EQ(partner.target_view, c.view == left ? right : left) << c.shown;
        }
    }
}

} // namespace
