#include "installer/markup/rtf_text_extractor.h"

#include "installer/markup/readable_text.h"
#include "utility/ascii.h"
#include "utility/wide_converter.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

namespace {

// Control words that stand for a character.
constexpr struct {
    std::string_view word;
    const char* text;
} characters[] = {
    {"tab", "\t"},        {"cell", "\t"},   {"nestcell", "\t"}, {"endash", "-"},     {"emdash", "\u2014"},
    {"bullet", "\u2022"}, {"lquote", "'"},  {"rquote", "'"},    {"ldblquote", "\""}, {"rdblquote", "\""},
    {"emspace", " "},     {"enspace", " "}, {"qmspace", " "},
};
constexpr std::string_view lineEnds[] = {"par", "line", "row", "nestrow", "sect", "page"};
// Groups without a text of the document. So are all that begin with "\*", but for footnotes.
constexpr std::string_view otherGroups[] = {
    "fonttbl", "colortbl", "stylesheet", "info",    "pict",   "header",  "headerl", "headerr", "headerf",
    "footer",  "footerl",  "footerr",    "footerf", "ftnsep", "ftnsepc", "ftncn",   "xe",      "tc",
};
constexpr std::string_view alignments[] = {"ql", "qc", "qr", "qj"}; // in the order of Alignment

template <class List>
bool holds(const List& list, std::string_view word)
{
    return std::ranges::find(list, word) != std::end(list);
}

struct Looks {
    std::array<bool, 3> styles = {}; // as in RichTextCallback::Style
    int alignment = RichTextCallback::left;
    int indent = 0;
};

class RtfReader
{
  public:
    RtfReader(std::string_view rtf, RichTextCallback* callback, std::string& text)
        : rtf_(rtf), callback_(callback), text_(text)
    {
    }
    bool read();

  private:
    struct Group {
        Looks looks;
        bool isOther = false; // no text of the document
        bool isHidden = false;
        bool isDeleted = false; // by somebody whose changes are tracked
        bool inFootnote = false;
        bool isShown() const { return !isOther && !isHidden && !isDeleted; }
        int replacementLength = 1; // characters that stand behind "\u" for readers that don't know it
    };

    char next() { return at_ < rtf_.size() ? rtf_[at_++] : '\0'; }
    Group& group() { return groups_.back(); }
    void readControl();
    void readWord();
    void handleWord(std::string_view word, bool hasNumber, int number);
    void addByte(unsigned char byte);
    void addUnicode(char16_t unit);
    void addText(std::string_view text);
    void write(std::string_view text);
    void beginFootnote();
    void endGroup();
    void endParagraph();
    void report();

