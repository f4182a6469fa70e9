/*
 * Checks the PXML tree from reading to writing. Text goes in through a memory stream or a scratch
 * file. What comes out is mostly compared as strings: outline flattens a whole tree into one, and
 * errors are matched by their full message. Elements are addressed by index, counted from 0 in the
 * order their opening tags are read, and -1 stands for the level above the roots. Each test builds
 * its own trees, so their order doesn't matter.
 */
#include "utility/xml.h"

#include "tests/scratch_folder.h"
#include "utility/buffer_stream.h"

#include <gtest/gtest.h>

#include <climits>

namespace {

// The seven lowest bits, 1 to 64. PXML::allClosingNames lies outside them: a test that wants it
// must add it, and <a><b>x</b></zz> passes without it.
constexpr int everything = 127;

TUtils::ErrorCode parse(PXML& tree, std::string text, int flags = everything)
{
    PBufStream stream(text.data(), static_cast<std::int64_t>(text.size()));
    return tree.ParseStreamStrict(stream, flags);
}

// "a x=1 [b "text"]" for <a x="1"><b>text</b></a>.
std::string outline(const PXML& tree, int parent = -1)
{
    // Siblings are joined by a space and each element's children follow in brackets, by calling
    // itself with the element as parent. An empty result means no children, so leaves get no
    // brackets.
    std::string result;
    TUtils::GrowArray<int> children;
    tree.getChildren(parent, children);
    for (const int i : children) {
        if (!result.empty()) result += ' ';
        result += tree.name(i);
        for (const auto& [name, value] : tree.attributes(i))
            result += ' ' + name + '=' + value.value_or("null");
        // A null text and an empty one look the same here, unlike attributes, where a null value
        // shows as "null".
        if (const char* text = tree.text(i); text && *text) result += std::string(" '") + text + '\'';
        const std::string below = outline(tree, i);
        if (!below.empty()) result += " [" + below + ']';
    }
    return result;
}

} // namespace

TEST(Xml, ReadsElementsAttributesAndTexts)
{
    // An element ends up with one text: of the pieces in the third row just the last, "?>",
    // remains, and "lost" behind the children of r is dropped.
    const struct {
        const char* text;
        int flags;
        const char* tree;
    } cases[] = {
        {"<?xml version=\"1.0\"?>\n<!-- a --><r a=\"1\" b = '&lt;'>\n <c> two words </c><d/> lost</r><!-- "
         "<b> -->",
         everything, "r a=1 b=< [c 'two words' d]"},
        {"<a>&lt;b&gt; &amp;&#65;</a>", everything, "a '<b> &&#65;'"},
        {"<a>x<!-- --> y<?z?></a>", everything, "a '?>'"},
        {"<a><b>x</b></zz>", everything, "a [b 'x']"},
        {"<a><b></a>", 1, "a [b]"},
        {"<a></a><b></b>", everything & ~PXML::oneRoot, "a b"},
        {"<a", 0, "a"},
        {"", everything, ""},
        {"no tag", everything, ""},
    };
    for (const auto& [text, flags, expected] : cases) {
        PXML tree;
        EXPECT_EQ(parse(tree, text, flags).toString().view(), "No error") << text;
        EXPECT_EQ(outline(tree), expected) << text;
    }
}

