#include "player/shell/key_definitions.h"

#include "player/base/text_lines.h"
#include "player/commands/key_bindings.h"
#include "player/shell/command_words.h"

void load_key_definitions(const std::string& path)
{
    for (const std::string& line : read_text_lines(path)) {
        std::vector<std::string> words = split_command_words(line);
        if (words.empty()) continue;
        const int key = parse_key_combination(words.front());
        words.erase(words.begin());
        for (std::string& word : words)
            if (word.starts_with("--")) word.erase(0, 2);
        bind_key(key, words);
    }
}