    std::string_view rtf_;
    std::size_t at_ = 0;
    RichTextCallback* callback_;
    std::string& text_;
    std::vector<Group> groups_ = {Group()};
    std::string_view noteGap_; // between a footnote's next word and the text before it
    int skipped_ = 0;          // characters still to skip
    char16_t surrogate_ = 0;   // the first half of a character
    std::string run_;          // not reported yet, with the looks that were
    Looks reported_;
};

bool RtfReader::read()
{
    while (at_ < rtf_.size()) {
        const char c = next();
        if (c == '{') {
            groups_.push_back(group());
            skipped_ = 0;
        } else if (c == '}') {
            if (groups_.size() == 1) return false;
            endGroup();
        } else if (c == '\\') {
            readControl();
        } else if (c != '\t' && c != '\n' && c != '\r') {
            const std::size_t start = at_ - 1;
            while (at_ < rtf_.size() && (rtf_[at_] & 0xC0) == 0x80)
                ++at_; // the rest of a character that was written as UTF-8
            addText(rtf_.substr(start, at_ - start));
        }
    }
    report();
    return groups_.size() == 1;
}

void RtfReader::readControl()
{
    if (at_ < rtf_.size() && TUtils::isLetter(rtf_[at_])) return readWord();
    switch (const char c = next()) {
    case '\\':
    case '{':
    case '}':
        return addText({&c, 1});
    case '\'': {
        const auto digit = [this] { return std::max(TUtils::hexDigit(next()), 0); };
        const int high = digit();
        return addByte(static_cast<unsigned char>(high << 4 | digit()));
    }
    case '_':
        return addText("-");
    case '~':
        return addText(" ");
    case '\r':
    case '\n':
        return endParagraph();
    case '*':
        if (at_ > 2 && rtf_[at_ - 3] == '{') group().isOther = true;
        break;
    default:
        break;
    }
}

void RtfReader::readWord()
{
    const std::size_t start = at_;
    while (at_ < rtf_.size() && TUtils::isLetter(rtf_[at_]))
        ++at_;
    const std::string_view word = rtf_.substr(start, at_ - start);
    const bool isNegative = at_ + 1 < rtf_.size() && rtf_[at_] == '-' && TUtils::isDigit(rtf_[at_ + 1]);
    at_ += isNegative;
    const std::size_t digits = at_;
    int number = 0;
    for (; at_ < rtf_.size() && TUtils::isDigit(rtf_[at_]); ++at_)
        number = std::min(number, 100'000'000) * 10 + (rtf_[at_] - '0');
    const bool hasNumber = at_ > digits;
    if (at_ < rtf_.size() && rtf_[at_] == ' ') ++at_;
    handleWord(word, hasNumber, isNegative ? -number : number);
}

void RtfReader::handleWord(std::string_view word, bool hasNumber, int number)
{
    Looks& looks = group().looks;
    const bool isOn = !hasNumber || number != 0;
    if (word == "u") {
        addUnicode(static_cast<char16_t>(number));
        skipped_ = group().replacementLength;
        return;
    }
    if (word == "bin") { // a picture's bytes, braces among them
        at_ += std::min(static_cast<std::size_t>(std::max(number, 0)), rtf_.size() - at_);
        return;
    }
    skipped_ = 0;
    if (word == "uc")
        group().replacementLength = std::max(number, 0);
    else if (holds(otherGroups, word))
        group().isOther = true;
    else if (word == "footnote")
        beginFootnote();
    else if (holds(lineEnds, word))
        endParagraph();
    else if (word == "pard")
        looks = {};
    else if (word == "plain")
        looks.styles = {}, group().isHidden = group().isDeleted = false;
    else if (word == "v")
        group().isHidden = isOn;
    else if (word == "deleted")
        group().isDeleted = isOn;
    else if (word == "b")
        looks.styles[RichTextCallback::bold] = isOn;
    else if (word == "i")
        looks.styles[RichTextCallback::italic] = isOn;
    else if (word == "ul" || word == "ulnone")
        looks.styles[RichTextCallback::underline] = isOn && word == "ul";
    else if (word == "li")
        looks.indent = static_cast<int>(number * 0.17638888888888887); // from twentieths of a point
    else if (holds(alignments, word))
        looks.alignment = static_cast<int>(std::ranges::find(alignments, word) - std::begin(alignments));
    else if (const auto found = std::ranges::find(characters, word, [](const auto& c) { return c.word; });
             found != std::end(characters))
        addText(found->text);
}

void RtfReader::addByte(unsigned char byte)
{
    if (byte == 0xA9) return addText("(c)");
    if (byte == 0xAE) return addText("(r)");
    const char16_t character[] = {fromWindows1252(byte), 0};
    if (skipped_ > 0 || character[0] >= ' ') addText(TUtils::WideConverter::fromWide(character).utf8());
}

void RtfReader::addUnicode(char16_t unit)
{
    const char16_t first = std::exchange(surrogate_, u'\0');
    const bool isFirst = unit >= 0xD800 && unit < 0xDC00, isSecond = unit >= 0xDC00 && unit < 0xE000;
    skipped_ = 0;
    if (unit >= 0x80 && unit < 0xA0) unit = fromWindows1252(static_cast<unsigned char>(unit));
    if (isFirst) surrogate_ = unit;
    if (isFirst || unit < ' ' || (isSecond && !first)) return;
    const char16_t pair[] = {first, unit, 0};
    addText(TUtils::WideConverter::fromWide(isSecond ? pair : pair + 1).utf8());
}

void RtfReader::addText(std::string_view text)
{
    if (skipped_ > 0) {
        --skipped_;
        return;
    }
    if (!group().isShown()) return;
    if (!noteGap_.empty()) {
        if (text == " " || text == "\t") return;
        write(std::exchange(noteGap_, {}));
    }
    write(text);
}

void RtfReader::write(std::string_view text)
{
    text_ += text;
    if (!callback_) return;
    const Looks& looks = group().looks;
    if (looks.styles != reported_.styles || looks.alignment != reported_.alignment ||
        looks.indent != reported_.indent)
        report();
    run_ += text;
}

// There are no pages here that it could stand at the end of: it follows its word in brackets.
void RtfReader::beginFootnote()
{
    group().isOther = groups_.size() > 1 && groups_[groups_.size() - 2].isOther; // some mark it with "\*"
    group().inFootnote = true;
    noteGap_ = " [";
}

void RtfReader::endGroup()
{
    skipped_ = 0;
    if (group().inFootnote && !groups_[groups_.size() - 2].inFootnote) {
        const bool isEmpty = noteGap_ == " [";
        noteGap_ = {};
        if (!isEmpty) addText("]");
    }
    groups_.pop_back();
}

void RtfReader::endParagraph()
{
    if (!group().isShown()) return;
    if (group().inFootnote) {
        if (noteGap_.empty()) noteGap_ = " ";
        return;
    }
    text_ += '\n';
    report();
    if (callback_) callback_->onParagraph();
}

// The text up to here, then what is new about the next one.
void RtfReader::report()
{
    if (!callback_) return;
    if (!run_.empty()) callback_->onText(run_.c_str());
    run_.clear();
    const Looks looks = group().looks;
    for (std::size_t i = 0; i < looks.styles.size(); ++i)
        if (looks.styles[i] != reported_.styles[i])
            callback_->onStyle(static_cast<RichTextCallback::Style>(i), looks.styles[i]);
    if (looks.alignment != reported_.alignment)
        callback_->onAlignment(static_cast<RichTextCallback::Alignment>(looks.alignment));
    if (looks.indent != reported_.indent) callback_->onLeftIndent(looks.indent);
    reported_ = looks;
}

} // namespace

bool isRtf(std::string_view text)
{
    return text.substr(std::min(text.find_first_not_of(" \t\r\n"), text.size())).starts_with("{\\rtf");
}

bool RtfTextExtractor::extract(std::string_view rtf, int width, std::string& text)
{
    text.clear();
    std::string extracted;
    const bool isWhole = RtfReader(rtf, callback_, extracted).read();
    if (width <= 0) {
        text = std::move(extracted);
        return isWhole;
    }
    for (std::size_t start = 0; start <= extracted.size();) {
        const std::size_t end = std::min(extracted.find('\n', start), extracted.size());
        reflowLine(std::string_view(extracted).substr(start, end - start), width, text);
        start = end + 1;
    }
    return isWhole;
}
