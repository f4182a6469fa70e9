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
