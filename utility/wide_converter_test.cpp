#include "utility/wide_converter.h"

#include <gtest/gtest.h>

namespace TUtils {
namespace {

TEST(WideConverter, KeepsEveryByte)
{
    const struct {
        const char* text;
        std::u16string wide;
        int first; // length of the first sequence
    } cases[] = {
        {"a\xC3\xA9", u"a\u00E9", 1},
        {"\xF0\x9F\x98\x80", {0xD83D, 0xDE00}, 4},
        {"\xE2\x82\xAC", u"\u20AC", 3},
        {"\xE2\x82", {0xDBC0, 0xDCE2, 0xDBC0, 0xDC82}, 0},
        {"\xFFz", {0xDBC0, 0xDCFF, u'z'}, 0},
        {"\xC0\x80", {0xDBC0, 0xDCC0, 0xDBC0, 0xDC80}, 2},
        {"\xF4\x80\x80\x81", {0xDBC0, 0xDCF4, 0xDBC0, 0xDC80, 0xDBC0, 0xDC80, 0xDBC0, 0xDC81}, 4},
        {"\xF7\xBF\xBF\xBF", {0xDBC0, 0xDCF7, 0xDBC0, 0xDCBF, 0xDBC0, 0xDCBF, 0xDBC0, 0xDCBF}, 4},
        {"", u"", 0},
    };
    for (const auto& row : cases) {
        WideConverter there(row.text);
        EXPECT_EQ(there.wide(), row.wide);
        EXPECT_EQ(there.wideLength(), static_cast<int>(row.wide.size()) + 1);
        EXPECT_STREQ(WideConverter::fromWide(row.wide.c_str()).utf8(), row.text);
        EXPECT_EQ(utf8SequenceLength(row.text), row.first) << row.text;
    }
    EXPECT_EQ(WideConverter(nullptr).wide(), nullptr);
    EXPECT_TRUE(WideConverter(nullptr).toCharString().isNull());
}

TEST(WideConverter, CutsBetweenCharacters)
{
    const char16_t wide[] = {u'a', 0xD83D, 0xDE00, 0};
    char narrow[5] = "old";
    EXPECT_EQ(wideToUtf8(wide, narrow, 5), 1);
    EXPECT_STREQ(narrow, "a");
    char16_t copy[3] = u"xx";
    EXPECT_EQ(utf8ToWide("a\xF0\x9F\x98\x80", copy, 3), 1);
    EXPECT_EQ(copy, std::u16string(u"a"));
    WideConverter("abc").copyWide(copy, 3);
    EXPECT_EQ(copy, std::u16string(u"ab"));
    WideConverter::fromWide(u"abc").copyWide(copy, 2);
    EXPECT_EQ(copy, std::u16string(u"a"));
}

} // namespace
} // namespace TUtils
