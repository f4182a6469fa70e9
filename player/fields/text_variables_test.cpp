/*
 * Checks the expansion of variables against a small composition built by hand and against the
 * clock. expand() takes a UTF-8 text through state.context_at and expand_text_variables and back
 * to UTF-8, so the tables can be plain literals. Each test gets a fixture of its own, so a layer
 * changed in one is unchanged in the next. Clock formats are compared with strftime, as their
 * results can't be written down beforehand.
 */
#include "player/fields/text_variables.h"

#include "player/base/text.h"
#include "player/document/state.h"

#include <gtest/gtest.h>

#include <ctime>

namespace {

// A plate of 100 frames, shot_0101 to shot_0200, from timeline frame 99 on; a title; a grab from a film scan.
class TextVariables : public testing::Test
{
  protected:
    TextVariables()
    {
        // Time 99.6 lies in frame 99 counted from zero, which {timeline:frame} then gives as 100.
        state.frame_base_ = 1;
        state.tracks_.resize(3);
        track_info& plate = state.layer_at(0);
        plate.source_type = ti_source_type::sequence;
        plate.name = "plate";
        plate.path = "C:\\shots/";
        // The first name is shot_0101.exr, so where {1:frame} is 0, {1:fnframe} is 101.
        for (int i = 101; i <= 200; i++)
            plate.names.edit().push_back("shot_0" + std::to_string(i) + ".exr");
        plate.frames = 100;
        plate.begin = 99;
        plate.version = "v2";

        track_info& title = state.layer_at(1);
        title.source_type = ti_source_type::text;
        title.frames = 1;
        title.width = 640;

        track_info& grab = state.layer_at(2);
        auto picture = std::make_shared<img::image>();
        img::allocate_image(*picture, "BGR", 8, 4, 2);
        picture->frame = 1007;
        picture->timecode = img::parse_timecode("01:02:03:04");
        grab.source_type = ti_source_type::clipboard_image;
        grab.name = "grab";
        grab.frames = 1;
        grab.retime = 250;
        grab.clipboard_image = picture;
    }

    std::string expand(const std::string& text, double time = 99.6)
    {
        return wide_to_utf8(expand_text_variables(utf8_to_wide(text), state.context_at(time)));
    }

    jiv::state state;
};

TEST_F(TextVariables, Values)
{
    // Timecodes count the frame as it is shown: 100 is 4 seconds at 25 frames a second, and 3
    // seconds and 10 frames at 30. A single path part beyond the last is empty, but the ends of a
    // range are moved to the nearest part: of three parts, [4] gives nothing, [4..5] the third and
    // [-9..1] the first. Padding stops at 16 digits and leaves negative numbers alone.
    const std::pair<const char*, const char*> cases[] = {
        {"Größe {mask:width}x{mask:height}", "Größe 960x540"},
        {"{composition:name}", "untitled"},
        {"{timeline:frame}", "100"},
        {"{timeline:frame+5,6}", "000105"},
        {"{timeline:frame-200,6}", "-100"},
        {"{timeline:frame,20}", "0000000000000100"},
        {"{timeline:timecode}", "00:00:04:00"},
        {"{timeline:timecode-1}", "00:00:03:24"},
        {"{timeline:timecode/30}", "00:00:03:10"},
        {"{timeline:timecode/29.97}", "00:00:03;10"},
        {"{timeline:timecode/23.976}", "00:00:04:04"},
        {"{1:name}", "plate"},
        {"{'plate':version}", "v2"},
        {"{1:length}", "100"},
        {"{1:frame}", "0"},
        {"{1:fnframe}", "101"},
        {"{1:fnframe+1,6}", "000102"},
        {"{1:path}", "C:\\shots/shot_0101.exr"},
        {"{1:path[-1]}", "shot_0101.exr"},
        {"{1:path[1..-2]}", "C:\\shots/"},
        {"{1:path[2]}|{1:path[4]}|{1:path[3..1]}|{1:path[-9..1]}|{1:path[4..5]}",
         "shots/|||C:\\|shot_0101.exr"},
        {"{1,3:name}", "plate\ngrab"},
        {"{5:name}", ""},
        {"{1,5:name}", "plate\n"},
        {"{1..-1::name}", "plate"},
        {"{2:width}{2:timecode}", "640"},
        {"{3:emframe-7,5} {3:timecode}{3:fnframe}", "01000 01:02:03:04"},
        {"{clock:hello}", "hello"},
        {"a}b {{clock:date}", "a}b {clock:date}"},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(expand(text), expected) << text;
    // At time 5 the plate hasn't begun, so "::" passes over it to the grab, and gives an empty
    // text when no other layer is listed.
    EXPECT_EQ(expand("{1:fnframe}{1:frame}", 5), "-1");
    EXPECT_EQ(expand("{1,3::name}", 5), "grab");
    EXPECT_EQ(expand("{1::name}", 5), "");

    // This number is larger than 64 bits can hold, so it has to come through as digits.
    state.layer_at(0).names.edit()[0] = "x.20240131123456789012.png";
    EXPECT_EQ(expand("{1:fnframe}"), "20240131123456789012");
}

TEST_F(TextVariables, WhatIsNoneStaysAsItIsWritten)
{
    // A layer that isn't there expands to nothing, as {5:name} does above; an unknown name, a
    // malformed number or part 0 leaves the braces standing.
    for (const char* text :
         {"{2:fps}", "{nonsense:name}", "{name}", "Title {frame", "{timeline:timecode/0}",
          "{timeline:timecode/}", "{timeline:frame+99999999999}", "{timeline:frame,}", "{clock:%Q}",
          "{clock:100%}", "{1:path[0]}", "{composition:path}", "{1:frames}", "{}", "{:}"})
        EXPECT_EQ(expand(text), text);
}

TEST_F(TextVariables, ClockFormatsMayComeFromWindows)
{
    const auto now = [](const char* format) {
        char text[200];
        const std::time_t time = std::time(nullptr);
        return std::string(text, std::strftime(text, sizeof text, format, std::localtime(&time)));
    };
    // The flag # of Windows has to act like the - that strftime takes here, dropping leading
    // zeros.
    const std::pair<const char*, const char*> cases[] = {
        {"{clock:date}", "%x"},
        {"{clock:%Y-%m-%d}", "%Y-%m-%d"},
        {"{clock:%#d.%#m.%#Y %#A}", "%-d.%-m.%-Y %A"},
        {"{clock:longdate}", "%A, %-d %B %Y"},
    };
    for (const auto& [text, format] : cases) {
        const std::string before = now(format); // midnight may pass
        const std::string expanded = expand(text);
        EXPECT_TRUE(expanded == before || expanded == now(format)) << text << ": " << expanded;
    }
}

TEST_F(TextVariables, AreWhatTextLayersAskFor)
{
    // Nothing here sets the hook, so it must already be set when the tests run.
    EXPECT_EQ(expand_text_variables_hook, expand_text_variables);
}

} // namespace
