#include "player/shell/command_words.h"

#include <algorithm>
#include <utility>

std::vector<std::string> split_command_words(std::string_view text)
{
    const std::string_view blanks = " \t\n\v\f\r";
    std::vector<std::string> words;
    std::string word;
    bool in_word = false;
    bool quoted = false;
    for (std::size_t at = 0; at < text.size(); at++) {
        const std::size_t backslashes = std::min(text.find_first_not_of('\\', at), text.size()) - at;
        at += backslashes;
        const bool before_quote = at < text.size() && text[at] == '"';
        word.append(before_quote ? backslashes / 2 : backslashes, '\\');
        in_word |= backslashes > 0;
        if (at == text.size()) break;

        if (before_quote && backslashes % 2 == 0) {
            quoted = !quoted;
            in_word = true;
        } else if (quoted || blanks.find(text[at]) == blanks.npos) {
            word += text[at];
            in_word = true;
        } else if (in_word) {
            words.push_back(std::exchange(word, {}));
            in_word = false;
        }
    }
    if (in_word) words.push_back(word);
    return words;
}
