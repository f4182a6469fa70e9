/*
 * Tests the composition's fields through their text interface: a value is set by name and read
 * back the same way, which also shows where a value is limited or replaced. Each test has its own
 * state, without layers unless it adds some. The message hook and the shell are global, so the
 * fixture restores both. Refused values, which give false, are tested apart from texts that aren't
 * values, which give true and a message.
 */
#include "player/fields/state_fields.h"

#include "player/base/command_messages.h"
#include "player/document/shell_services.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// Outside the fixture, since the hook's lambda captures nothing. The constructor empties it for
// each test.
std::string heard;

class StateFields : public testing::Test
{
  protected:
    StateFields()
    {
        heard.clear();
        command_message_hook = [](const std::string& line) { heard += line; };
    }
    ~StateFields() override
    {
        command_message_hook = nullptr;
        // The shell outlives the fixture. Without this, the full_screen function that one test
        // installs would still be in place for the next.
        jiv::shell = {};
    }

    // The getter leaves the text alone when it finds no field, so the default comes back for
    // unknown and write-only names.
    std::string read(const std::string& name)
    {
        std::string text = "no such field";
        get_state_field_text(state, name, text);
        return text;
    }

    jiv::state state;
};

TEST_F(StateFields, SetAndRead)
{
    state.tracks_.resize(3);
    // The cases run in order on one state, and many build on those before: custom shows the color
    // set two cases earlier, and frame 21 counts from the frame base of 1. Where text and shown
    // differ, the value was limited or ignored: a timeline of 5 becomes 10, a time of 1e300
    // becomes 100, and a mask of 8,8 leaves the old size.
    const struct {
        const char* name;
        const char* text;
        const char* shown;
    } cases[] = {
        {"zoom", "150", "150"},
        {"zoom_factor_x", "0.29", "0.29"},
        {"fps", "29.97", "29.97"},
        {"back_color", "magenta", "magenta"},
        {"back_color", "50,50,50", "dark_grey"},
        {"back_color", "1,2,3", "1,2,3"},
        {"back_color", "green", "green"},
        {"back_color", "custom", "1,2,3"},
        {"mask_size", "1920,1080", "1920,1080"},
        {"mask_size", "8,8", "1920,1080"},
        {"mask_width", "2048", "2048"},
        {"mask_size", "layer", "2048,1080"}, // none is selected
        {"safe_area", "orange", "orange"},
        {"mask_type", "crop", "crop"},
        {"safe_area", "none", "none"},
        {"mask_type", "none", "none"},
        {"timeline", "5", "10"},
        {"timeline", "100", "100"},
        {"wa_end", "50", "50"},
        {"frame_base", "1", "1"},
        {"frame", "21", "21"},
        {"time", "1e300", "100"},
        {"fps", "25", "25"},
        {"timecode", "00:00:01:10", "00:00:01:10"},
        {"frame", "-2147483647 - 1", "1"},
        {"repeat_type", "ping_pong", "ping_pong"},
        {"selection", "", ""},
        {"selection", "-1,1,9", "1,3"},
        {"selected", "2", "2"},
        {"selection", "1..2", "1,2"},
        {"selected", "0", "0"},
        {"brush_opacity", "40", "40"},
        {"brush_color", "255,0,0", "255,0,0"},
        {"aspect", "2", "2"},
        {"aspect", "1", "1"},
        {"ext_enabled", "1", "0"},
        {"ext_device", "1", "decklink"},
        {"ext_device", "bluefish", "bluefish"},
        {"pan", "-10,20", "-10,20"},
        {"memory_preset", "9", "3"},
    };
    for (const auto& [name, text, shown] : cases) {
        EXPECT_TRUE(set_state_field_text(state, name, text)) << name << '=' << text;
        EXPECT_EQ(read(name), shown) << name << '=' << text;
    }
    // The opacity was set to 40 above; setting the brush color afterwards brought it back to 100.
    EXPECT_EQ(read("brush_opacity"), "100");
    EXPECT_EQ(heard, "");
}

