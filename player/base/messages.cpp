#include "player/base/messages.h"

#include "player/base/exceptions.h"
#include "player/base/streams.h"
#include "player/base/text.h"

#include <functional>
#include <map>

namespace {

using message_table = std::map<std::string, std::u16string, std::less<>>;

message_table& messages()
{
    static message_table table;
    return table;
}

bool is_letter(char c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

void add_line(std::string_view line)
{
    if (line.empty() || !is_letter(line.front())) return;
    if (line.back() == '\r') line.remove_suffix(1);
    const std::size_t equals = line.find('=');
    if (equals == line.npos) return;
    messages().insert_or_assign(std::string(line.substr(0, equals)), utf8_to_wide(line.substr(equals + 1)));
}

// What was read before a failure counts.
std::string read_text(const std::string& path)
{
    std::string text;
    try {
        io::file file(path, "rb");
        char part[16384];
        while (const std::int64_t size = file.read(part, sizeof part))
            text.append(part, static_cast<std::size_t>(size));
    } catch (const io::exception&) {
    }
    return text;
}

} // namespace

void load_message_file(const std::string& path)
{
    const std::string text = read_text(path);
    std::string_view rest = text;
    if (rest.starts_with("\xEF\xBB\xBF")) rest.remove_prefix(3);
    while (!rest.empty()) {
        const std::size_t length = rest.find('\n');
        add_line(rest.substr(0, length));
        rest.remove_prefix(length == rest.npos ? rest.size() : length + 1);
    }
}

std::u16string translate(std::string_view key)
{
    const auto found = messages().find(key);
    return found == messages().end() ? widen_latin1(key) : found->second;
}
