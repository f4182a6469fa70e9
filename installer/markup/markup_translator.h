#pragma once

// What a markdown text becomes: the walk through its tree calls these in the order of the text.
class ZGMTranslator
{
  public:
    enum ListKind { bulletList, numberedList, letterList };

    virtual void beginDocument() {}
    virtual void endDocument() {}
    virtual void beginHeading(int) {} // 1 to 6
    virtual void endHeading(int) {}
    virtual void beginList(ListKind, int) {} // and the number that its first item has
    virtual void endList(ListKind) {}
    virtual void beginListItem() {}
    virtual void endListItem() {}
    virtual void beginBold() {}
    virtual void endBold() {}
    virtual void beginItalic() {}
    virtual void endItalic() {}
    virtual void beginQuote() {}
    virtual void endQuote() {}
    virtual void beginParagraph() {}
    virtual void endParagraph() {}
    // A text of several spans that isn't a paragraph.
    virtual void beginCompound() {}
    virtual void endCompound() {}
    virtual void appendText(const char* text) = 0; // never empty

  protected:
    ~ZGMTranslator() = default;
};
