#include "installer/system/program_words.h"

#include "installer/variables/variable_manager.h"
#include "installer/variables/variable_references.h"

#include <algorithm>

std::vector<std::string> splitArguments(std::string_view line)
{
    std::vector<std::string> words;
    std::string word;
    bool isWord = false, isQuoted = false;
    for (std::size_t i = 0; i < line.size(); ++i) {
        const std::size_t end = std::min(line.find_first_not_of('\\', i), line.size());
        const std::size_t slashes = end - i;
        if (slashes > 0 && end < line.size() && line[end] == '"') {
            word.append(slashes / 2, '\\');
            isWord = true;
            i = end;
            if (slashes % 2 == 1) {
                word += '"';
                continue;
            }
        } else if (slashes > 0) {
            word.append(slashes, '\\');
            isWord = true;
            i = end - 1;
            continue;
        }
        const char c = line[i];
        if (c == '"') {
            if (isQuoted && i + 1 < line.size() && line[i + 1] == '"')
                word += line[++i];
            else
                isQuoted = !isQuoted;
            isWord = true;
        } else if (!isQuoted && (c == ' ' || c == '\t')) {
            if (isWord) words.push_back(std::move(word));
            word.clear();
            isWord = false;
        } else {
            word += c;
            isWord = true;
        }
    }
    if (isWord) words.push_back(std::move(word));
    return words;
}

namespace {

bool endsInQuotes(std::string_view line)
{
    bool isQuoted = false;
    std::size_t slashes = 0;
    for (std::size_t i = 0; i < line.size(); ++i) {
        const bool isQuote = line[i] == '"' && slashes % 2 == 0;
        slashes = line[i] == '\\' ? slashes + 1 : 0;
        if (!isQuote) continue;
        if (isQuoted && i + 1 < line.size() && line[i + 1] == '"')
            ++i;
        else
            isQuoted = !isQuoted;
    }
    return isQuoted;
}

} // namespace

std::string expandArguments(VariableManager& variables, const char* line)
{
    std::string whole, outline; // in the outline, an x stands for each character that means itself
    std::string_view rest = line ? line : "", before, name;
    std::string value;
    while (takeBracketName(rest, before, name)) {
        whole += before;
        outline += before;
        variables.expand(("[" + std::string(name) + "]").c_str(), value);
        whole += value;
        outline += endsInQuotes(outline) ? std::string(value.size(), 'x') : value;
    }
    whole += before;
    outline += before;

    // From the end, since a backslash counts by what follows it.
    enum { nothing, quote, literalQuote } behind = nothing;
    std::string reversed;
    for (std::size_t i = whole.size(); i-- > 0;) {
        const char c = whole[i];
        const bool isLiteral = outline[i] != c;
        reversed += c;
        if (c == '"') {
            behind = isLiteral ? literalQuote : quote;
            if (isLiteral) reversed += '\\';
        } else if (c != '\\') {
            behind = nothing;
        } else if (behind == literalQuote || (isLiteral && behind == quote)) {
            reversed += c;
        }
    }
    return {reversed.rbegin(), reversed.rend()};
}
