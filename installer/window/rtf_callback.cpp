#include "installer/window/rtf_callback.h"

void wxRTFCallback::onText(const char* text)
{
    if (!inParagraph_) page_.beginParagraph(alignment_, leftIndent_);
    inParagraph_ = true;
    page_.addText(text, look_);
}

// The end of the last paragraph begins no other one.
void wxRTFCallback::onParagraph()
{
    if (!inParagraph_) page_.beginParagraph();
    page_.setLeftIndent(leftIndent_); // of list items it stands behind their mark
    inParagraph_ = false;
}

void wxRTFCallback::onStyle(Style style, bool on)
{
    bool* const looks[] = {&look_.bold, &look_.italic, &look_.underlined};
    *looks[style] = on;
}

void wxRTFCallback::onAlignment(Alignment alignment)
{
    constexpr wxTextAttrAlignment alignments[] = {wxTEXT_ALIGNMENT_LEFT, wxTEXT_ALIGNMENT_CENTRE,
                                                  wxTEXT_ALIGNMENT_RIGHT, wxTEXT_ALIGNMENT_JUSTIFIED};
    alignment_ = alignments[alignment];
}
