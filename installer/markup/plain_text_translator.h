#pragma once

#include "installer/markup/list_prefixes.h"

#include <string>
#include <string_view>

struct PlainTextTranslatorOptions {
    char indentChar = ' ';
    int indentWidth = 2; // of each list in a list
    int lineWidth = 0;   // breaks lines and spreads their words; 0 leaves that to a window
};

// Markdown as a text without styles. Lists keep their marks.
class InstallerPlainTextTranslator : public ZGMTranslator
{
  public:
    explicit InstallerPlainTextTranslator(const PlainTextTranslatorOptions& options) : options_(options) {}

    const std::string& text() const { return output_; }

    void beginHeading(int) override { begin(); }
    void endHeading(int) override;
    void beginList(ListKind kind, int first) override;
    void endList(ListKind) override;
    void beginListItem() override;
    void endListItem() override;
    void beginBold() override { begin(); }
    void endBold() override { end(); }
    void beginItalic() override { begin(); }
    void endItalic() override { end(); }
    void beginParagraph() override { begin(); }
    void endParagraph() override;
    void beginCompound() override { begin(); }
    void endCompound() override { end(); }
    void appendText(const char* text) override;

  private:
    void begin() { ++open_; }
    void end();
    void startLine();
    void writeText(std::string_view text);
    void wrapText(std::string_view text, int indent);

    const PlainTextTranslatorOptions options_;
    ListPrefixes lists_;
    int open_ = 0;               // spans and blocks around the next text
    std::string block_;          // what they hold so far
    bool followsPrefix_ = false; // the next text goes on behind a list's mark
    bool followsList_ = false;
    std::string output_;
};
