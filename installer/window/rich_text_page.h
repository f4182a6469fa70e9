#pragma once

#include <string_view>
#include <wx/richtext/richtextctrl.h>

// Fills a rich-text control, paragraph by paragraph. It shows the text when this object ends.
class RichTextPage
{
  public:
    explicit RichTextPage(wxRichTextCtrl& control);
    ~RichTextPage();
    RichTextPage(const RichTextPage&) = delete;

    void beginParagraph(wxTextAttrAlignment alignment = wxTEXT_ALIGNMENT_LEFT,
                        int leftIndent = 0);                                              // in 0.1 mm
    void setLeftIndent(int indent) { paragraph_->GetAttributes().SetLeftIndent(indent); } // of the last one
    struct Look {
        bool bold = false;
        bool italic = false;
        bool underlined = false;
    };
    void addText(std::string_view text, const Look& look);
    bool isEmpty() const { return !paragraph_; }

  private:
    wxRichTextCtrl& control_;
    wxRichTextParagraph* paragraph_ = nullptr; // the control's
};
