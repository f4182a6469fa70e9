#include "utility/ini_file.h"

#include "platform/file.h"
#include "platform/replace_file.h"
#include "utility/ascii.h"
#include "utility/text_buffer.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <optional>
#include <string>
#include <vector>

namespace TUtils {

namespace {

enum class kind { other, section, key };

struct line {
    std::string text;
    std::string end; // "\n", "\r\n", or nothing at the end of the file
};

struct meaning {
    kind is = kind::other;
    std::string_view name;
    std::string_view value;
};

meaning meaning_of(const line& one)
{
    constexpr std::string_view byte_order_mark = "\xef\xbb\xbf"; // before the file's first line
    std::string_view text = one.text;
    if (text.starts_with(byte_order_mark)) text.remove_prefix(byte_order_mark.size());
    if (text.starts_with(';')) return {};
    const std::size_t bracket = text.find(']');
    if (text.starts_with('[') && bracket != text.npos)
        return {kind::section, text.substr(1, bracket - 1), {}};
    const std::size_t equals = text.find('=');
    if (equals != text.npos) return {kind::key, text.substr(0, equals), text.substr(equals + 1)};
    return {};
}

// The open file goes on in the one that write_lines() makes.
int read_lines(const char* path, std::vector<line>& lines, platform::file& file)
{
    std::string text;
    int error = file.open_ordinary(path, platform::open_mode::read);
    if (error == 0) error = file.read_whole(text);
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t feed = text.find('\n', at);
        const std::size_t next = feed == text.npos ? text.size() : feed + 1;
        std::size_t end = feed == text.npos ? next : feed;
        if (end < next && end > at && text[end - 1] == '\r') --end;
        lines.push_back({text.substr(at, end - at), text.substr(end, next - end)});
        at = next;
    }
    return error;
}

bool write_lines(const char* path, const std::vector<line>& lines, const platform::file& old)
{
    std::string text;
    for (const line& one : lines)
        text += one.text + one.end;
    return platform::replace_file(path, text, old.is_open() ? &old : nullptr) == 0;
}

// A last line without an end passes that on to the line that becomes the last, so that taking a line out
// again gives the old bytes.
void insert_line(std::vector<line>& lines, std::size_t at, std::string text)
{
    std::string end = lines.empty() ? "\n" : lines[at > 0 ? at - 1 : 0].end;
    if (end.empty()) lines[at - 1].end = lines[0].end.empty() ? "\n" : lines[0].end;
    lines.insert(lines.begin() + static_cast<std::ptrdiff_t>(at), {std::move(text), std::move(end)});
}

void remove_line(std::vector<line>& lines, std::size_t at)
{
    if (at > 0 && lines[at].end.empty()) lines[at - 1].end.clear();
    lines.erase(lines.begin() + static_cast<std::ptrdiff_t>(at));
}

// How the file spells the section that is meant; the name itself when the file has none.
std::string spelling_of(const std::vector<line>& lines, std::string_view section)
{
    std::optional<std::string> similar;
    for (const line& one : lines) {
        const meaning found = meaning_of(one);
        if (found.is != kind::section || !sameIgnoringCase(found.name, section)) continue;
        if (found.name == section) return std::string(section);
        if (!similar) similar = found.name;
    }
    return similar.value_or(std::string(section));
}

std::string_view without_blanks(std::string_view text)
{
    constexpr std::string_view blanks = " \t";
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    return text.substr(0, text.find_last_not_of(blanks) + 1);
}

// How the section spells the key that is meant. Many programs write "key = value" and take a second line of
// the same key for an error.
std::string key_spelling_of(const std::vector<line>& lines, std::string_view section, std::string_view key)
{
    std::optional<std::string> similar;
    bool inside = false;
    for (const line& one : lines) {
        const meaning found = meaning_of(one);
        if (found.is == kind::section) inside = found.name == section;
        if (!inside || found.is != kind::key) continue;
        if (found.name == key) return std::string(key);
        if (!similar && without_blanks(found.name) == without_blanks(key)) similar = found.name;
    }
    return similar.value_or(std::string(key));
}

// What stands before the value in a line whose key has blanks around it.
std::string_view start_of(const line& one)
{
    const std::string_view text = one.text;
    return text.substr(0, std::min(text.find_first_not_of(" \t", text.find('=') + 1), text.size()));
}

void remove_section(std::vector<line>& lines, const std::string& section)
{
    bool inside = false;
    for (std::size_t i = 0; i < lines.size();) {
        const meaning found = meaning_of(lines[i]);
        if (found.is == kind::section) inside = found.name == section;
        if (inside && found.is != kind::other)
            remove_line(lines, i);
        else
            ++i;
    }
}

void change_key(std::vector<line>& lines, const std::string& section, std::string_view name,
                const char* value, const char* beforeKey)
{
    const std::string key = key_spelling_of(lines, section, name);
    const std::string before_key = beforeKey ? key_spelling_of(lines, section, beforeKey) : "";
    const std::string text = value ? value : "", changed = std::string(name) + "=" + text;
    std::optional<std::size_t> end;    // behind the last key of the first such section
    std::optional<std::size_t> before; // the last key called `beforeKey`
    bool inside = false;
    bool first = false;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const meaning found = meaning_of(lines[i]);
        if (found.is == kind::section) {
            inside = found.name == section;
            first = inside && !end;
        }
        if (!inside || found.is == kind::other) continue;
        if (found.is == kind::key && found.name == key) {
            if (value && !beforeKey) {
                lines[i].text = key == name ? changed : std::string(start_of(lines[i])) + text;
                return;
            }
            remove_line(lines, i--);
            if (!beforeKey) return;
            continue;
        }
        if (found.is == kind::key && beforeKey && found.name == before_key) before = i;
        if (first) end = i + 1;
    }
    if (!value) return;
    if (!end) {
        insert_line(lines, lines.size(), "[" + section + "]");
        end = lines.size();
    }
    insert_line(lines, before.value_or(*end), changed);
}

