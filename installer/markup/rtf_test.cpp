#include "installer/markup/readable_text.h"
#include "installer/markup/rtf_text_extractor.h"

#include <gtest/gtest.h>

namespace {

struct Case {
    const char* rtf;
    const char* text;
};

TEST(Rtf, text)
{
    const Case cases[] = {
        {"{\\rtf1 Hello {\\*\\generator x}\\par World}", "Hello \nWorld"},
        {"{\\rtf1{\\fonttbl{\\f0 Font;}}{\\colortbl;\\blue255;}{\\pard \\ql You {\\b must} pay 5 "
         "\\u8364?\\par}\n}",
         "You must pay 5 €\n"},
        {"\\'a9 2024 caf\\'e9 \\'80\\u8211\\'96\\u150?{\\uc0\\u228}\\u-10179?\\u-8704?\\u-10179?x",
         "(c) 2024 café €––ä😀x"},
        {"a\\~b\\_c\\-d\\\\\\{\\}\\emdash\\lquote\\tab\\endash 1", "a b-cd\\{}—'\t-1"},
        {"a\\\nb\\line c\\par\\pard d", "a\nb\nc\nd"},
        {"{\\field{\\*\\fldinst HYPERLINK \"http://x\"}{\\fldrslt here}}{\\pict\\bin3 }}}} there",
         "here there"},
        {"a é b\\'", "a é b"},
        {"{\\rtf1{\\header Secret\\par}{\\footerf 7\\par}a{\\v b\\par}{\\deleted c}\\v d\\pard e\\plain "
         "f\\par}",
         "af\n"},
        {"fee{\\super 1}{\\*\\footnote\\pard\\plain {\\super \\chftn}\\tab Without {\\b taxes}.\\par Or "
         "so.\\par}, due{\\footnote }",
         "fee1 [Without taxes. Or so.], due"},
        {"a{\\v{\\footnote b}}{\\header{\\*\\footnote c}} d", "a d"},
    };
    for (const Case& c : cases) {
        std::string text;
        EXPECT_TRUE(RtfTextExtractor().extract(c.rtf, 0, text)) << c.rtf;
        EXPECT_EQ(text, c.text) << c.rtf;
    }
    for (const char* broken : {"}", "{", "{a}}"}) {
        std::string text;
        EXPECT_FALSE(RtfTextExtractor().extract(broken, 0, text)) << broken;
    }
}

TEST(Rtf, lines)
{
    const struct {
        const char* text;
        int width;
        const char* lines;
    } cases[] = {
        {"Hello world foo", 10, "Hello\nworld foo\n"},
        {"Hello world foo bar", 12, "Hello  world\nfoo bar\n"},
        {"größer als groß", 11, "größer  als\ngroß\n"},
        {"Hello incomprehensibilities ", 12, "Hello\nincomprehensibilities \n"},
        {"", 12, "\n"},
    };
    for (const auto& c : cases) {
        std::string lines;
        reflowLine(c.text, c.width, lines);
        EXPECT_EQ(lines, c.lines);
    }
    std::string text;
    RtfTextExtractor().extract("{\\rtf1 Hello \\par World}", 80, text);
    EXPECT_EQ(text, "Hello \nWorld\n");
}

struct Heard : RichTextCallback {
    std::string all;
    void onText(const char* text) override { all += text; }
    void onParagraph() override { all += "|"; }
    void onStyle(Style style, bool on) override { all += on ? "BIU"[style] : "biu"[style]; }
    void onAlignment(Alignment alignment) override { all += "<^>="[alignment]; }
    void onLeftIndent(int n) override { all += std::to_string(n); }
};

TEST(Rtf, looks)
{
    const Case cases[] = {
        {"\\b bold\\b0 plain\\blue255 x", "Bboldbplainx"},
        {"{\\b a {\\i b} c\\par}d\\ul e\\pard f", "Ba Ibi c|bdUeuf"},
        {"\\li720\\qc a\\par\\pard b", "^126a|<0b"},
    };
    for (const Case& c : cases) {
        Heard heard;
        std::string text;
        RtfTextExtractor(&heard).extract(c.rtf, 0, text);
        EXPECT_EQ(heard.all, c.text) << c.rtf;
    }
}

TEST(ReadableText, anyEncoding)
{
    EXPECT_EQ(readableText("\xEF\xBB\xBFgr\xC3\xBC\xDF"
                           "e \x80\x81"
                           "5"),
              "grüße €5");
    EXPECT_EQ(readableText(std::string_view("a\33[2J\xC2\x9B\0b", 8)), "a[2J");
}

} // namespace
