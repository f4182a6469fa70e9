#include "installer/markup/html_text.h"

#include "installer/markup/list_prefixes.h"
#include "installer/markup/readable_text.h"
#include "utility/ascii.h"
#include "utility/wide_converter.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <string_view>
#include <vector>

namespace {

constexpr std::string_view hiddenTags[] = {"head", "title", "style", "script"};
constexpr std::string_view paragraphTags[] = {"p",  "h1", "h2", "h3",    "h4", "h5",        "h6",
                                              "ul", "ol", "dl", "table", "hr", "blockquote"};
constexpr std::string_view lineTags[] = {"br", "li", "div", "tr", "dt", "dd", "pre"};

// From 160 on, each with a blank behind it.
constexpr std::string_view latinNames = "nbsp iexcl cent pound curren yen brvbar sect uml copy ordf laquo "
                                        "not shy reg macr deg plusmn sup2 sup3 acute "
                                        "micro para middot cedil sup1 ordm raquo frac14 frac12 frac34 iquest "
                                        "Agrave Aacute Acirc Atilde Auml Aring AElig "
                                        "Ccedil Egrave Eacute Ecirc Euml Igrave Iacute Icirc Iuml ETH Ntilde "
                                        "Ograve Oacute Ocirc Otilde Ouml times Oslash "
                                        "Ugrave Uacute Ucirc Uuml Yacute THORN szlig agrave aacute acirc "
                                        "atilde auml aring aelig ccedil egrave eacute "
                                        "ecirc euml igrave iacute icirc iuml eth ntilde ograve oacute ocirc "
                                        "otilde ouml divide oslash ugrave uacute ucirc "
                                        "uuml yacute thorn yuml ";
constexpr std::pair<std::string_view, char32_t> otherNames[] = {
    {"amp", '&'},      {"lt", '<'},       {"gt", '>'},       {"quot", '"'},     {"apos", '\''},
    {"ndash", 0x2013}, {"mdash", 0x2014}, {"lsquo", 0x2018}, {"rsquo", 0x2019}, {"sbquo", 0x201a},
    {"ldquo", 0x201c}, {"rdquo", 0x201d}, {"bdquo", 0x201e}, {"bull", 0x2022},  {"hellip", 0x2026},
    {"euro", 0x20ac},  {"trade", 0x2122}, {"minus", 0x2212}, {"le", 0x2264},    {"ge", 0x2265}};

bool holds(const auto& names, std::string_view name)
{
    return std::ranges::find(names, name) != std::end(names);
}

void append(std::string& text, char32_t character)
{
    const auto unit = [](char32_t bits) { return static_cast<char16_t>(bits); };
    const char16_t one[] = {unit(character), 0};
    const char16_t pair[] = {unit(0xd7c0 + (character >> 10)), unit(0xdc00 | (character & 0x3ff)), 0};
    text += TUtils::WideConverter::fromWide(character < 0x10000 ? one : pair).utf8();
}

// "amp" or "#38"; 0 when there is none of this name.
char32_t characterOf(std::string_view name)
{
    if (name.starts_with('#')) {
        const bool isHex = name.starts_with("#x") || name.starts_with("#X");
        std::uint32_t number = 0;
        std::from_chars(name.data() + (isHex ? 2 : 1), name.data() + name.size(), number, isHex ? 16 : 10);
        if (number >= 0x80 && number < 0xA0) return fromWindows1252(static_cast<unsigned char>(number));
        return number < 0x110000 ? number : 0;
    }
    for (const auto& [known, character] : otherNames)
        if (known == name) return character;
    const std::size_t at = (' ' + std::string(latinNames)).find(' ' + std::string(name) + ' ');
    if (at == std::string::npos) return 0;
    return 160 + static_cast<char32_t>(std::ranges::count(latinNames.substr(0, at), ' '));
}

// Of a tag such as <ol start="3" type=a>; empty without it.
std::string_view attributeOf(std::string_view tag, std::string_view name)
{
    for (std::size_t at = 0; (at = tag.find('=', at)) != tag.npos; ++at) {
        const std::string_view before = TUtils::trimmed(tag.substr(0, at));
        if (!TUtils::sameIgnoringCase(before.substr(before.find_last_of(" \t\r\n") + 1), name)) continue;
        const std::string_view value = TUtils::trimmed(tag.substr(at + 1), " \t\r\n\"'");
        return value.substr(0, value.find_first_of(" \t\r\n\"'>"));
    }
    return {};
}

// '1', 'a', 'A', 'i' or 'I', by what the tag says itself or in its style.
char countingOf(std::string_view list)
{
    constexpr std::pair<std::string_view, char> styles[] = {{"lower-alpha", 'a'}, {"lower-latin", 'a'},
                                                            {"upper-alpha", 'A'}, {"upper-latin", 'A'},
                                                            {"lower-roman", 'i'}, {"upper-roman", 'I'}};
    for (const auto& [name, counting] : styles)
        if (list.find(name) != list.npos) return counting;
    const std::string_view type = attributeOf(list, "type");
    return type.size() == 1 && std::string_view("aAiI").find(type[0]) != type.npos ? type[0] : '1';
}

int numberIn(std::string_view text, int otherwise)
{
    int number = otherwise;
    if (text.size() < 10) std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

class Reader
{
  public:
    explicit Reader(std::string_view page) : page_(page) { findTags(); }
    std::string read()
    {
        readBetween(0, tags_.size() - 1);
        return std::move(text_);
    }
    std::string changeLists();

  private:
    struct Tag {
        std::string name;
        std::size_t begin = 0, end = 0;
        std::size_t closing = 0; // the tag that ends it; 0 without one
        bool isEnd = false;
    };

    void findTags();
    void readBetween(std::size_t open, std::size_t closing);
    void readTag(const Tag& tag, std::size_t index);
    std::string_view wordsOf(const Tag& tag) const { return page_.substr(tag.begin, tag.end - tag.begin); }
    void openList(const Tag& tag, std::size_t index);
    void jumpTo(const Tag& item);
    void addText(std::string_view words);
    void breakLine(std::string_view tag);

    const std::string_view page_;
    std::vector<Tag> tags_; // and one without a name on either side
    std::string text_;
    ListPrefixes lists_;
    int depth_ = 0;
    int cells_ = 0; // of tables around the text, which take one line
};

void Reader::findTags()
{
    tags_.emplace_back();
    std::map<std::string, std::vector<std::size_t>, std::less<>> open;
    for (std::size_t at = 0; (at = page_.find('<', at)) != page_.npos;) {
        const char next = page_.substr(at + 1).empty() ? ' ' : page_[at + 1];
        if (!TUtils::isLetterOrDigit(next) && next != '/' && next != '!' && next != '?') {
            ++at; // "a < b"
            continue;
        }
        Tag tag{.begin = at};
        if (page_.substr(at).starts_with("<!--")) {
            tag.end = page_.find("-->", at);
            tag.end = tag.end == page_.npos ? page_.size() : tag.end + 3;
        } else {
            tag.isEnd = page_.substr(at + 1).starts_with('/');
            std::size_t end = at + 1 + tag.isEnd;
            for (; end < page_.size() && (TUtils::isLetterOrDigit(page_[end])); ++end)
                tag.name += TUtils::lowerCase(page_[end]);
            for (char quote = 0; end < page_.size() && (quote || page_[end] != '>'); ++end)
                if (quote ? page_[end] == quote : page_[end] == '"' || page_[end] == '\'')
                    quote = quote ? 0 : page_[end];
            tag.end = std::min(end + 1, page_.size());
        }
        const bool isCode = !tag.isEnd && (tag.name == "style" || tag.name == "script");
        at = isCode ? std::min(page_.find("</", tag.end), page_.size()) : tag.end;
        auto& same = open[tag.name];
        if (!tag.isEnd) {
            same.push_back(tags_.size());
        } else if (!same.empty()) {
            const std::size_t begin = same.back();
            tags_[begin].closing = tags_.size();
            for (auto& [name, later] : open) // what has no end of its own ends with it
                while (!later.empty() && later.back() >= begin)
                    later.pop_back();
        }
        tags_.push_back(std::move(tag));
    }
    tags_.push_back({.begin = page_.size(), .end = page_.size()});
}

void Reader::readBetween(std::size_t open, std::size_t closing)
{
    constexpr int deepest = 1000; // further in, only texts count
    ++depth_;
    for (std::size_t i = open;;) {
        addText(page_.substr(tags_[i].end, tags_[i + 1].begin - tags_[i].end));
        if (++i >= closing) break;
        const Tag& tag = tags_[i];
        if (tag.name.empty() || depth_ > deepest) continue;
        if (tag.isEnd)
            breakLine(tag.name); // of what has ended before it, as in "<b><p></b></p>"
        else if (!holds(hiddenTags, tag.name))
            readTag(tag, i);
        if (tag.closing != 0) i = tag.closing;
    }
    --depth_;
}

void Reader::readTag(const Tag& tag, std::size_t index)
{
    const std::string_view name = tag.name;
    const bool isList = name == "ul" || name == "ol";
    const bool isCell = name == "td" || name == "th";
    const bool isItemStart = lists_.depth() > 0 && text_.ends_with(lists_.current()); // such as "<li><p>"
    if (!isItemStart) breakLine(name);
    if (isList) openList(tag, index);
    if (name == "li" && lists_.depth() > 0) {
        jumpTo(tag);
        text_ += std::string(static_cast<std::size_t>(lists_.depth() - 1) * 2, ' ') + lists_.next();
    }
    cells_ += isCell;
    if (tag.closing != 0) readBetween(index, tag.closing);
    cells_ -= isCell;
    if (isList) lists_.close();
    if (isCell) text_ += '\t';
    if (tag.closing != 0) breakLine(name);
}

void Reader::openList(const Tag& tag, std::size_t index)
{
    if (tag.name == "ul") return lists_.open(ZGMTranslator::bulletList);
    const auto begin = tags_.begin() + static_cast<std::ptrdiff_t>(index);
    const auto end = tags_.begin() + static_cast<std::ptrdiff_t>(std::max(tag.closing, index));
    const bool jumps = std::any_of(begin, end, [&](const Tag& item) {
        return item.name == "li" && !attributeOf(wordsOf(item), "value").empty();
    });
    lists_.open(countingOf(wordsOf(tag)), numberIn(attributeOf(wordsOf(tag), "start"), 1), jumps);
}

void Reader::jumpTo(const Tag& item)
{
    const std::string_view number = attributeOf(wordsOf(item), "value");
    if (!number.empty()) lists_.jumpTo(numberIn(number, 1));
}

std::string Reader::changeLists()
{
    constexpr const char* table = R"(<table cellspacing="4" cellpadding="0">)"; // as wide as a window's lists
    constexpr const char* row = R"(<tr><td width="32" align="right" valign="top">)";
    constexpr const char* besideNumber = "</td><td>";
    std::string changed;
    std::vector<std::size_t> ends; // of the lists around
    std::size_t copied = 0, besideEnd = 0;
    const auto replace = [&](const Tag& tag, const std::string& text) {
        changed.append(page_.substr(copied, tag.begin - copied)).append(text);
        copied = tag.end;
    };
    const auto isBesideNumber = [&](const Tag& tag) { // where "<p>" would begin a line lower
        return changed.ends_with(besideNumber) &&
               TUtils::trimmed(page_.substr(copied, tag.begin - copied)).empty();
    };
    const auto endOfItem = [&] { return lists_.current().empty() ? "" : "</td></tr>"; };
    for (std::size_t i = 0; i < tags_.size(); ++i) {
        const Tag& tag = tags_[i];
        const bool isItem = tag.name == "li";
        if (!tag.isEnd && tag.closing != 0 && (tag.name == "ul" || tag.name == "ol")) {
            openList(tag, i);
            ends.push_back(tag.closing);
            if (lists_.isUnusual()) replace(tag, table);
        } else if (isItem && tag.isEnd) {
            replace(tag, "");
        } else if (tag.name == "p" && !tag.isEnd && isBesideNumber(tag)) {
            replace(tag, tag.closing != 0 ? "<div" + std::string(wordsOf(tag).substr(2)) : ""); // as aligned
            besideEnd = tag.closing;
        } else if (i > 0 && i == besideEnd) {
            replace(tag, "</div>");
        } else if (isItem && !ends.empty()) {
            jumpTo(tag);
            if (!lists_.isUnusual()) continue;
            const std::string before = endOfItem(), number = lists_.next();
            replace(tag, before + row + number.substr(0, number.size() - 1) + besideNumber);
        } else if (!ends.empty() && i == ends.back()) {
            if (lists_.isUnusual()) replace(tag, endOfItem() + std::string("</table>"));
            lists_.close();
            ends.pop_back();
        }
    }
    return changed.append(page_.substr(copied));
}

void Reader::addText(std::string_view words)
{
    for (std::size_t i = 0; i < words.size(); ++i) {
        const char c = words[i];
        const bool isBlank = c == ' ' || c == '\n' || c == '\r' || c == '\t';
        std::size_t end = i + 1;
        while (c == '&' && end < words.size() && (TUtils::isLetterOrDigit(words[end]) || words[end] == '#'))
            ++end;
        const char32_t named = end == i + 1 ? 0 : characterOf(words.substr(i + 1, end - i - 1));
        if (named != 0) {
            append(text_, named);
            i = words.substr(end).starts_with(';') ? end : end - 1;
        } else if (!isBlank) {
            text_ += c;
        } else if (!text_.empty() && text_.back() != ' ' && text_.back() != '\n' && text_.back() != '\t') {
            text_ += ' ';
        }
    }
}

// Where a paragraph or the like begins or ends.
void Reader::breakLine(std::string_view tag)
{
    const bool isParagraph = holds(paragraphTags, tag), hasGap = isParagraph && lists_.depth() == 0;
    if (cells_ > 0 || (!isParagraph && !holds(lineTags, tag))) return;
    while (text_.ends_with(' '))
        text_.pop_back();
    if (!text_.empty() && !text_.ends_with('\n')) text_ += '\n';
    if (hasGap && !text_.empty() && !text_.ends_with("\n\n")) text_ += '\n';
}

} // namespace

std::string textOfHtml(const std::string& page)
{
    return Reader(page).read();
}

std::string listsForWindows(const std::string& page)
{
    return Reader(page).changeLists();
}