// A file in UTF-16 would be damaged by lines in UTF-8.
bool is_wide(const std::vector<line>& lines)
{
    return std::any_of(lines.begin(), lines.end(),
                       [](const line& one) { return one.text.find('\0') != one.text.npos; });
}

// A section with a ']' or a key with a '=' would be there under another name.
bool can_be_found(const std::string& section, const std::string& key)
{
    const line first = {"[" + section + "]", ""}, second = {key + "=", ""};
    const meaning in_section = meaning_of(first), in_key = meaning_of(second);
    return in_section.name == section && in_key.is == kind::key && in_key.name == key;
}

bool has_line_break(const char* text)
{
    return text && std::strpbrk(text, "\r\n");
}

// Fills the caller's buffer with texts that each end with a NUL.
class text_list
{
  public:
    text_list(char* out, int size) : out_(out), room_(size - 1) {}

    void add(std::string_view text)
    {
        if (room_ <= (stored_ ? 1 : 0)) return; // a list has no place for a name without a character
        const int stored = copyStringN(out_, std::string(text).c_str(), room_);
        out_ += stored;
        room_ -= stored;
        stored_ += stored;
        *out_ = '\0';
    }
    int stored() const { return stored_; }

  private:
    char* out_;
    int room_; // what is left but for the last NUL
    int stored_ = 0;
};

} // namespace

int readIniValue(const char* path, const char* section, const char* key, const char* defaultValue, char* out,
                 int outSize)
{
    if (!out || outSize < 1) return 0;
    *out = '\0';
    std::vector<line> lines;
    platform::file file;
    if (!path || (key && !section) || outSize < 2 || read_lines(path, lines, file) != 0) return 0;

    text_list found(out, outSize);
    const std::string spelled = spelling_of(lines, section ? section : "");
    const std::string spelled_key = key ? key_spelling_of(lines, spelled, key) : "";
    bool inside = false;
    for (const line& one : lines) {
        const meaning item = meaning_of(one);
        if (item.is == kind::section) {
            inside = item.name == spelled;
            if (!section) found.add(item.name);
        } else if (section && inside && item.is == kind::key) {
            if (!key) found.add(item.name);
            if (key && item.name == spelled_key) {
                found.add(spelled_key == key ? item.value
                                             : std::string_view(one.text).substr(start_of(one).size()));
                return found.stored();
            }
        }
    }
    if (key && defaultValue) found.add(defaultValue);
    return found.stored();
}

bool writeIniValue(const char* path, const char* section, const char* key, const char* value,
                   const char* beforeKey)
{
    // A line break would add lines that nobody asked for.
    if (!path || !section || has_line_break(section) || has_line_break(key) || has_line_break(value))
        return false;
    if (key && value && !can_be_found(section, key)) return false;
    std::vector<line> lines;
    platform::file file;
    const int error = read_lines(path, lines, file);
    if ((error != 0 && error != ENOENT) || is_wide(lines)) return false;
    const std::string spelled = spelling_of(lines, section);
    if (key)
        change_key(lines, spelled, key, value, beforeKey);
    else
        remove_section(lines, spelled);
    return write_lines(path, lines, file);
}

bool removeEmptyIniSection(const char* path, const char* section, bool withFile)
{
    std::vector<line> lines;
    platform::file file;
    if (read_lines(path, lines, file) != 0 || is_wide(lines)) return false;
    const std::string spelled = spelling_of(lines, section);
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const meaning found = meaning_of(lines[i]);
        const bool is_empty = i + 1 == lines.size() || meaning_of(lines[i + 1]).is == kind::section;
        // Something may follow the name: a comment, or the whole file if its line ends are those of old Macs.
        const bool is_bare = without_blanks(lines[i].text).size() == found.name.size() + 2;
        if (found.is != kind::section || found.name != spelled || !is_empty || !is_bare) continue;
        remove_line(lines, i);
        return withFile && lines.empty() ? platform::remove_file(path) == 0 : write_lines(path, lines, file);
    }
    return true;
}

} // namespace TUtils
