/*
 * Checks how capacity grows, when an attached buffer is left, and what the appends make of null,
 * NUL and their own text. The expected capacities include the terminator.
 */
#include "utility/string_builder.h"

#include <gtest/gtest.h>

namespace TUtils {
namespace {

TEST(StringBuilder, GrowsByGranuleAndFactor)
{
    StringBuilder text(10);
    EXPECT_EQ(text.getGranule(), 16);
    EXPECT_EQ(text.c_str(), nullptr);
    EXPECT_TRUE(text.toCharString().isNull());
    // 20 characters and the NUL need 21 bytes, which is two granules.
    text.appendRepeated('x', 20);
    EXPECT_EQ(text.capacity(), 32);
    text.setGrowthFactor(2);
    // 33 bytes would fit in 48, but the factor doubles 32 to 64.
    text.appendRepeated('x', 12);
    EXPECT_EQ(text.capacity(), 64);
    EXPECT_EQ(text.view(), std::string(32, 'x'));
    text.setGranule(std::int64_t{1} << 31);
    EXPECT_EQ(text.getGranule(), 1 << 30);
}

TEST(StringBuilder, LeavesTheCallersBufferWhenItIsFull)
{
    char buffer[8] = "abc";
    StringBuilder text;
    text.attach(buffer, sizeof buffer, StringBuilder::keepText);
    text.append("def");
    EXPECT_STREQ(buffer, "abcdef");
    // Only one byte is free behind the NUL, so four more characters move the text. The old buffer
    // must keep its six, in spite of the first try at printing.
    text.appendFormat("%s%d", "ghi", 7);
    EXPECT_EQ(text.view(), "abcdefghi7");
    EXPECT_STREQ(buffer, "abcdef");
}

TEST(StringBuilder, AppendsWhateverComes)
{
    StringBuilder text;
    const char* const texts[] = {"a", nullptr, "b"};
    CharSet letters = charsOf("abc");
    text.appendJoined(texts, 3, ", ").appendChar('\0').append(nullptr).appendN("xyz", 2).appendInt(-255);
    text.appendInt(-255, 16).appendUInt64(~0ULL).appendFiltered("1a2", letters, '_');
    EXPECT_EQ(text.view(), "a, , bxy-255FF18446744073709551615_a_");

    StringBuilder twice("0123456789abcdef");
    // Both appends read from the block that they replace: 16 characters become 32, then 64.
    twice.appendBuilder(twice).append(twice.c_str());
    StringBuilder copy;
    copy = twice;
    // Clearing the source shows that the copy has memory of its own.
    twice.clear();
    EXPECT_EQ(copy.view().substr(48), "0123456789abcdef");
    EXPECT_EQ(copy.length(), 64);
}

} // namespace
} // namespace TUtils
