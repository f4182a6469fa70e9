#include "installer/markup/plain_text_translator.h"

#include "installer/markup/text_width.h"

namespace {

// Words that are too long come in pieces.
std::vector<std::string_view> splitWords(std::string_view text, int longest)
{
    std::vector<std::string_view> words;
    while (!text.empty()) {
        std::size_t end = 0;
        int width = 0;
        for (; end < text.size() && text[end] != ' ' && text[end] != '\n'; ++end) {
            width = textWidth(text.substr(0, end + 1));
            if (width > longest) break;
        }
        if (end > 0) words.push_back(text.substr(0, end));
        text.remove_prefix(width > longest ? end : std::min(end + 1, text.size()));
    }
    return words;
}

} // namespace

void InstallerPlainTextTranslator::end()
{
    if (--open_ > 0) return;
    writeText(block_);
    block_.clear();
}

void InstallerPlainTextTranslator::appendText(const char* text)
{
    if (open_ > 0)
        block_ += text;
    else
        writeText(text);
}

void InstallerPlainTextTranslator::endHeading(int)
{
    end();
    output_ += "\n\n";
}

void InstallerPlainTextTranslator::endParagraph()
{
    end();
    output_ += '\n';
}

void InstallerPlainTextTranslator::beginList(ListKind kind, int first)
{
    startLine();
    lists_.open(kind, first);
}

void InstallerPlainTextTranslator::endList(ListKind)
{
    lists_.close();
    followsList_ = true;
}

void InstallerPlainTextTranslator::beginListItem()
{
    startLine();
    output_.append(static_cast<std::size_t>((lists_.depth() - 1) * options_.indentWidth),
                   options_.indentChar);
    output_ += lists_.next();
    followsPrefix_ = true;
}

void InstallerPlainTextTranslator::endListItem()
{
    if (!followsList_) output_ += '\n'; // whose last item has ended the line
    followsPrefix_ = followsList_ = false;
}

// Outside of lists a blank line comes first.
void InstallerPlainTextTranslator::startLine()
{
    if (output_.empty()) return;
    if (!output_.ends_with('\n')) output_ += '\n';
    if (lists_.depth() == 0 && !output_.ends_with("\n\n")) output_ += '\n';
}

void InstallerPlainTextTranslator::writeText(std::string_view text)
{
    if (text.empty()) return;
    if (!followsPrefix_) startLine();
    if (options_.lineWidth <= 0) {
        output_ += text;
    } else {
        int indent = 0;
        if (lists_.depth() > 0)
            indent = (lists_.depth() - 1) * options_.indentWidth + textWidth(lists_.current());
        wrapText(text, std::min(indent, options_.lineWidth / 2));
    }
    followsPrefix_ = followsList_ = false;
}

void InstallerPlainTextTranslator::wrapText(std::string_view text, int indent)
{
    const auto indentLine = [&] {
        if (!followsPrefix_) output_.append(static_cast<std::size_t>(indent), options_.indentChar);
        followsPrefix_ = false;
    };
    const int room = options_.lineWidth - indent;
    if (textWidth(text) <= room) {
        indentLine();
        output_ += text;
        output_ += '\n';
        return;
    }
    const std::vector<std::string_view> words = splitWords(text, room);
    for (std::size_t first = 0; first < words.size();) {
        std::size_t last = first; // the one behind the line
        int width = 0;            // with a space behind each word
        for (; last < words.size(); ++last) {
            const int added = textWidth(words[last]) + 1;
            if (last > first && width + added > room) break;
            width += added;
        }
        const auto count = static_cast<int>(last - first);
        int slack = last < words.size() ? std::max(room - width, 0) : 0;
        if (slack > count) slack = 0; // before a long word the others would stand far apart
        indentLine();
        for (int i = 0; i < count; ++i) {
            if (i > 0)
                output_.append(static_cast<std::size_t>(slack / count + (i <= slack % count) + 1), ' ');
            output_ += words[first + static_cast<std::size_t>(i)];
        }
        output_ += '\n';
        first = last;
    }
}
