#include "installer/markup/markdown_parser.h"

#include "utility/ascii.h"
#include "utility/wide_converter.h"

#include <algorithm>
#include <charconv>
#include <tuple>
#include <utility>

using Type = MarkdownNodeType;

namespace {

// Deeper quotes are shown as they stand: each level costs the parser a call.
constexpr int deepestQuote = 20;

bool isBlank(char c)
{
    return c == ' ' || (c >= '\t' && c <= '\r');
}

std::string_view skipBlanks(std::string_view text)
{
    while (!text.empty() && isBlank(text.front()))
        text.remove_prefix(1);
    return text;
}

bool isList(Type type)
{
    return type >= Type::bulletList && type <= Type::letterList;
}

bool isHeading(Type type)
{
    return type >= Type::heading1 && type <= Type::heading6;
}

int levelOf(Type heading)
{
    return static_cast<int>(heading) - static_cast<int>(Type::heading1) + 1;
}

int indentOf(std::string_view line, int spacesPerLevel)
{
    int levels = 0, spaces = 0;
    bool isIndented = false;
    for (char c : line) {
        if (!isBlank(c)) break;
        isIndented |= c == ' ';
        if (c == '\t' || (c == ' ' && ++spaces == spacesPerLevel)) {
            ++levels;
            spaces = 0;
        }
    }
    return levels == 0 && isIndented ? 1 : levels;
}

// A backslash at a line's end keeps the break in other dialects; here lines always become one.
void joinLine(std::string& text, char joinChar, std::string_view line)
{
    if (text.ends_with('\\') && !text.ends_with("\\\\")) text.pop_back();
    text += joinChar;
    text += line;
}

} // namespace

void MarkdownParseResult::merge(const MarkdownParseResult& other)
{
    flags |= other.flags;
    const auto place = [](const MarkdownParseResult& result) { // none comes last
        return std::pair(static_cast<unsigned>(result.line), static_cast<unsigned>(result.column));
    };
    if (place(other) < place(*this)) std::tie(line, column) = std::pair(other.line, other.column);
}

MarkdownParseResult MarkdownParser::parse(const char* text)
{
    if (!text) return {.flags = MarkdownParseResult::noText};
    if (!*text) return {.flags = MarkdownParseResult::emptyText};
    MarkdownParseResult result = parseBlocks(text);
    if (!stopsAt(result)) result.merge(splitSpans(root_.front()));
    return result;
}

MarkdownParseResult MarkdownParser::parseBlocks(std::string_view text)
{
    readLines(text);
    root_.assign(1, {});
    MarkdownParseResult result = checkLines();
    if (!stopsAt(result)) result.merge(buildBlocks(root_.front(), 0, static_cast<int>(lines_.size()) - 1));
    return result;
}

// The last line is always blank.
void MarkdownParser::readLines(std::string_view text)
{
    std::string lines(text);
    std::erase(lines, '\r');
    lines_.clear();
    for (std::size_t start = 0; start <= lines.size();) {
        const std::size_t end = std::min(lines.find('\n', start), lines.size());
        lines_.push_back(readLine(std::string_view(lines).substr(start, end - start)));
        start = end + 1;
    }
    if (!lines.ends_with('\n')) lines_.push_back({});
}

MarkdownParser::Line MarkdownParser::readLine(std::string_view raw) const
{
    const std::string_view text = skipBlanks(raw);
    if (text.empty()) return {};
    Line line{std::string(raw), std::string(text), Type::plain, indentOf(raw, settings_.spacesPerLevel)};
    const auto at = [&](std::size_t i) { return i < text.size() ? text[i] : '\0'; };
    const auto isGap = [&](std::size_t i) { return at(i) == ' ' || at(i) == '\t'; };
    const auto mark = [&](Type type, std::size_t marker) {
        line.type = type;
        line.text = skipBlanks(text.substr(marker));
    };
    const char first = text.front();
    if (has(MarkdownParseSettings::letterLists) && first >= 'a' && first <= 'z' && at(1) == '.' &&
        (text.size() == 2 || isGap(2))) {
        mark(Type::letterList, 2);
        line.number = first - 'a' + 1;
    } else if (first == '#') {
        const std::size_t level =
            std::min(text.find_first_not_of('#'), std::min<std::size_t>(text.size(), 6));
        mark(static_cast<Type>(static_cast<std::size_t>(Type::heading1) + level - 1), level);
    } else if (first == '*' || first == '+' || first == '-') {
        if (isGap(1)) mark(Type::bulletList, 1);
    } else if (TUtils::isDigit(first)) {
        const std::size_t end = text.find_first_not_of("0123456789");
        if (at(end) == '.' && isGap(end + 1)) {
            mark(Type::numberedList, end + 1);
            if (end < 10) std::from_chars(text.data(), text.data() + end, line.number);
        }
    } else if (first == '>') {
        line.type = Type::quote;
        line.text = text.substr(isGap(1) ? 2 : 1);
    }
    return line;
}

