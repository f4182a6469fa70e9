#include "installer/markup/rtf_text_extractor.h"
#include "installer/markup/text_width.h"

#include <vector>

namespace {

constexpr int tabWidth = 8;

struct Token {
    std::string_view text; // a word, or the blanks between two
    int width;
    bool isBlank;
    bool isSpace() const { return text == " "; }
};

std::vector<Token> splitLine(std::string_view line)
{
    std::vector<Token> tokens;
    while (!line.empty()) {
        const bool isBlank = line.front() == ' ' || line.front() == '\t';
        const std::size_t end =
            std::min(isBlank ? line.find_first_not_of(" \t") : line.find_first_of(" \t"), line.size());
        const std::string_view text = line.substr(0, end);
        const auto tabs = static_cast<int>(std::ranges::count(text, '\t'));
        tokens.push_back({text, textWidth(text) + tabs * (tabWidth - 1), isBlank});
        line.remove_prefix(end);
    }
    return tokens;
}

} // namespace

void reflowLine(std::string_view line, int width, std::string& output)
{
    const std::vector<Token> tokens = splitLine(line);
    std::size_t next = 0;
    do {
        if (next < tokens.size() && tokens[next].isSpace()) ++next;
        const std::size_t first = next;
        int used = 0;
        while (next < tokens.size() && used + tokens[next].width <= width)
            used += tokens[next++].width;
        if (next == first && next < tokens.size()) ++next; // a word that no line holds
        const bool isLast = next == tokens.size() || (next + 1 == tokens.size() && tokens[next].isBlank);
        std::size_t end = isLast ? tokens.size() : next;
        if (!isLast && end - first > 1 && tokens[end - 1].isSpace()) used -= tokens[--end].width;

        int gaps = 0, gap = 0, added = 0;
        for (std::size_t i = first; i < end; ++i)
            gaps += tokens[i].isSpace();
        int extra = isLast ? 0 : std::max(width - used, 0);
        if (extra > gaps) extra = 0; // before a long word the others would stand far apart
        for (std::size_t i = first; i < end; ++i) {
            output += tokens[i].text;
            if (!tokens[i].isSpace()) continue;
            const int wanted = ++gap * extra / gaps;
            output.append(static_cast<std::size_t>(wanted - added), ' ');
            added = wanted;
        }
        output += '\n';
        if (isLast) break;
    } while (next < tokens.size());
}
