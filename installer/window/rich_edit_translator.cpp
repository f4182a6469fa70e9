#include "installer/window/rich_edit_translator.h"

void WxRichEditTranslator::beginBlock(wxTextAttrAlignment alignment)
{
    constexpr int indentPerLevel = 120;
    const int indent = std::max(lists_.depth() - 1, 0) * indentPerLevel;
    if (needsGap_ && !page_.isEmpty()) page_.beginParagraph();
    page_.beginParagraph(alignment, indent);
    inBlock_ = true;
    needsGap_ = followsPrefix_ = followsHeading_ = false;
}

void WxRichEditTranslator::beginHeading(int)
{
    needsGap_ = true;
    beginBlock(wxTEXT_ALIGNMENT_CENTRE);
    beginBold();
}

void WxRichEditTranslator::endHeading(int)
{
    endBold();
    endBlock();
    followsHeading_ = true;
}

void WxRichEditTranslator::beginList(ListKind kind, int first)
{
    lists_.open(kind, first);
    endBlock();
}

void WxRichEditTranslator::endList(ListKind)
{
    lists_.close();
    endBlock();
}

void WxRichEditTranslator::beginListItem()
{
    beginBlock();
    page_.addText(lists_.next(), {});
    followsPrefix_ = true;
}

void WxRichEditTranslator::beginParagraph()
{
    if (followsPrefix_) return;
    needsGap_ = !followsHeading_;
    beginBlock();
}

void WxRichEditTranslator::endParagraph()
{
    endBlock();
    needsGap_ = true;
}

void WxRichEditTranslator::appendText(const char* text)
{
    if (!inBlock_) beginBlock();
    page_.addText(text, {bold_ > 0, italic_ > 0});
    followsPrefix_ = false;
}
