#include "installer/engine/program_words.h"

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
