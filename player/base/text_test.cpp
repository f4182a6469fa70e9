#include "player/base/text.h"

#include <gtest/gtest.h>

using namespace std::string_literals;

namespace {

TEST(text, utf8_to_wide)
{
    const struct {
        std::string utf8;
        std::u16string wide;
    } cases[] = {
        {"a\xC3\xA9\xE2\x82\xAC", u"a\u00e9\u20ac"},
        {"\xF0\x9F\x98\x80", u"\U0001F600"},
        {"a\xC3", u"a"}, // cut short
        {"\xF0\x9F\x98", u""},
        {"a\0b"s, u"a\0b"s},
        {"\x80\x80\x80\x80", u"\xDBC0\xDC00"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(utf8_to_wide(c.utf8), c.wide) << c.utf8;
}

TEST(text, wide_to_utf8)
{
    EXPECT_EQ(wide_to_utf8(u"a\u00e9\u20ac\U0001F600"), "a\xC3\xA9\xE2\x82\xAC\xF0\x9F\x98\x80");
    EXPECT_EQ(wide_to_utf8(std::u16string(1, 0xD800)), "\xED\xA0\x80");
    EXPECT_EQ(utf8_to_wide("\xED\xA0\x80"), std::u16string(1, 0xD800));
}

TEST(text, tells_utf8_from_old_encodings)
{
    EXPECT_TRUE(is_utf8("Stra\xC3\x9F"
                        "e.exr"));
    EXPECT_FALSE(is_utf8("Stra\xDF"
                         "e.exr"));
    EXPECT_FALSE(is_utf8("caf\xE9"));
}

TEST(text, split_at_char)
{
    using pieces = std::vector<std::string>;
    EXPECT_EQ(split_at_char("a,,b", ','), (pieces{"a", "", "b"}));
    EXPECT_EQ(split_at_char(",a,", ','), (pieces{"", "a"}));
    EXPECT_EQ(split_at_char("", ','), pieces());
}

TEST(text, xml_escapes)
{
    EXPECT_EQ(xml_escape("a<b&\"c\""), "a&lt;b&amp;&quot;c&quot;");
    EXPECT_EQ(xml_escape("\n\xE9 "), "&#10;\xE9&#32;");
    std::string all;
    for (int c = 0; c < 256; ++c)
        all += static_cast<char>(c);
    EXPECT_EQ(xml_unescape(xml_escape(all)), all);
}

TEST(text, xml_unescape_takes_what_it_does_not_know_as_it_is)
{
    const struct {
        std::string escaped, plain;
    } cases[] = {
        {"&#65;", "A"},         {"&#;", "\0"s},         {"&#321;", "\u0141"}, {"&#-191;", "A"},
        {"&foo;", "&foo;"},     {"&ampx", "&ampx"},     {"&#65", "&#65"},     {"a;&#65", "a;&#65"},
        {"&#65 and b;c", "Ac"}, {"&amp;lt;&", "&lt;&"}, {"&#xE9;", "\u00E9"}, {"&#128512;", "\U0001F600"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(xml_unescape(c.escaped), c.plain) << c.escaped;
}

TEST(text, url_encode)
{
    EXPECT_EQ(url_encode("a b/c", false, false), "a%20b/c");
    EXPECT_EQ(url_encode("a b/c", true, true), "a+b%2Fc");
    EXPECT_EQ(url_encode("\xC3\xA9~-._", false, false), "%C3%A9%7E-._");
}

TEST(text, base64_decode)
{
    EXPECT_EQ(base64_decode("aGk="), "hi");
    EXPECT_EQ(base64_decode("YW\r\nJj"), "abc");
    EXPECT_EQ(base64_decode("////"), base64_decode("----"));
    EXPECT_EQ(base64_decode("aGk=\0aGk="s), "hi");
}

} // namespace
