#include "player/document/sequence_pattern.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <climits>
#include <filesystem>

namespace {

using numbers = std::vector<std::int32_t>;

TEST(sequence_pattern, a_frame_leads_to_the_pattern_of_all)
{
    const scratch_folder scratch;
    for (const char* name :
         {"take.0042.exr", "take.7.exr", "take.1042.exr", "long.1042.exr", "long.999.exr", "take.exr",
          "7_take.exr", "0003.exr", "what?_0001.exr", "100%d.exr", "x.20240131123456.png",
          "x.0000000000012.png", "s.-003.png", "t.-7.png", "shot-001.png", "-12.png"})
        scratch.write(name);
    const struct {
        std::string path, pattern;
    } cases[] = {{"take.0042.exr", "take.????.exr"},
                 {"take.7.exr", "take.*.exr"},
                 {"take.1042.exr", "take.????.exr"}, // there is a 0042
                 {"long.1042.exr", "long.*.exr"},
                 {"0003.exr", "????.exr"},
                 {"x.0000000000012.png", "x.?????????????.png"},
                 {"s.-003.png", "s.????.png"},
                 {"t.-7.png", "t.*.png"},
                 {"-12.png", "*.png"},
                 {"shot-001.png", "shot-???.png"}, // no sign
                 // Files that show one picture
                 {"take.exr", ""},
                 {"7_take.exr", ""},
                 {"what?_0001.exr", ""},
                 {"100%d.exr", ""},
                 {"x.20240131123456.png", ""},
                 // No files
                 {"take.??.exr", "take.??.exr"},
                 {"take.*.exr", "take.*.exr"},
                 {"take_%04d_v2.exr", "take_????_v2.exr"},
                 {"take.%3d.exr", "take.???.exr"},
                 {"100%_%33d_%02d.exr", "100%_%33d_??.exr"},
                 {"take.##.exr", "take.??.exr"},
                 {"take.0001.exr", "take.????.exr"},
                 {"none.exr", ""}};
    for (const auto& c : cases)
        EXPECT_EQ(make_sequence_pattern(scratch / c.path), c.pattern.empty() ? "" : scratch / c.pattern)
            << c.path;
}

TEST(sequence_pattern, numbers_of_a_sequence_may_be_too_large)
{
    const scratch_folder scratch;
    for (const char* name : {"s.2147483647.png", "s.2147483648.png", "s.2147483649.png",
                             "x.20240131123456.png", "t.0001.png", "t.0002.png"})
        scratch.write(name);
    for (const char* name : {"s.2147483647.png", "s.2147483649.png"})
        EXPECT_TRUE(has_too_large_numbers(scratch / name)) << name;
    for (const char* name : {"x.20240131123456.png", "t.0001.png", "none.png"})
        EXPECT_FALSE(has_too_large_numbers(scratch / name)) << name;
}

TEST(sequence_pattern, names_tell_their_frame)
{
    constexpr std::int32_t none = INT_MIN;
    const struct {
        const char *name, *pattern;
        std::int32_t number;
    } cases[] = {{"img_0042.EXR", "img_????.exr", 42},
                 {"img_-042.exr", "img_????.exr", -42},
                 {"img_+7.exr", "img_*.exr", 7},
                 {"img-042.exr", "img????.exr", none}, // another series
                 {"img_42.exr", "img_*.exr", 42},
                 {"img_2147483647.exr", "img_*.exr", INT_MAX},
                 {"img_42.exr", "img_???.exr", none},
                 {"img_1000.exr", "img_???.exr", 1000}, // comes after 999
                 {"img_0100.exr", "img_???.exr", none},
                 {"img_1100.exr", "img_1??.exr", none},
                 {"img_-1000.exr", "img_????.exr", -1000},
                 {"img_042.exr.bak", "img_???.exr", none},
                 {"img_04", "img_???.exr", none},
                 {"img_1-2.exr", "img_???.exr", none}, // another series
                 {"img_-.exr", "img_?.exr", none},
                 {"img_.exr", "img_*.exr", none},
                 {"img_2147483648.exr", "img_*.exr", none},
                 {"img_99999999999999999999999.exr", "img_*.exr", none}};
    for (const auto& c : cases)
        EXPECT_EQ(match_number_pattern(c.name, c.pattern).value_or(none), c.number) << c.name;
    EXPECT_FALSE(match_number_pattern("img_0042.EXR", "img_????.exr", true));
}

TEST(sequence_pattern, frames_get_their_names)
{
    const struct {
        const char* mask;
        std::int32_t number;
        const char* name;
    } cases[] = {{"a.????.exr", 7, "a.0007.exr"},
                 {"a.??.exr", 1234, "a.1234.exr"},
                 {"a.*.exr", 12, "a.12.exr"},
                 {"a.????.exr", -7, "a.-007.exr"},
                 {"a.??.exr", -12, "a.-12.exr"},
                 {"a.??.exr", -123, "a.-123.exr"},
                 {"a.??.exr", INT_MIN, "a.-2147483648.exr"},
                 {"a.exr", 3, "a.exr"}};
    for (const auto& c : cases)
        EXPECT_EQ(frame_file_name(c.mask, c.number), c.name);
    EXPECT_EQ(sequence_display_name("img.????.exr"), "img.####.exr");
    EXPECT_EQ(sequence_display_name("img?.#.exr"), "img?.#.exr");
}

TEST(sequence_pattern, frame_lists_have_ranges_and_steps)
{
    const struct {
        const char* text;
        numbers frames;
    } cases[] = {{"1-10/3,20", {1, 4, 7, 10, 20}},
                 {"5-1", {}},
                 {"-3--1", {-3, -2, -1}},
                 {"+2,1", {2, 1}},
                 {"1-3/0", {1, 2, 3}},
                 {"4,x,5", {4}},
                 {"", {}},
                 {"99999999999", {}},
                 {"7-", {7}},
                 {"2147483646-2147483647", {INT_MAX - 1, INT_MAX}}};
    for (const auto& c : cases)
        EXPECT_EQ(parse_frame_list(c.text), c.frames) << c.text;
    EXPECT_EQ(parse_frame_list("1-2147483647,1-2147483647").size(), 10'000'000u);
}

TEST(natural_order, numbers_go_by_value_and_the_rest_by_letter)
{
    const std::vector<std::string> ordered = {"",          "9",         "Alpha",   "alpha",    "alphabet",
                                              "beta",      "f0",        "f00",     "f1",       "f002",
                                              "f10",       "f012",      "img.exr", "img1.exr", "img2.exr",
                                              "img2b.exr", "img10.exr", "img10a2", "img10a10"};
    for (std::size_t i = 0; i < ordered.size(); i++)
        for (std::size_t j = 0; j < ordered.size(); j++)
            EXPECT_EQ(natural_name_less(ordered[i], ordered[j]), i < j) << ordered[i] << ' ' << ordered[j];
}

} // namespace
