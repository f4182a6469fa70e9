/*
 * Tests the string handle, the growing array and the functions that split, edit, parse and write
 * texts. Most tests run through a table of inputs and expected results. Targets often start with
 * an old value or are used again for the next row, which shows whether a call overwrites, clears
 * or leaves them. Null and empty texts are told apart throughout, as the functions give them
 * different meanings.
 */
#include "utility/edit_text.h"

#include "utility/integer_text.h"
#include "utility/split_text.h"

#include <gmock/gmock.h>

namespace TUtils {
namespace {

using testing::ElementsAre;

// Null handles read as "(null)".
std::vector<std::string> texts(const CharStringArray& array)
{
    std::vector<std::string> all;
    for (const CharString& text : array)
        all.emplace_back(text.isNull() ? "(null)" : text.view());
    return all;
}

TEST(CharString, ChangesOneHandleAlone)
{
    CharString text = "abcdef";
    CharString other = text;
    // Reserving exactly 3 cuts the text to "abc", while the other handle keeps all six characters.
    text.reserve(3, true);
    EXPECT_EQ(text.view(), "abc");
    // The first piece lies in the very text that grows, and the second ends at its NUL, so "bc"
    // and "x" are added.
    text.append(text.c_str() + 1).append(std::string_view("x\0y", 3));
    EXPECT_EQ(text.view(), "abcbcx");
    EXPECT_EQ(other.view(), "abcdef");
    text = other;
    // Both handles hold the same text here, and the source must not become null.
    text.moveAssign(other);
    EXPECT_FALSE(other.isNull());
    EXPECT_EQ(other.append("  ").edit(trim), 2);
    EXPECT_EQ(other.length(), 6);

    EXPECT_EQ(CharString(nullptr).c_str(), nullptr);
    EXPECT_STREQ(CharString("").c_str(), "");
    EXPECT_STREQ(CharString().append("a").c_str(), "a");
    EXPECT_EQ(CharString("a").assignBytes("bcd", 2).view(), "bc");
    // No bytes give a null handle, not an empty text.
    EXPECT_TRUE(CharString("a").assignBytes("bcd", 0).isNull());
}

TEST(GrowArray, GrowsAsItsGranuleSays)
{
    // With a granule of 100, one element gives room for 100 but 100 elements give 200, a full
    // granule more. An exact resize ignores the granule.
    const struct {
        int granule, first, then, capacity;
        bool exact;
    } cases[] = {{100, 0, 1, 100, false}, {100, 0, 100, 200, false}, {100, 0, 7, 7, true},
                 {0, 3, 20, 24, false},   {0, 0, 5, 5, false},       {100, 150, 180, 200, false}};
    for (const auto& row : cases) {
        GrowArray<int> array(row.granule);
        array.resize(row.first);
        array.resize(row.then, row.exact);
        EXPECT_EQ(array.capacity(), row.capacity) << row.granule << " " << row.then;
    }
}

TEST(GrowArray, KeepsWhatItIsShortenedBy)
{
    CharStringArray array;
    splitString("a,b,c,d", ',', array);
    array.resize(1);
    // Growing again brings back "b" and "c", since shortening to 1 left them in place.
    array.resize(3);
    EXPECT_THAT(texts(array), ElementsAre("a", "b", "c"));
    array.removeAt(0);
    // An index outside of the array is ignored.
    array.removeAt(7);
    EXPECT_EQ(array.indexOf("c"), 1);
    EXPECT_EQ(array.indexOf(nullptr), -1);
    CharStringArray moved = std::move(array);
    EXPECT_EQ(array.length(), 0);
    EXPECT_THAT(texts(moved), ElementsAre("b", "c"));
}

TEST(SplitText, DropsOrKeepsEmptyItems)
{
    // A kept empty item is null unless splitNoNulls asks for an empty text. An empty input has no
    // items at all, even with splitKeepEmpty.
    const struct {
        const char* text;
        int flags;
        std::vector<std::string> items;
    } cases[] = {
        {"a,,b", 0, {"a", "b"}},
        {"a,,b", splitKeepEmpty, {"a", "(null)", "b"}},
        {"a,,b", splitKeepEmpty | splitNoNulls, {"a", "", "b"}},
        {",a,", splitKeepEmpty, {"(null)", "a", "(null)"}},
        {"a", 0, {"a"}},
        {"", splitKeepEmpty, {}},
        {nullptr, 0, {}},
    };
    // Shared by all rows: without splitAppend each call has to clear what the last one left.
    CharStringArray items;
    for (const auto& row : cases) {
        EXPECT_EQ(splitString(row.text, ',', items, row.flags), static_cast<int>(row.items.size()));
        EXPECT_EQ(texts(items), row.items);
    }
    // With a NUL as separator the list ends at two in a row, the second being the literal's own.
    EXPECT_EQ(splitString("a\0b\0", '\0', items), 2);
    // Returns the number of new items, 3, not the 5 that the array then holds.
    EXPECT_EQ(splitAtChars("c;d,e", ",;", items, splitAppend), 3);
    EXPECT_THAT(texts(items), ElementsAre("a", "b", "c", "d", "e"));
}

TEST(SplitText, CutsNamesFromValues)
{
    // "x=" has an empty value and "x" has none, so the second half is empty or null. Only the
    // first separator cuts: "a=b=c" keeps "b=c" whole.
    const struct {
        const char* text;
        const char* first;
        const char* second;
    } cases[] = {{"=x", nullptr, "x"},
                 {"x=", "x", ""},
                 {"x", "x", nullptr},
                 {"a=b=c", "a", "b=c"},
                 {"", nullptr, nullptr}};
    for (const auto& row : cases) {
        // Old values in both halves show that a missing half is set to null and not left alone.
        StringPair pair = {"old", "old"};
        splitAtSeparator(pair, row.text, '=');
        EXPECT_STREQ(pair.first.c_str(), row.first);
        EXPECT_STREQ(pair.second.c_str(), row.second);
    }
}

TEST(SplitText, MatchesNamesWithoutCase)
{
    // The bits count the names of the second text: bar is 1, baz 2 and foo 4, as the empty name
    // takes none. Foo and BAR give 4 + 1.
    EXPECT_EQ(matchFlags("Foo|BAR", "bar|baz||foo", '|'), 5U);
    EXPECT_EQ(matchFlags("Foo", nullptr, '|'), 0U);
}

TEST(EditText, ChangesTextsInPlace)
{
    // Puts the edited text and the returned count into one string, so that one comparison checks
    // both.
    const auto edited = [](std::string text, auto operation) {
        const int result = editText(text, operation);
        return text + " " + std::to_string(result);
    };
    EXPECT_EQ(edited("  ab c \t", trim), "ab c 4");
    EXPECT_EQ(edited("a\\\\\\b", [](char* t) { return squeezeChars(t, '\\'); }), "a\\b 2");
    EXPECT_EQ(edited("aabbc  d", [](char* t) { return squeezeChars(t, '\0'); }), "abc d 3");
    const auto before_slash = [](char* t) { return squeezeChars(t, '/', &whitespaceCharset(), true); };
    // Only the two spaces before the slash go; the one behind it stays.
    EXPECT_EQ(edited("a b  / c", before_slash), "a b/ c 2");
    // The first backslash escapes the second, so the n behind them stays a plain letter, and the
    // one before x stays because x isn't escapable.
    EXPECT_EQ(edited("\\\\n\\\"\\x", [](char* t) { return unescape(t, '\\', "\\\""); }), "\\n\"\\x 2");
    EXPECT_EQ(edited("\\\\n", [](char* t) { return unescape(t, '\\', "n"); }), "\\n 1");
}

TEST(EditText, ReplacesInOnePass)
{
    StringPairArray pairs;
    pairs.append({"X", "--"});
    pairs.append({"-", "X"});
    pairs.append({"", "never"});
    // The dashes that replace X aren't turned into X again, and the pair with the empty text is
    // passed over.
    EXPECT_EQ(replaceAll("aXb-c", pairs).view(), "a--bXc");
    EXPECT_TRUE(replaceAll(nullptr, pairs).isNull());
    char buffer[8] = "old";
    EXPECT_TRUE(substringBetweenToBuffer("plain", '[', ']', buffer, 8));
    EXPECT_STREQ(buffer, "plain");
    EXPECT_TRUE(substringBetweenToBuffer("name[value]", '[', ']', buffer, 4));
    EXPECT_STREQ(buffer, "val");
    EXPECT_FALSE(substringBetweenToBuffer("]a[", '[', ']', buffer, 4));
}

TEST(IntegerText, WritesAndReads)
{
    // Only base 10 writes a sign. A short buffer keeps the last digits: 123456 in 4 bytes gives
    // "456", and -12 in 3 bytes loses its sign. Base 17 or a single byte gives an empty text.
    const struct {
        int value, radix, size;
        const char* text;
    } written[] = {{-255, 16, 34, "FF"},   {-255, 10, 34, "-255"},
                   {123456, 10, 4, "456"}, {-12, 10, 3, "12"},
                   {9, 17, 34, ""},        {0, 10, 1, ""},
                   {0, 2, 9, "0"},         {-2147483647 - 1, 10, 34, "-2147483648"}};
    for (const auto& row : written) {
        char buffer[34] = "old";
        int64ToString(row.value, buffer, row.radix, row.size);
        EXPECT_STREQ(buffer, row.text);
    }
    // The loose reading skips leading blanks and wraps on overflow, but a trailing blank makes it
    // 0. The strict one refuses all three and leaves the value at 5.
    const struct {
        const char* text;
        int loose;
        std::optional<int> strict;
    } read[] = {{"  -42", -42, {}},
                {"42 ", 0, {}},
                {"+7", 7, 7},
                {"-", 0, {}},
                {"2147483648", -2147483647 - 1, {}},
                {"-2147483648", -2147483647 - 1, -2147483647 - 1},
                {"", 0, {}},
                {nullptr, 0, {}}};
    for (const auto& row : read) {
        std::int32_t value = 5;
        EXPECT_EQ(parseInt(row.text), row.loose);
        EXPECT_EQ(parseInt32Strict(&value, row.text), row.strict.has_value());
        EXPECT_EQ(value, row.strict.value_or(5));
    }
    std::uint32_t number = 5;
    // The second would wrap around to 1 in 64 bits, and the fourth is one more than 32 bits hold.
    for (const char* bad : {"-1", "-ffffffffffffffff", " 1", "100000000", "fg", ""})
        EXPECT_FALSE(parseUInt32Strict(&number, bad, 16)) << bad;
    EXPECT_TRUE(parseUInt32Strict(&number, "0xFFffFFff", 16));
    EXPECT_EQ(number, 0xFFFFFFFF);
}

} // namespace
} // namespace TUtils
