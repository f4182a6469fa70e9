#pragma once

#include "installer/markup/list_prefixes.h"
#include "installer/window/rich_text_page.h"

// Markdown in a rich-text control. All headings look the same; lists keep their marks.
class WxRichEditTranslator : public ZGMTranslator
{
  public:
    explicit WxRichEditTranslator(wxRichTextCtrl& control) : page_(control) {}

    void beginHeading(int) override;
    void endHeading(int) override;
    void beginList(ListKind kind, int first) override;
    void endList(ListKind) override;
    void beginListItem() override;
    void endListItem() override { endBlock(); }
    void beginBold() override { ++bold_; }
    void endBold() override { --bold_; }
    void beginItalic() override { ++italic_; }
    void endItalic() override { --italic_; }
    void beginQuote() override { endBlock(); }
    void endQuote() override { endBlock(); }
    void beginParagraph() override;
    void endParagraph() override;
    void appendText(const char* text) override;

  private:
    void beginBlock(wxTextAttrAlignment alignment = wxTEXT_ALIGNMENT_LEFT);
    void endBlock() { inBlock_ = false; }

    RichTextPage page_;
    ListPrefixes lists_;
    int bold_ = 0;
    int italic_ = 0;
    bool inBlock_ = false; // the next text belongs to the paragraph that was begun
    bool followsHeading_ = false;
    bool followsPrefix_ = false; // which only holds a list's mark
    bool needsGap_ = false;      // before the next one
};