MarkdownParseResult MarkdownParser::checkLines() const
{
    if (!has(MarkdownParseSettings::checkUtf8)) return {};
    for (std::size_t i = 0; i < lines_.size(); ++i) {
        int column = 0;
        for (const char* c = lines_[i].raw.c_str(); *c; ++column) {
            const int length = TUtils::utf8SequenceLength(c);
            if (length == 0) return {MarkdownParseResult::badUtf8, static_cast<int>(i), column};
            c += length;
        }
    }
    return {};
}

// The last line of the block that this one begins. Blank lines behind a block belong to it.
int MarkdownParser::blockEnd(int first) const
{
    const Line& opener = lines_[static_cast<std::size_t>(first)];
    if (opener.type == Type::blank || isHeading(opener.type)) return first;
    const int count = static_cast<int>(lines_.size());
    BlockState state = BlockState::same;
    bool seenBlank = false;
    for (int i = first + 1; i < count; ++i) {
        state = nextState(state, opener, lines_[static_cast<std::size_t>(i)], seenBlank);
        if (state == BlockState::end) return i - 1;
        seenBlank |= state == BlockState::blank;
    }
    return count - 2; // the text's last line is blank, and nobody's
}

MarkdownParser::BlockState MarkdownParser::nextState(BlockState state, const Line& opener, const Line& line,
                                                     bool seenBlank) const
{
    using enum BlockState;
    const bool isText = opener.type == Type::plain;
    const bool needsBlankLine = has(MarkdownParseSettings::listNeedsBlankLine);
    if (line.type == Type::blank) return blank;
    switch (state) {
    case same:
        if (line.type == Type::plain) return lazy;
        if (line.indent < opener.indent) return end;
        if (isText && (line.type == Type::quote || (isList(line.type) && !needsBlankLine))) return end;
        return line.indent > opener.indent ? nested : same;
    case blank:
        if (isText || line.indent < opener.indent) return end; // an indented list may follow a text
        if (line.indent > opener.indent) return nested;
        return line.type == opener.type ? same : end;
    case nested:
        if (line.indent >= opener.indent) return nested;
        return line.type == Type::plain ? lazy : end;
    case lazy:
        if (line.type == Type::plain) return lazy;
        if ((isText && line.type == Type::quote) || line.indent < opener.indent) return end;
        if (line.indent > opener.indent) return nested;
        if (line.type == opener.type) return same;
        if (seenBlank || !isList(line.type)) return end;
        if (isText) return needsBlankLine ? lazy : end;
        // A list may go on with another marker.
        return isList(opener.type) && (line.type == Type::bulletList) != (opener.type == Type::bulletList)
                   ? same
                   : end;
    case end:
        break;
    }
    return end;
}

MarkdownParseResult MarkdownParser::buildBlocks(MarkdownNode& parent, int first, int last) const
{
    MarkdownParseResult result;
    for (int i = first; i <= last && !stopsAt(result); ++i) {
        const Line& line = lines_[static_cast<std::size_t>(i)];
        if (line.type == Type::blank) continue;
        const int end = std::min(blockEnd(i), last);
        MarkdownNode node{line.type, {}, i, {}, line.number};
        if (line.type == Type::plain)
            node = buildText(i, end);
        else if (line.type == Type::quote)
            result.merge(buildQuote(node, i, end));
        else if (isList(line.type))
            result.merge(buildList(node, i, end));
        else
            node.text = line.text;
        parent.children.push_back(std::move(node));
        i = end;
    }
    if (parent.children.size() > 1) {
        for (MarkdownNode& child : parent.children)
            if (child.type == Type::plain && child.line >= 0)
                child.type = Type::paragraph; // not an item's own
    }
    return result;
}

MarkdownNode MarkdownParser::buildText(int first, int last) const
{
    MarkdownNode node{Type::plain, lines_[static_cast<std::size_t>(first)].text, first};
    for (int i = first + 1; i <= last; ++i) {
        const Line& line = lines_[static_cast<std::size_t>(i)];
        if (line.type == Type::blank)
            node.type = Type::paragraph;
        else if (!line.text.empty())
            joinLine(node.text, settings_.joinChar, line.type == Type::plain ? line.text : line.raw);
    }
    return node;
}

