#pragma once

#include "installer/markup/markup_translator.h"

#include <cstdint>
#include <string>
#include <string_view>

// In texts of the product description.
enum class TextAlignment : std::uint8_t { none, left, right, center, justify };

struct HtmlTranslatorOptions {
    enum Flags { writeHeader = 1, writeFooter = 2, indentLines = 4, breakLines = 8 };
    int flags = writeHeader | writeFooter;
    int indentWidth = 1; // characters for each level
    int baseLevel = 2;
    TextAlignment headingAlign = TextAlignment::none;
    TextAlignment paragraphAlign = TextAlignment::none;
    char indentChar = '\t';
    char newlineChar = '\n';
    std::string title;                      // as HTML
    std::string customHeader, customFooter; // in place of the usual ones
    bool useColour = false;
    std::uint32_t colour = 0; // red in the lowest byte, then green and blue
};

// Markdown as a page of HTML.
class BasicHTMLTranslator : public ZGMTranslator
{
  public:
    explicit BasicHTMLTranslator(const HtmlTranslatorOptions& options) : options_(options) {}

    const std::string& text() const { return output_; }

    void beginDocument() override;
    void endDocument() override;
    void beginHeading(int level) override;
    void endHeading(int level) override;
    void beginList(ListKind kind, int first) override;
    void endList(ListKind kind) override;
    void beginListItem() override;
    void endListItem() override;
    void beginBold() override { output_ += "<strong>"; }
    void endBold() override { output_ += "</strong>"; }
    void beginItalic() override { output_ += "<em>"; }
    void endItalic() override { output_ += "</em>"; }
    void beginQuote() override;
    void endQuote() override;
    void beginParagraph() override;
    void endParagraph() override;
    void appendText(const char* text) override;

  protected:
    void breakLine();

    const HtmlTranslatorOptions options_;
    std::string output_;

  private:
    void indent(int level);
    void beginBlock();
    void writeFrame(std::string_view lines);

    int depth_ = 0;
    bool inListItem_ = false; // nothing but text has followed its tag
};

// The same in the colour of the installer's theme.
class InstallerHTMLTranslator : public BasicHTMLTranslator
{
  public:
    using BasicHTMLTranslator::BasicHTMLTranslator;
    void beginDocument() override;
    void endDocument() override;
};

// "#996633"
std::string htmlColour(std::uint32_t colour);
