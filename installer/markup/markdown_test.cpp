#include "installer/markup/html_translator.h"
#include "installer/markup/markdown_parser.h"
#include "installer/markup/plain_text_translator.h"

#include <gtest/gtest.h>

namespace {

std::string html(const char* markdown, HtmlTranslatorOptions options = {.flags = 0})
{
    InstallerHTMLTranslator translator(options);
    translateMarkdown(markdown, translator);
    return translator.text();
}

std::string plain(const char* markdown, int lineWidth = 0)
{
    InstallerPlainTextTranslator translator({.lineWidth = lineWidth});
    translateMarkdown(markdown, translator);
    return translator.text();
}

struct Case {
    const char* markdown;
    const char* result;
};

TEST(Markdown, blocks)
{
    const Case cases[] = {
        {"Hello world", "Hello world"},
        {"Hello\n\n", "<p>Hello</p>"},
        {"A\r\nB\r\n\r\nC", "<p>A B</p><p>C</p>"},
        {"#Title\n####### x", "<h1>Title</h1><h6># x</h6>"},
        {"- a\n- b", "<ul><li>a</li><li>b</li></ul>"},
        {"- a\n\n- b", "<ul><li><p>a</p></li><li><p>b</p></li></ul>"},
        {"- a\n- b\n\nend", "<ul><li>a</li><li>b</li></ul><p>end</p>"},
        {"1. one\n   more\n2. two\n\n1.one", "<ol><li>one more</li><li>two</li></ol><p>1.one</p>"},
        {"- a\n  - b\n- c", "<ul><li>a<ul><li>b</li></ul></li><li>c</li></ul>"},
        {"- a\n\n    - b\n1. c\n- d",
         "<ul><li><p>a</p><ul><li>b</li></ul><ol><li>c</li></ol></li><li><p>d</p></li></ul>"},
        {"2. a\n\n   b\n\nc", "<ol start=\"2\"><li><p>a</p><p>b</p></li></ol><p>c</p>"},
        {"text\n- item", "text - item"},
        {"text:\n\n  - item\n\n  more", "<p>text:</p><ul><li>item</li></ul><p>more</p>"},
        {"> q1\n> q2", "<blockquote>q1 q2</blockquote>"},
        {">q\n1. b\n\nend", "<blockquote><p>q</p><ol><li>b</li></ol></blockquote><p>end</p>"},
        {" \n\t\n", ""},
    };
    for (const Case& c : cases)
        EXPECT_EQ(html(c.markdown), c.result) << c.markdown;
    EXPECT_NE(html((std::string(100'000, '>') + "deep").c_str()).find("deep"), std::string::npos);
}

TEST(Markdown, spans)
{
    const Case cases[] = {
        {"*a*", "<em>a</em>"},
        {"x __a__ y", "x <strong>a</strong> y"},
        {"**a *b* c**", "<strong>a <em>b</em> c</strong>"},
        {"*a **b** c* ***d***", "<em>a <strong>b</strong> c</em> <em><strong>d</strong></em>"},
        {"\\*not\\* italic, \\_*a\\_b*", "*not* italic, _<em>a_b</em>"},
        {R"(\"Don\'t\" C:\\x\\y\)"
         "\nend",
         "&quot;Don't&quot; C:\\x\\y end"},
        {"# 1. *Terms*", "<h1>1. <em>Terms</em></h1>"},
        // Marks that mark nothing stay, and so does the text around them.
        {"a__b\\_c", "a__b_c"},
        {"SET_MY_SERVER and my_node_v2.conf, größe_ä_b, 7_8_9",
         "SET_MY_SERVER and my_node_v2.conf, größe_ä_b, 7_8_9"},
        {"2 * 3 * 4, ** no ** and *.exr or *.png", "2 * 3 * 4, ** no ** and *.exr or *.png"},
        {"_my_node_, *a * b*", "<em>my_node</em>, <em>a * b</em>"},
        {"**b*c", "**b*c"},
        {"Name: ______ Date: ______", "Name: ______ Date: ______"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(html(c.markdown), c.result) << c.markdown;
}

TEST(Markdown, tellsOfProblems)
{
    MarkdownParser parser({.flags = MarkdownParseSettings::checkUtf8});
    const auto places = [&](const char* text) {
        const MarkdownParseResult result = parser.parse(text);
        return std::vector{result.flags, result.line, result.column};
    };
    EXPECT_EQ(places(nullptr), (std::vector<int>{MarkdownParseResult::noText, -1, -1}));
    EXPECT_EQ(places(""), (std::vector<int>{MarkdownParseResult::emptyText, -1, -1}));
    EXPECT_EQ(places("fine"), (std::vector{0, -1, -1}));
    EXPECT_EQ(places("a\n\nb__c\n\n**"), (std::vector<int>{MarkdownParseResult::unresolvedMarkup, 3, 0}));
    EXPECT_EQ(places("a\n\xC3\xA9\xFFz"), (std::vector<int>{MarkdownParseResult::badUtf8, 1, 1}));
}

TEST(Markdown, htmlPage)
{
    constexpr const char* text = "a < b & \"c\"\n\n- d\n";
    EXPECT_EQ(
        html(text, {.paragraphAlign = TextAlignment::justify,
                    .title = "R&D",
                    .useColour = true,
                    .colour = 0x336699}),
        "<!DOCTYPE html><html><head><title>R&D</title><meta http-equiv=\"content-type\" content=\"text/html; "
        "charset=UTF-8\"></head><body><font color=\"#996633\"><p align=\"justify\">a &lt; b &amp; "
        "&quot;c&quot;"
        "</p><ul><li>d</li></ul></font></body></html>");
    EXPECT_EQ(
        html("- d\n\n      # e", {.flags = 15, .customHeader = "<body>", .customFooter = "</body>"}),
        "<body>\t\t<ul>\n\t\t\t<li>\n\t\t\t\t<p>d</p>\n\t\t\t\t<h1>e</h1>\n\t\t\t</li>\n\t\t</ul>\n</body>");
}

TEST(Markdown, plainText)
{
    const Case cases[] = {
        {"- a\n- b", "- a\n- b\n"},
        {"- a\n  - b", "- a\n  - b\n"},
        {"a\n\n- b\n- c\n\n# d\ne", "a\n\n- b\n- c\n\nd\n\ne\n"},
        {"# A **b**\nx *y*\n> z", "A b\n\nx y\n\nz"},
        {"b. x\n\ny\n\n3. z\n4. z", "b. x\n\ny\n\n3. z\n4. z\n"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(plain(c.markdown), c.result) << c.markdown;
}

TEST(Markdown, plainTextInLines)
{
    const Case cases[] = {
        {"1. first", "1. first\n\n"},
        {"aaaa bbbb cccc dddd eeee", "aaaa  bbbb  cccc\ndddd eeee\n"},
        {"äääää **bbb** ccc\n\n", "äääää bbb ccc\n\n"},
        {"2 * 3 * 4 abcdefghijklmnopqr", "2 * 3 * 4\nabcdefghijklmnopqr\n"},
        {"abcdefghijklmnopqrstuvwxyz", "abcdefghijklmnopqr\nstuvwxyz\n"},
        {"9. one two three four\n\n    five", "9. one  two three\n   four\n\n   five\n\n\n"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(plain(c.markdown, 18), c.result) << c.markdown;
}

} // namespace