TEST_F(StateFields, WhatIsRefusedChangesNothing)
{
    // Layer 1 is refused because this state has no layers. "Zoom" fails because names are
    // case-sensitive, and layer_count because it can only be read.
    const std::pair<const char*, const char*> cases[] = {
        {"zoom", "0"},           {"fps", "0.004"},     {"back_color", "purple"}, {"mask_size", "0,100"},
        {"selected", "1"},       {"selection", "x"},   {"aspect", "34"},         {"volume", "101"},
        {"zoom_factor_y", "-1"}, {"http_port", "0"},   {"mask_height", "0"},     {"ext_device", "tape"},
        {"Zoom", "50"},          {"layer_count", "1"},
    };
    // The hash is taken before the whole series, so a setter that changes hashed state and then
    // refuses would be noticed.
    const std::uint64_t before = state.composition_hash();
    for (const auto& [name, text] : cases)
        EXPECT_FALSE(set_state_field_text(state, name, text)) << name << '=' << text;
    EXPECT_EQ(state.composition_hash(), before);
}

TEST_F(StateFields, TextsThatAreNoValuesAreReported)
{
    EXPECT_TRUE(set_state_field_text(state, "zoom", "abc"));
    EXPECT_TRUE(set_state_field_text(state, "repeat_type", "Loop"));
    EXPECT_TRUE(set_state_field_text(state, "time", "1/0"));
    // Numbers are read as expressions, and a word in one gets a message of its own before the
    // field's, so "abc" gives two lines. A word for repeat_type gives just one; it must also match
    // in case.
    EXPECT_EQ(heard, "'abc': identifiers not supported\n"
                     "Invalid value \"abc\" for global field \"zoom\"\n"
                     "Invalid value \"Loop\" for global field \"repeat_type\"\n"
                     "Invalid value \"1/0\" for global field \"time\"\n");
    EXPECT_EQ(read("zoom"), "100");
}

TEST_F(StateFields, PlayingHasADirection)
{
    set_state_field_text(state, "playing_backward", "1");
    // The three readings are joined into one text: 101 is playing, not forward, backward.
    EXPECT_EQ(read("playing") + read("playing_forward") + read("playing_backward"), "101");
    set_state_field_text(state, "playing_forward", "1");
    EXPECT_EQ(read("playing") + read("playing_forward") + read("playing_backward"), "110");
}

TEST_F(StateFields, TheMaskMayFollowZoomAndAspect)
{
    // Zoom 50 and aspect 2 make a horizontal factor of 1 and a vertical one of 0.5. An effective
    // height of 540 therefore needs a mask of 540 / 0.5 = 1080, while the width stays 1920.
    for (const auto& [name, text] : {std::pair{"zoom", "50"},
                                     {"aspect", "2"},
                                     {"apply_transforms_to_mask", "1"},
                                     {"effective_mask_size", "1920,540"}})
        EXPECT_TRUE(set_state_field_text(state, name, text)) << name;
    EXPECT_EQ(read("mask_size"), "1920,1080");
    // Setting one side leaves the other as it was.
    set_state_field_text(state, "effective_mask_width", "1000");
    EXPECT_EQ(read("mask_size"), "1000,1080");
    EXPECT_EQ(read("effective_mask_size"), "1000,540");
}

TEST_F(StateFields, FullScreenHidesThePanels)
{
    jiv::shell.full_screen = [] { return true; };
    // In full-screen mode the setting is accepted, yet the field goes on reading 0.
    EXPECT_TRUE(set_state_field_text(state, "pp_visible", "1"));
    EXPECT_EQ(read("pp_visible"), "0");
}

TEST_F(StateFields, TheComposition)
{
    // Without layers the extents are 320 by 240, centered on the origin.
    EXPECT_EQ(read("extents"), "-160,-120,160,120");
    EXPECT_EQ(read("comp_name"), "untitled");
    state.path_ = "/shots/a.b.zplcomp";
    EXPECT_EQ(read("comp_name"), "a.b");
    EXPECT_EQ(read("comp_path"), "/shots/a.b.zplcomp");
}

TEST_F(StateFields, ListedInOrderAndReadable)
{
    const std::vector<std::string> names = list_state_field_names();
    // Counts the readable fields only. It has to be adjusted whenever one is added to the table or
    // removed.
    EXPECT_EQ(names.size(), 62u);
    EXPECT_TRUE(std::ranges::is_sorted(names));
    EXPECT_EQ(std::ranges::count(names, "counter"), 0); // can only be set
    // Each listed name must also be found by the getter.
    for (const std::string& name : names)
        EXPECT_NE(read(name), "no such field") << name;
}

} // namespace
