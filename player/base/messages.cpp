/*
 * Keeps all texts in one table: loading a file puts its lines there, and translating looks keys
 * up. Nothing locks the table.
 */
#include "player/base/messages.h"

#include "player/base/text.h"
#include "player/base/text_lines.h"
#include "utility/ascii.h"

#include <functional>
#include <map>

namespace {

using message_table = std::map<std::string, std::u16string, std::less<>>;

// Made at the first call, so it exists whoever asks first.
message_table& messages()
{
    static message_table table;
    return table;
}

// The first '=' divides the line, so "formula=a=b" has the text "a=b".
void add_line(std::string_view line)
{
    if (line.empty() || !TUtils::isLetter(line.front())) return;
    const std::size_t equals = line.find('=');
    if (equals == line.npos) return;
    messages().insert_or_assign(std::string(line.substr(0, equals)), utf8_to_wide(line.substr(equals + 1)));
}

} // namespace

void load_message_file(const std::string& path)
{
    for (const std::string& line : read_text_lines(path))
        add_line(line);
}

std::u16string translate(std::string_view key)
{
    const auto found = messages().find(key);
    return found == messages().end() ? widen_latin1(key) : found->second;
}
