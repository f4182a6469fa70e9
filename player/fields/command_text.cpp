#include "player/fields/command_text.h"

#include <utility>

static constexpr std::pair<char, char> escapes[] = {{'\n', 'n'}, {'"', 'q'}, {'\\', '\\'}};

std::string escape_command_text(std::string_view text)
{
    std::string escaped;
    for (char c : text) {
        for (const auto& [character, letter] : escapes) {
            if (c != character) continue;
            escaped += '\\';
            c = letter;
            break;
        }
        escaped += c;
    }
    return escaped;
}

std::string unescape_command_text(std::string_view text)
{
    std::string plain;
    for (std::size_t i = 0; i < text.size(); i++) {
        if (text[i] != '\\') {
            plain += text[i];
            continue;
        }
        if (++i == text.size()) break;
        std::string meaning{'\\', text[i]};
        for (const auto& [character, letter] : escapes)
            if (text[i] == letter) meaning = character;
        plain += meaning;
    }
    return plain;
}
