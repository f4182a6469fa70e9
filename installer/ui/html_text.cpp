#include "installer/ui/html_text.h"

#include "installer/markup/list_prefixes.h"
#include "installer/ui/wx_text.h"

#include <algorithm>
#include <wx/html/htmlpars.h>
#include <wx/html/htmltag.h>

namespace {

constexpr const char* hiddenTags[] = {"HEAD", "TITLE", "STYLE", "SCRIPT"};
constexpr const char* paragraphTags[] = {"P",  "H1", "H2", "H3",    "H4", "H5",        "H6",
                                         "UL", "OL", "DL", "TABLE", "HR", "BLOCKQUOTE"};
constexpr const char* lineTags[] = {"BR", "LI", "DIV", "TR", "DT", "DD", "PRE"};

template <class Tags>
bool holds(const Tags& tags, const wxString& name)
{
    return std::ranges::any_of(tags, [&](const char* tag) { return name == tag; });
}

class TextReader : public wxHtmlParser
{
  public:
    std::string text;

  private:
    wxObject* GetProduct() override { return nullptr; }
    void AddText(const wxString& words) override
    {
        for (char c : toUtf8(words)) {
            const bool isBlank = c == ' ' || c == '\n' || c == '\r' || c == '\t';
            if (!isBlank)
                text += c;
            else if (!text.empty() && text.back() != ' ' && text.back() != '\n' && text.back() != '\t')
                text += ' ';
        }
    }
    void AddTag(const wxHtmlTag& tag) override;
    void startLine(bool hasGap)
    {
        while (text.ends_with(' '))
            text.pop_back();
        if (!text.empty() && !text.ends_with('\n')) text += '\n';
        if (hasGap && !text.empty() && !text.ends_with("\n\n")) text += '\n';
    }

    ListPrefixes lists_;
    int cells_ = 0; // of tables around the text, which take one line
};

void TextReader::AddTag(const wxHtmlTag& tag)
{
    const wxString name = tag.GetName();
    if (holds(hiddenTags, name)) return;
    const bool isList = name == "UL" || name == "OL";
    const bool isParagraph = holds(paragraphTags, name), hasGap = isParagraph && lists_.depth() == 0;
    const bool isCell = name == "TD" || name == "TH";
    const bool isBlock = cells_ == 0 && (isParagraph || holds(lineTags, name));
    const bool isItemStart = lists_.depth() > 0 && text.ends_with(lists_.current()); // such as "<li><p>"
    if (isBlock && !isItemStart) startLine(hasGap);
    if (isList)
        lists_.open(name == "UL"                  ? ZGMTranslator::bulletList
                    : tag.GetParam("TYPE") == "a" ? ZGMTranslator::letterList
                                                  : ZGMTranslator::numberedList);
    if (name == "LI" && lists_.depth() > 0)
        text += std::string(static_cast<std::size_t>(lists_.depth() - 1) * 2, ' ') + lists_.next();
    cells_ += isCell;
    if (tag.HasEnding()) DoParsing(tag.GetBeginIter(), tag.GetEndIter1());
    cells_ -= isCell;
    if (isList) lists_.close();
    if (isCell) text += '\t';
    if (isBlock && tag.HasEnding()) startLine(hasGap);
}

} // namespace

std::string textOfHtml(const std::string& page)
{
    TextReader reader;
    reader.Parse(toWx(page));
    return std::move(reader.text);
}