TEST(Xml, NamesTheFaultAndItsPlace)
{
    // Rows with a single flag show which check reports the fault; rows with 0 fail whatever the
    // flags. Bytes count from 0, and the place depends on the fault: </zz> in <a>x</zz> is placed
    // at its '>', byte 8, <b> in <a<b> at its '<', byte 2, and a second root at its name.
    const struct {
        const char* text;
        int flags;
        const char* error;
    } cases[] = {
        {"<a>x</zz>", 2, "1: Closing tag (</zz>) at byte 8 doesn't match last opening tag (<a>)"},
        {"<ab>x</a>", 2, "1: Closing tag (</a>) at byte 8 doesn't match last opening tag (<ab>)"},
        {"<a x>", 0, "-1: Invalid attrib name - length overrun (not possible?)"},
        {"<a x=1>", 0, "-2: Missing opening quotation for attribute: x"},
        {"<a x='>'>", 0, "-3: Missing closing quotation for attribute: x"},
        {"<a x%='1'>", 64, "-1: Invalid attrib name - invalid characters: x%"},
        {"<a<b>", 1, "1: Opening tag at byte 2 before root tag is closed"},
        {"<a><b<c>", 1, "1: Opening tag at byte 5 before previous tag (<a>) is closed"},
        {"<a></a><b></b>", 8, "-1: Multiple root tags: <a> and then <b> at byte 8"},
        {"<a><b>", 16, "1: Root tag (<a>) never closed"},
        {"<a><b", 4, "1: Reached EOF before closing tag <a>"},
        {"<a", 4, "1: Reached EOF before closing root tag"},
        {"<!DOCTYPE a>", 32, "-1: Invalid characters in tagname: !DOCTYPE"},
        {"<a>< ></a>", 0, "-1: Tag parent: a (0) | -1: Invalid tag name - no name or leading whitespace"},
        {"</a>", 0, "1: Closing tag (</a>) at byte 3 doesn't belong to an opening tag"},
        {"<a></a></b>", 0, "1: Closing tag (</b>) at byte 10 doesn't belong to an opening tag"},
    };
    for (const auto& [text, flags, error] : cases) {
        PXML tree;
        EXPECT_EQ(parse(tree, text, flags).toString().view(), error) << text;
    }
}

TEST(Xml, KnowsLines)
{
    PXML tree;
    EXPECT_FALSE(parse(tree, "<a>\n<!-- \n --><b\n/><c>1</c>\n</a>"));
    // Lines count from 1, and line breaks inside comments and tags count too. An element has the
    // line its tag opens on: b is on 3 although its tag ends on 4.
    EXPECT_EQ(tree.line(0), 1);
    EXPECT_EQ(tree.line(1), 3);
    EXPECT_EQ(tree.line(2), 4);

    PXML other;
    EXPECT_EQ(parse(other, "<a>\n<b>x</b>\n</zz>\n\n", everything | PXML::allClosingNames).toString().view(),
              "1: Closing tag (</zz>) at byte 17 doesn't match its opening tag (<a>)");
    // Counting stops at the fault, so the two line breaks after </zz> don't add to it.
    EXPECT_EQ(other.lastLine(), 3);
}

TEST(Xml, ReadsFilesAndBelowAnElement)
{
    scratch_folder scratch;
    PXML tree;
    EXPECT_FALSE(tree.ParseFileStrict(scratch.write("a.xml", "<a></a>").c_str(), everything));
    std::string more = "<b>1</b><c/>";
    PBufStream stream(more.data(), static_cast<std::int64_t>(more.size()));
    // Two elements at the top of the stream pass in spite of oneRoot, as they become children of
    // element 0.
    EXPECT_FALSE(tree.ParseAndInsertStreamStrict(stream, 0, everything));
    EXPECT_EQ(outline(tree), "a [b '1' c]");
    // The tree holds elements 0 to 2, so 3 is the first index that can't be a parent.
    EXPECT_EQ(tree.ParseAndInsertStreamStrict(stream, 3, everything).getCode(), 4);

    EXPECT_EQ(tree.ParseFileStrict("", 0).toString().view(), "[PXML::ParseFileStrict] -1: Empty file name");
    const std::string missing = scratch / "b.xml";
    EXPECT_EQ(tree.ParseFileStrict(missing.c_str(), 0).toString().view(),
              "[PXML::ParseFileStrict] -1: Could not open file " + missing +
                  " for parsing. | [PFileStream::Open] 2: (2) The system cannot find the file specified.");
    const std::string broken = scratch.write("c.xml", "<a>");
    EXPECT_EQ(tree.ParseFileStrict(broken.c_str(), everything).toString().view(),
              "[PXML::ParseFileStrict] 1: Failed parsing XML file: " + broken +
                  " | 1: Root tag (<a>) never closed");
}

// Neither size may decide how much memory we take.
TEST(Xml, RefusesStreamsOfImpossibleSize)
{
    // Cut to 32 bits, the second size would look like a harmless 10. The third fits an int but
    // leaves no room to add more than 1. One byte backs the stream, so the refusal must come
    // before any read.
    for (const std::int64_t size :
         {std::int64_t{-1}, (std::int64_t{1} << 32) + 10, std::int64_t{INT_MAX} - 1}) {
        char byte;
        PBufStream stream(&byte, size);
        PXML tree;
        EXPECT_EQ(tree.ParseStreamStrict(stream, 0).getCode(), 3) << size;
        EXPECT_EQ(stream.GetOpenCount(), 0);
    }
}

