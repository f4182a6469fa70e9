#pragma once

#include <string>
#include <string_view>

// Hears of a rich text while it is read: the styles first, then the text that has them.
class RichTextCallback
{
  public:
    enum Style { bold, italic, underline };
    enum Alignment { left, center, right, justified };

    virtual ~RichTextCallback() = default;
    virtual void onText(const char* text) = 0;
    virtual void onParagraph() = 0; // the last one has ended
    virtual void onStyle(Style style, bool on) = 0;
    virtual void onAlignment(Alignment alignment) = 0;
    virtual void onLeftIndent(int tenthsOfMillimetre) = 0;
};

bool isRtf(std::string_view text); // else it is a plain one

// Reads the text of an RTF file, whichever program wrote it. Of its looks it knows bold, italic and
// underlined type, alignment and indentation.
class RtfTextExtractor
{
  public:
    explicit RtfTextExtractor(RichTextCallback* callback = nullptr) : callback_(callback) {}

    // Breaks lines at this width, unless it is 0. False when the braces don't match; the text is what came
    // before that.
    bool extract(std::string_view rtf, int width, std::string& text);

  private:
    RichTextCallback* callback_;
};

// Breaks a line of text and adds it to the output. All but the last get wider spaces, up to the whole width.
void reflowLine(std::string_view line, int width, std::string& output);
