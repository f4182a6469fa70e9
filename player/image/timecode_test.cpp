/*
 * Checks the conversions against fixed texts and words and against each other. Most expectations
 * go through timecode_to_string, where an empty text stands for an unset timecode, so refused
 * input can share a table with good input.
 */
#include "player/image/timecode.h"

#include <gtest/gtest.h>

namespace img {
namespace {

TEST(timecode, frame_numbers_as_text)
{
    // Covers both sides of a skipped minute mark and of a tenth minute, where nothing is skipped.
    // 24 * 3600 * 24 is the first frame after a full day at 24 frames a second.
    const struct {
        int frame, rate;
        const char* text;
    } cases[] = {
        {1800, 2997, "00:01:00;02"},     {17981, 2997, "00:09:59;29"},
        {17982, 2997, "00:10:00;00"},    {107892, 2997, "01:00:00;00"},
        {3601, 5994, "00:01:00;02+1/2"}, {90, 3000, "00:00:03:00"},
        {121, 6000, "00:00:02:00+1/2"},  {24, 2398, "00:00:01:00"},
        {0, 2500, "00:00:00:00"},        {24 * 3600 * 24, 2400, ""},
        {2147483647, 2997, ""},          {-1, 2400, ""},
        {2147483647, 100, ""},           {5, 0, ""},
        {11, 12000, "00:00:00:02+3/4"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(timecode_to_string(timecode_from_frame(c.frame, c.rate)), c.text) << c.frame;
}

TEST(timecode, every_frame_comes_back)
{
    // At rates such as 4795 and 1499 most seconds don't begin on a whole frame, which is where
    // rounding could lose one. 300000 frames also pass sixteen blocks of ten minutes at 2997.
    for (int rate : {2398, 2400, 2500, 2997, 3000, 4795, 4800, 5000, 5994, 6000, 11988, 12000, 1499}) {
        for (int frame = 0; frame < 300000; ++frame) {
            const timecode time = timecode_from_frame(frame, rate);
            ASSERT_TRUE(time.is_valid()) << frame << " at " << rate;
            ASSERT_EQ(timecode_to_frame(time, rate), frame) << "at " << rate;
        }
    }
    EXPECT_EQ(timecode_to_frame({}, 2400), -1);
}

TEST(timecode, second_fields_are_marked_in_the_word)
{
    // Minute 1, the field bit 0x8000, the drop flag 0x40 and frame 2.
    EXPECT_EQ(timecode_from_frame(3601, 5994).time, 0x00018042u);
    EXPECT_EQ(timecode_from_frame(1, 5000).time, 0x80000000u);
    timecode read = make_timecode(0x80000000u, 0);
    read.set_rate(5000);
    EXPECT_EQ(read.subframe, 1);
    // At 6000 the mark is expected in another bit, so the same word now reads as a first field.
    read.set_rate(6000);
    EXPECT_EQ(read.subframe, 0);
    EXPECT_EQ(read.subframes, 2);

    timecode unset;
    unset.set_drop_frame(false);
    EXPECT_TRUE(is_unset(unset));
}

TEST(timecode, texts_of_every_length)
{
    // The second text is the first one read and written again, with the missing fields as zeros.
    // In "-1:00" the sign is read as part of the number, which then fails the range check.
    const struct {
        const char* text;
        const char* read;
    } cases[] = {
        {"01:02", "00:01:02:00"},
        {"10;05", "00:00:10;05"},
        {"10.05", "00:00:10:05"},
        {"01:02:03", "01:02:03:00"},
        {"01:02;03", "00:01:02;03"},
        {"01:02:03;04", "01:02:03;04"},
        {"01:02:03:04+1/2", "01:02:03:04+1/2"},
        {"01:02:03:04+2/2", "01:02:03:04"},
        {"01:02:03:04+3/12", "01:02:03:04+03/12"},
        {"12:", "00:12:00:00"},
        {"61:00", ""},
        {"1-2", ""},
        {"01:02-03", ""},
        {"01:02:03:30", ""},
        {"24:00:00:00", ""},
        {"-1:00", ""},
        {"12", ""},
        {"", ""},
    };
    for (const auto& c : cases)
        EXPECT_EQ(timecode_to_string(parse_timecode(c.text)), c.read) << c.text;
}

TEST(keycode, text_and_limits)
{
    const keycode code = parse_keycode("2 71 123456 789 5");
    EXPECT_TRUE(code.is_valid());
    EXPECT_EQ(code.perfs_per_frame, 4);
    EXPECT_EQ(code.perfs_per_count, 64);
    EXPECT_EQ(keycode_to_string(code), "02 71 123456 0789 05");
    EXPECT_TRUE(is_unset(parse_keycode("2 71 123456 789")));
    EXPECT_EQ(keycode_to_string({}), "");
    // All fields but the perforations per frame are in range, so the 0 alone must make it invalid.
    EXPECT_FALSE(make_keycode(2, 71, 123456, 789, 5, 0, 64).is_valid());
    EXPECT_FALSE(keycode{}.is_valid());
}

} // namespace
} // namespace img
