#pragma once

#include "installer/markup/rtf_text_extractor.h"
#include "installer/window/rich_text_page.h"

// An RTF text in a rich-text control.
class wxRTFCallback : public RichTextCallback
{
  public:
    explicit wxRTFCallback(wxRichTextCtrl& control) : page_(control) {}

    void onText(const char* text) override;
    void onParagraph() override;
    void onStyle(Style style, bool on) override;
    void onAlignment(Alignment alignment) override;
    void onLeftIndent(int tenthsOfMillimetre) override { leftIndent_ = tenthsOfMillimetre; }

  private:
    RichTextPage page_;
    RichTextPage::Look look_;
    wxTextAttrAlignment alignment_ = wxTEXT_ALIGNMENT_LEFT;
    int leftIndent_ = 0;
    bool inParagraph_ = false;
};
