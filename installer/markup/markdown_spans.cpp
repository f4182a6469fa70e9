#include "installer/markup/markdown_parser.h"
#include "utility/ascii.h"
#include "utility/edit_text.h"

#include <algorithm>
#include <iterator>

using Type = MarkdownNodeType;

namespace {

// More marks than these are a line to write on.
constexpr std::size_t longestRun = 3;

// A character, or a backslash with the one behind it.
std::size_t unitAt(std::string_view text, std::size_t at)
{
    return text[at] == '\\' && at + 1 < text.size() ? 2 : 1;
}

std::size_t runAt(std::string_view text, std::size_t at)
{
    std::size_t end = at;
    while (end < text.size() && text[end] == text[at])
        ++end;
    return end - at;
}

bool isWordCharacter(char c)
{
    return TUtils::isLetter(c) || TUtils::isDigit(c) || static_cast<unsigned char>(c) >= 0x80;
}

// Within a word, as in MY_LICENSE_SERVER.
bool isUnderscoreInWord(std::string_view text, std::size_t start, std::size_t end)
{
    return text[start] == '_' && start > 0 && end < text.size() && isWordCharacter(text[start - 1]) &&
           isWordCharacter(text[end]);
}

bool isGap(char c)
{
    return c == ' ' || c == '\t';
}

bool canOpen(std::string_view text, std::size_t start, std::size_t end)
{
    return end < text.size() && !isGap(text[end]) && !isUnderscoreInWord(text, start, end);
}

bool canClose(std::string_view text, std::size_t start, std::size_t end)
{
    return !isGap(text[start - 1]) && !isUnderscoreInWord(text, start, end);
}

struct SpanSplitter {
    std::string_view text;
    std::size_t at = 0;
    std::string pending = {};
    std::vector<MarkdownNode> pieces = {};

    void split(int line);
    bool takeSpan(std::size_t run, int line);
    void take(std::size_t count)
    {
        pending += text.substr(at, count);
        at += count;
    }
    void endPlain(int line)
    {
        if (!pending.empty()) pieces.push_back({Type::plain, std::move(pending), line});
        pending.clear();
    }
};

void SpanSplitter::split(int line)
{
    while (at < text.size()) {
        const std::size_t run = text[at] == '*' || text[at] == '_' ? runAt(text, at) : 0;
        if (run == 0 || run > longestRun)
            take(std::max(run, unitAt(text, at)));
        else if (!takeSpan(run, line))
            take(run);
        else if (at < text.size())
            take(unitAt(text, at)); // a span never follows another directly
    }
    endPlain(line);
}

// Italic text stands between single marks, bold text between double ones, and three are for both. A span that
// nobody closes is plain text, with all that follows.
bool SpanSplitter::takeSpan(std::size_t run, int line)
{
    if (!canOpen(text, at, at + run)) return false;
    const char mark = text[at];
    const std::size_t length = run == 2 ? 2 : 1, start = at + length;
    for (std::size_t i = start; i < text.size();) {
        if (text[i] != mark) {
            i += unitAt(text, i);
            continue;
        }
        const std::size_t end = i + runAt(text, i);
        if ((end - i != length && end - i != longestRun) || !canClose(text, i, end)) {
            i = end;
            continue;
        }
        endPlain(line);
        const Type type = length == 1 ? Type::italic : Type::bold;
        pieces.push_back({type, std::string(text.substr(start, end - length - start)), line});
        at = end;
        return true;
    }
    take(text.size() - at);
    return true;
}

void unescape(std::string& text)
{
    TUtils::editText(text,
                     [](char* c) { return TUtils::unescape(c, '\\', "!\"#$%&'()*+,-./:;<=>?@[\\]^_`{|}~"); });
}

int countMarks(std::string_view text, char mark)
{
    int count = 0;
    for (std::size_t i = 0; i < text.size(); i += unitAt(text, i))
        count += text[i] == mark;
    return count;
}

MarkdownParseResult splitText(MarkdownNode& node)
{
    if (countMarks(node.text, '*') < 2 && countMarks(node.text, '_') < 2) {
        unescape(node.text);
        return {};
    }
    SpanSplitter splitter{node.text};
    splitter.split(node.line);
    std::vector<MarkdownNode>& pieces = splitter.pieces;
    if (pieces.size() == 1 && pieces.front().type == Type::plain) {
        unescape(node.text);
        return {MarkdownParseResult::unresolvedMarkup, node.line + 1, 0};
    }
    if (pieces.size() == 1 && node.type == Type::plain) {
        node.type = pieces.front().type;
        node.text = std::move(pieces.front().text);
        return splitText(node);
    }
    node.text.clear();
    std::move(pieces.begin(), pieces.end(), std::back_inserter(node.children));
    if (node.type == Type::plain) node.type = Type::compound;
    return {};
}

} // namespace

MarkdownParseResult splitSpans(MarkdownNode& node)
{
    MarkdownParseResult result;
    if (!node.text.empty()) result = splitText(node);
    for (MarkdownNode& child : node.children)
        result.merge(splitSpans(child));
    return result;
}
