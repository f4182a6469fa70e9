#include "player/fields/value_list.h"

#include <algorithm>

namespace {

// Where the brace stands that closes the item beginning at `open`; npos when there is none. Braces inside an
// item open after a comma and close before a comma, before another one that closes, or at the end.
std::size_t closing_brace(const std::string& text, std::size_t open)
{
    std::size_t depth = 1;
    for (std::size_t i = open + 1; i < text.size(); i++) {
        if (text.compare(i, 2, ",{") == 0) {
            depth++;
            i++;
        } else if (text[i] == '}') {
            const std::size_t after = std::min(text.find_first_not_of('}', i), text.size());
            if (after == text.size() || text[after] == ',') depth -= std::min(depth, after - i);
            i = after - 1;
            if (depth == 0) return i;
        }
    }
    return std::string::npos;
}

} // namespace

bool split_braced_list(const std::string& text, std::vector<std::string>& items)
{
    items.clear();
    if (text.empty()) return true;
    for (std::size_t begin = 0;;) {
        std::size_t comma;
        if (text[begin] == '{') {
            const std::size_t close = closing_brace(text, begin);
            if (close == std::string::npos) {
                items.push_back(text.substr(begin));
                return true;
            }
            items.push_back(text.substr(begin + 1, close - begin - 1));
            comma = close + 1;
        } else {
            comma = std::min(text.find(',', begin), text.size());
            items.push_back(text.substr(begin, comma - begin));
        }
        if (comma == text.size()) return true;
        begin = comma + 1; // at the end of the text this is the last, empty item
    }
}

std::string quote_list_item(const std::string& item)
{
    const bool braces = item.empty() || item.find(',') != std::string::npos;
    return braces ? "{" + item + "}" : item;
}

std::string join_value_list(const std::vector<std::string>& items)
{
    std::string text;
    for (const std::string& item : items) {
        if (&item != &items.front()) text += ',';
        text += quote_list_item(item);
    }
    return text;
}
