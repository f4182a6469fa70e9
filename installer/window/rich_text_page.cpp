#include "installer/window/rich_text_page.h"

#include "installer/window/wx_text.h"

// Its own way of adding texts lays all of them out again each time.
RichTextPage::RichTextPage(wxRichTextCtrl& control) : control_(control)
{
    control_.GetBuffer().DeleteChildren();
}

RichTextPage::~RichTextPage()
{
    if (!paragraph_) beginParagraph(); // it can't do without
    wxRichTextBuffer& buffer = control_.GetBuffer();
    buffer.UpdateRanges();
    buffer.Invalidate(wxRICHTEXT_ALL);
    control_.SetInsertionPoint(0);
    control_.LayoutContent();
    control_.Refresh();
}

void RichTextPage::beginParagraph(wxTextAttrAlignment alignment, int leftIndent)
{
    wxRichTextAttr style;
    style.SetAlignment(alignment);
    style.SetLeftIndent(leftIndent);
    wxRichTextBuffer& buffer = control_.GetBuffer();
    paragraph_ = new wxRichTextParagraph(&buffer, &style);
    buffer.AppendChild(paragraph_);
    paragraph_->AppendChild(new wxRichTextPlainText(wxString(), paragraph_));
}

void RichTextPage::addText(std::string_view text, const Look& look)
{
    if (!paragraph_) beginParagraph();
    wxRichTextAttr style;
    if (look.bold) style.SetFontWeight(wxFONTWEIGHT_BOLD);
    if (look.italic) style.SetFontStyle(wxFONTSTYLE_ITALIC);
    if (look.underlined) style.SetFontUnderlined(true);
    paragraph_->AppendChild(new wxRichTextPlainText(toWx(text), paragraph_, &style));
}
