/*
 * Fills message texts and compares the whole result with the expected one. The first group looks
 * at how a placeholder finds its argument, the second at how the part after the colon shapes it,
 * the last at UTF-16 texts. The first two groups walk through tables, so a new case is one more
 * row.
 */
#include "player/base/format_message.h"

#include <gtest/gtest.h>

#include <tuple>

namespace {

TEST(FormatMessage, FindsTheArgumentsOfPlaceholders)
{
    // Each row gets the arguments 3 and 7. What can't be filled leaves its neighbours alone: in
    // the row with "{{1}" that part stays as it is, and the "{2}" behind it still becomes 7.
    const std::pair<const char*, const char*> cases[] = {
        {"{1} of {2}", "3 of 7"},
        {"{2} {1}{1}", "7 33"},
        {"{01}", "3"},
        {"{0}", "[error: argument '0' missing]"},
        {"{3}", "[error: argument '3' missing]"},
        {"{}", "[error: argument '' missing]"},
        {"{ 1}{1a:5}", "[error: argument ' 1' missing][error: argument '1a' missing]"},
        {"{99999999999999999999}", "[error: argument '99999999999999999999' missing]"},
        {"a{{1}b}{2}", "a{{1}b}7"},
        {"x {1", "x [error: parse error at '{1']"},
        {"{", "[error: parse error at '{']"},
    };
    for (const auto& [text, expected] : cases) {
        EXPECT_EQ(format_message_narrow(text, 3, 7), expected);
    }
}

TEST(FormatMessage, FollowsTheFormatOfAPlaceholder)
{
    using argument = lib::message_argument<char>;
    // Zeros are put in front of the sign, so -5 in four places is "00-5", and an unknown letter
    // such as q is ignored.
    const std::tuple<const char*, argument, const char*> cases[] = {
        {"{1:5}", 42, "   42"},
        {"{1:-5}|", 42, "42   |"},
        {"{1:05d}", 42, "00042"},
        {"{1:04}", -5, "00-5"},
        {"{1:+d}", 42, "+42"},
        {"{1:+-5d}", 42, "+42"},
        {"{1:q}", 42, "42"},
        {"{1:#x}", 255, "0xff"},
        {"{1:X}", 255, "FF"},
        {"{1:o}", 8, "10"},
        {"{1:#o}", 8, "010"},
        {"{1}", 4000000000u, "4000000000"},
        {"{1}", 3.14159, "3.14159"},
        {"{1:.2f}", 3.14159, "3.14"},
        {"{1:.3}", 3.14159, "3.14"},
        {"{1:.f}", 3.14159, "3.141590"},
        {"{1:e}", 3.14159, "3.141590e+00"},
        {"{1:E}", 3.14159, "3.141590E+00"},
        {"{1:8.2f}", -2.5, "   -2.50"},
        {"{1:5}", std::string_view("ab"), "   ab"},
    };
    for (const auto& [text, value, expected] : cases) {
        EXPECT_EQ(lib::fill_placeholders<char>(text, {value}), expected) << text;
    }
    // Width and precision ask for almost a billion characters each, and both have to be cut down.
    EXPECT_LT(format_message_narrow("{1:999999999}{1:.999999999f}", 1.0).size(), 10000u);
}

TEST(FormatMessage, FillsWideTexts)
{
    const std::u16string name = u"Größe";
    // It is promoted to int, so it comes out as 65 and not as a letter.
    const unsigned char letter = 65;
    EXPECT_EQ(format_message(u"{1:7}: {2} × {3:.1f}", name, letter, 0.5), u"  Größe: 65 × 0.5");
}

} // namespace
