#include "installer/markup/html_text.h"

#include <gtest/gtest.h>

TEST(HtmlText, readsPages)
{
    struct Case {
        const char *page, *text;
    };
    const Case cases[] = {
        {"<HTML><Head><title>No</title></Head><BODY>a\n  b<br>c<p>d</p>e", "a b\nc\n\nd\n\ne"},
        {"<p title='a>b'>a<!-- <b> --></p><script>if (a<b) c</script><style>p{}</style>d", "a\n\nd"},
        {"<ul><li>a<ol type=\"a\"><li>b<li>c</ol></ul>", "- a\n  a. b\n  b. c\n\n"},
        {"<ol START='3'><li>a<li>b</ol><ol type=i><li value = 9>c<li>d</ol><ol type=I start=14><li>e</ol>",
         "3. a\n4. b\n\nix. c\nx. d\n\nXIV. e\n\n"},
        {"<ol style='list-style-type: lower-alpha'><li>a<li>b</ol>", "a. a\nb. b\n\n"},
        {"&lt;b&gt; &amp;amp; &quot;&auml;&#228;&#x20AC;&#146;&#x1F4C4;&bogus; AT&T &",
         "<b> &amp; \"ää€’📄&bogus; AT&T &"},
        {"<table><tr><td>a</td><td><p>b</p></td></tr><tr><td>c</td></tr></table>", "a\tb\t\nc\t\n\n"},
        {"<ul><li>a<ul><li>b</ul>c</li></ul>d", "- a\n  - b\nc\n\nd"},
        {"<b><p>a</b></p>b", "a\n\nb"},
        {"a < b</i><i></p", "a < b\n\n"},
        {"", ""},
    };
    for (const Case& c : cases)
        EXPECT_EQ(textOfHtml(c.page), c.text) << c.page;
    std::string deep;
    for (const char* tag : {"<b>", "a", "</b>"})
        for (int i = 0; i < 100'000; ++i)
            deep += tag;
    EXPECT_EQ(textOfHtml(deep), std::string(100'000, 'a'));
}

TEST(HtmlText, countsAsWritten)
{
    const auto row = [](const std::string& number, const std::string& text) {
        return R"(<tr><td width="32" align="right" valign="top">)" + number + ".</td><td>" + text +
               "</td></tr>";
    };
    const std::string table = R"(<table cellspacing="4" cellpadding="0">)";
    const std::pair<std::string, std::string> cases[] = {
        {"<ol><li>a</li><li>b</ol><p>c</p>", "<ol><li>a<li>b</ol><p>c</p>"},
        {"<ol start=2><li> <p align=left>a</p><p>b</p></li><li>c<ul><li>d</ul></li></ol>e",
         table + row("2", " <div align=left>a</div><p>b</p>") + row("3", "c<ul><li>d</ul>") + "</table>e"},
        {"<ol><li>a<li value=4>b</ol>", table + row("1", "a") + row("4", "b") + "</table>"},
        {"<ol start=2><li>a", "<ol start=2><li>a"},
    };
    for (const auto& [page, changed] : cases)
        EXPECT_EQ(listsForWindows(page), changed) << page;
}
