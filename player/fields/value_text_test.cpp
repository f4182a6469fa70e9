/*
 * Reads texts as values, shows them again and compares, for the types of value_text and for braced
 * lists. again<Value> does the round trip and gives "-" for a refusal, which lets one table of
 * function pointers cover many types. The fixture sends command messages to the string heard, so
 * that tests can check what was reported as well as what was returned. One test repeats some of
 * this under a locale with decimal commas.
 */
#include "player/fields/value_text.h"

#include "platform/environment.h"
#include "player/base/command_messages.h"
#include "player/fields/value_list.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <clocale>
#include <cstdlib>

namespace {

// Outside the fixture, so that the hook's lambda reaches it without a capture.
std::string heard;

class ValueText : public testing::Test
{
  protected:
    ValueText()
    {
        // The string outlives each test, so what an earlier one left has to go.
        heard.clear();
        command_message_hook = [](const std::string& line) { heard += line; };
    }
    ~ValueText() override { command_message_hook = nullptr; }
};

// What a text becomes when it is read and shown again; "-" when it is no such value.
template <class Value>
std::string again(const std::string& text)
{
    Value value{};
    return parse_value(text, value) ? value_text(value) : "-";
}

TEST_F(ValueText, ReadAndShownAgain)
{
    // The instances of again share one signature whatever their Value is. Names of enums must
    // match exactly: another case, a leading space or the number is refused.
    struct {
        std::string (*again)(const std::string&);
        const char* text;
        const char* shown;
    } const cases[] = {
        {again<int>, "3*4", "12"},
        {again<int>, "12abc", "-"},
        {again<double>, "1/3", "0.3333333333"},
        {again<double>, "1.5*1e20", "1.5e+20"},
        {again<double>, "1/0", "-"},
        {again<bool>, "2-1", "1"},
        {again<bool>, "0", "0"},
        {again<bool>, "2", "-"},
        {again<bool>, "true", "-"},
        {again<std::string>, " {a} ", " {a} "},
        {again<math::point2<int>>, "2+3,-1", "5,-1"},
        {again<math::point2<int>>, "1,2,3", "-"},
        {again<math::point3<double>>, "1,.5,-2", "1,0.5,-2"},
        {again<split_cc_value>, "0.5", "0.5"},
        {again<split_cc_value>, "0.5,0.5,0.6", "0.5,0.5,0.6"},
        {again<split_cc_value>, "1,2", "-"},
        {again<lib::color>, "255,0,0", "255,0,0"},
        {again<lib::color>, "255,0", "-"},
        {again<color_key>, "none", "none"},
        {again<color_key>, "10,20,30,1.25,100", "10,20,30,1.5,100"},
        {again<color_key>, "10,20,30,21,765", "10,20,30,21,765"},
        {again<img::timecode>, "01:02:03:04", "01:02:03:04"},
        {again<img::timecode>, "01:62:03:04", "-"},
        {again<jiv::state::repeat_type>, "loop", "loop"},
        {again<jiv::state::repeat_type>, "Loop", "-"},
        {again<jiv::state::repeat_type>, " loop", "-"},
        {again<jiv::state::repeat_type>, "2", "-"},
        {again<img::transfer::color_space_type>, "sRGB", "srgb"},
        {again<img::transfer::color_space_type>, "default", "default"},
        {again<jiv::state::ext_device_type>, "decklink", "decklink"},
        {again<alpha_source_channel>, "luma", "luma"},
    };
    for (const auto& [read, text, shown] : cases)
        EXPECT_EQ(read(text), shown) << text;
    // A value without a name is shown as its number, though the enum template wouldn't read that
    // number back.
    EXPECT_EQ(value_text(alpha_source_channel(5)), "5");
    EXPECT_EQ(value_text(ti_source_type::ffmpeg), "20");
}

TEST_F(ValueText, NumbersOutOfRangeAreReported)
{
    // The whole output is compared, so a second message would fail the case: 0,x,300 must complain
    // about x and never get to 300.
    const std::pair<std::string (*)(const std::string&), std::pair<const char*, const char*>> cases[] = {
        {again<lib::color>, {"256,0,999", "256: value out of range 0-255\n"}},
        {again<lib::color>, {"0,-1,0", "-1: value out of range 0-255\n"}},
        {again<lib::color>, {"0,x,300", "'x': identifiers not supported\n"}},
        {again<color_key>, {"0,0,0,21.5,0", "21.500000: value out of range 0.000000-21.000000\n"}},
        {again<color_key>, {"0,0,0,2,766", "766: value out of range 0-765\n"}},
    };
    for (const auto& [read, texts] : cases) {
        heard.clear();
        EXPECT_EQ(read(texts.first), "-") << texts.first;
        EXPECT_EQ(heard, texts.second);
    }
}

TEST_F(ValueText, BackgroundColoursCarryTheirOpacity)
{
    lib::color color;
    // An assertion, because color holds nothing worth comparing if the text is refused.
    ASSERT_TRUE(parse_four_byte_color("128,1,2,3", color));
    EXPECT_EQ(color, (lib::color{128, 1, 2, 3}));
    EXPECT_EQ(four_byte_color_text(color), "128,1,2,3");
    EXPECT_FALSE(parse_four_byte_color("128,1,2,256", color));
}

TEST_F(ValueText, PointsStandInNumbersWhateverTheLocaleSays)
{
    const scratch_folder locales;
    // The locale is built in a scratch folder, so the test doesn't depend on the ones installed.
    // LOCPATH has to name that folder before setlocale looks for it.
    const std::string make = "localedef -i de_DE -f UTF-8 " + locales / "de_DE.UTF-8" + " 2>/dev/null";
    if (std::system(make.c_str()) != 0) GTEST_SKIP() << "no localedef";
    platform::set_environment("LOCPATH", locales.path());
    ASSERT_TRUE(std::setlocale(LC_ALL, "de_DE.UTF-8"));
    // With another decimal sign in force the checks below would pass without proving anything.
    ASSERT_EQ(std::localeconv()->decimal_point, std::string(","));
    EXPECT_EQ(again<double>("29.97"), "29.97");
    EXPECT_EQ(again<math::point3<double>>(".5,1,2.25"), "0.5,1,2.25");
    EXPECT_EQ(again<color_key>("0,0,0,21.5,0"), "-");
    // A message printed with %f would say 21,500000 here.
    EXPECT_EQ(heard, "21.500000: value out of range 0.000000-21.000000\n");
    // Locale and environment belong to the whole process, so they are set back for the tests that
    // follow.
    std::setlocale(LC_ALL, "C");
    platform::set_environment("LOCPATH", "");
}

TEST(ValueList, SplitAndJoined)
{
    using list = std::vector<std::string>;
    // A closing brace counts only before a comma, before another that closes or at the end. In
    // {a,{b},c},d the first one takes the depth from 2 to 1 and the second ends the item; in
    // {a}b,c the brace is followed by b, so the item is never closed and the text stays whole.
    const std::pair<const char*, list> cases[] = {
        {"", {}},
        {"a", {"a"}},
        {"a,", {"a", ""}},
        {",a", {"", "a"}},
        {"{}", {""}},
        {"{a,b},c", {"a,b", "c"}},
        {"{a,{b,c}}", {"a,{b,c}"}},
        {"{a,{b,{c}}},{d},", {"a,{b,{c}}", "d", ""}},
        {"{a,{b},c},d", {"a,{b},c", "d"}},
        {"{ab,c", {"{ab,c"}},
        {"{a}b,c", {"{a}b,c"}},
        {"a{b,c}", {"a{b", "c}"}},
    };
    for (const auto& [text, expected] : cases) {
        // The old item shows that the list is emptied first.
        list items{"old"};
        EXPECT_TRUE(split_braced_list(text, items));
        EXPECT_EQ(items, expected) << text;
        if (items.empty()) continue;
        list again;
        // Joining may write a text differently from the case, but splitting it must give the same
        // items: {ab,c holds a comma, is written {{ab,c} and comes back as it was.
        split_braced_list(join_value_list(items), again);
        EXPECT_EQ(again, items) << text;
    }
    EXPECT_EQ(join_value_list({"x", "", "a,b"}), "x,{},{a,b}");
    EXPECT_EQ(join_value_list({}), "");
}

} // namespace