TEST(Xml, FindsElementsByPath)
{
    PXML tree;
    // Indices: R 0, first A 1, its C 2, B 3, second A 4, its C 5.
    ASSERT_FALSE(parse(tree, "<R><A><C/></A><B/><A><C id='1' ID='2'/></A></R>"));
    const struct {
        const char* path;
        int start;
        int found;
    } cases[] = {
        {"R/A/C", -1, 2}, {"R/A/C", 2, 5}, {"/R/A/C", 5, -1}, {"R/X/A", -1, 1}, {"R/A", -1, 1},
        {"R/A", 1, 4},    {"R/A", 4, -1},  {"R", 0, -1},      {"r", -1, -1},    {"", -1, -1},
    };
    // The search begins behind start, so passing the last hit back finds the next one: R/A gives
    // 1, then 4, then -1. Element names are case-sensitive.
    for (const auto& [path, start, found] : cases)
        EXPECT_EQ(tree.findPath(path, start), found) << path << ' ' << start;
    EXPECT_EQ(tree.findPathBelow(-1, "/R/A/C"), 2);
    // Here every step must match, whereas findPath gives 1 for the same path.
    EXPECT_EQ(tree.findPathBelow(-1, "R/X/A"), -1);
    EXPECT_EQ(tree.findPathBelow(4, "C"), 5);
    EXPECT_EQ(tree.findNext("C", 2), 5);
    // The start needn't be a child of the parent: 2 is a grandchild of R, and the next A behind it
    // is 4.
    EXPECT_EQ(tree.findChild(0, "A", 2), 4);
    EXPECT_EQ(tree.findChild(0, "A", 4), -1);
    // Attribute names ignore case, so id and ID are the same attribute and the later value counts.
    EXPECT_STREQ(tree.getAttribute(5, "Id"), "2");
    EXPECT_EQ(tree.getAttribute(6, "id"), nullptr);
    EXPECT_EQ(tree.getAttribute(-1, "id"), nullptr);
}

TEST(Xml, WritesWhatItReads)
{
    scratch_folder scratch;
    const std::string path = scratch / "answers.xml";
    PXML tree;
    const char* special = "a & b < c > \"d\" 'e'\nf";
    EXPECT_EQ(tree.insertPath(-1, "R/V", "old", false), 1);
    // With false as last argument an existing element is reused and its text replaced; with true a
    // new last element is added, here V with index 2. Missing steps are created on the way, so W/X
    // takes 3 and 4.
    EXPECT_EQ(tree.insertPath(-1, "/R/V", special, false), 1);
    EXPECT_EQ(tree.insertPath(-1, "R/V", nullptr, true), 2);
    EXPECT_EQ(tree.insertPath(2, "W/X", "deep", true), 4);
    EXPECT_EQ(tree.insertPath(-1, "R2", "", true), 5);
    EXPECT_EQ(tree.setAttribute(1, "Name", "1"), 0);
    EXPECT_EQ(tree.setAttribute(1, "Type", nullptr), 0);
    // Overwrites the value set as Name; the first spelling and position stay, as the written text
    // shows.
    EXPECT_EQ(tree.setAttribute(1, "NAME", special), 0);
    EXPECT_EQ(tree.setAttribute(6, "Name", ""), -1);

    const std::string escaped = "a &amp; b &lt; c &gt; &quot;d&quot; &apos;e&apos;\nf";
    EXPECT_EQ(tree.written(), "<R>\r\n <V Name=\"" + escaped + "\" Type=\"\">" + escaped +
                                  "</V>\r\n <V>\r\n  <W>\r\n   <X>deep</X>\r\n  </W>\r\n </V>\r\n"
                                  "</R>\r\n<R2></R2>\r\n");
    PXML copy;
    scratch.write("answers.xml", tree.written());
    // The tree has two roots, R and R2, which oneRoot would reject.
    EXPECT_FALSE(copy.ParseFileStrict(path.c_str(), everything & ~PXML::oneRoot));
    // Index 1 means the same V in both trees because the elements were inserted in the order they
    // are written.
    EXPECT_STREQ(copy.text(1), special);
    EXPECT_STREQ(copy.getAttribute(1, "Name"), special);
    EXPECT_EQ(copy.count(), tree.count());
}