MarkdownParseResult MarkdownParser::buildList(MarkdownNode& list, int first, int last) const
{
    const Line& opener = lines_[static_cast<std::size_t>(first)];
    std::vector<int> starts;
    int blanks = 0, trailing = 0;
    for (int i = first; i <= last; ++i) {
        const Line& line = lines_[static_cast<std::size_t>(i)];
        trailing = line.type == Type::blank ? trailing + 1 : 0;
        blanks += line.type == Type::blank;
        if (line.indent == opener.indent && (line.type == opener.type || (isList(line.type) && blanks == 0)))
            starts.push_back(i);
    }
    blanks -= trailing; // the ones behind the list say nothing about it
    const int items = static_cast<int>(starts.size());
    const Type textType = blanks > 0 && blanks >= items - 1 ? Type::paragraph : Type::plain;
    starts.push_back(last + 1);

    MarkdownParseResult result;
    for (std::size_t item = 0; item + 1 < starts.size() && !stopsAt(result); ++item) {
        MarkdownNode text{textType, lines_[static_cast<std::size_t>(starts[item])].text};
        int next = starts[item] + 1;
        for (; next < starts[item + 1]; ++next) {
            const Line& line = lines_[static_cast<std::size_t>(next)];
            if (line.type != Type::plain) break;
            joinLine(text.text, settings_.joinChar, line.text);
        }
        MarkdownNode node{Type::listItem, {}, starts[item], {std::move(text)}};
        result.merge(buildBlocks(node, next, starts[item + 1] - 1));
        list.children.push_back(std::move(node));
    }
    return result;
}

MarkdownParseResult MarkdownParser::buildQuote(MarkdownNode& quote, int first, int last) const
{
    std::string body;
    for (int i = first; i <= last; ++i) {
        const Line& line = lines_[static_cast<std::size_t>(i)];
        body +=
            (line.type == Type::quote ? line.text : line.raw) + "\n"; // without '>' the marker is the text's
    }
    if (quoteDepth_ == deepestQuote) {
        quote.children.push_back({Type::plain, std::move(body), first});
        return {};
    }
    MarkdownParser inner(settings_);
    inner.settings_.flags &= ~MarkdownParseSettings::listNeedsBlankLine;
    inner.settings_.spacesPerLevel = 2;
    inner.quoteDepth_ = quoteDepth_ + 1;
    MarkdownParseResult result = inner.parseBlocks(body);
    quote.children = std::move(inner.root_.front().children);
    if (result.line >= 0) result.line += first;
    return result;
}

namespace {

void walk(const MarkdownNode& node, ZGMTranslator& translator)
{
    const auto content = [&] {
        if (!node.text.empty()) translator.appendText(node.text.c_str());
        for (const MarkdownNode& child : node.children)
            walk(child, translator);
    };
    const auto within = [&](void (ZGMTranslator::*begin)(), void (ZGMTranslator::*end)()) {
        (translator.*begin)();
        content();
        (translator.*end)();
    };
    switch (node.type) {
    case Type::document:
        return within(&ZGMTranslator::beginDocument, &ZGMTranslator::endDocument);
    case Type::paragraph:
        return within(&ZGMTranslator::beginParagraph, &ZGMTranslator::endParagraph);
    case Type::bold:
        return within(&ZGMTranslator::beginBold, &ZGMTranslator::endBold);
    case Type::italic:
        return within(&ZGMTranslator::beginItalic, &ZGMTranslator::endItalic);
    case Type::listItem:
        return within(&ZGMTranslator::beginListItem, &ZGMTranslator::endListItem);
    case Type::quote:
        return within(&ZGMTranslator::beginQuote, &ZGMTranslator::endQuote);
    case Type::compound:
        return within(&ZGMTranslator::beginCompound, &ZGMTranslator::endCompound);
    case Type::bulletList:
    case Type::numberedList:
    case Type::letterList: {
        const auto kind = static_cast<ZGMTranslator::ListKind>(static_cast<int>(node.type) -
                                                               static_cast<int>(Type::bulletList));
        translator.beginList(kind, node.number);
        content();
        return translator.endList(kind);
    }
    case Type::blank:
    case Type::plain:
        return content();
    default:
        translator.beginHeading(levelOf(node.type));
        content();
        translator.endHeading(levelOf(node.type));
    }
}

} // namespace

void MarkdownParser::translate(ZGMTranslator& translator) const
{
    if (!root_.empty()) walk(root_.front(), translator);
}

void translateMarkdown(const std::string& text, ZGMTranslator& translator)
{
    MarkdownParser parser;
    parser.parse(text.c_str());
    parser.translate(translator);
}
