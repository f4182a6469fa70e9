/*
 * Holds one store in memory as a sorted map from full key paths to sorted maps of values, and
 * turns it into lines of text and back. A store is filled by read(), changed by apply() and
 * written out by text(); is_blank() tells whether anything in it is worth keeping. Both maps
 * compare by registry_order, so names that differ only in ASCII case are the same entry. Nothing
 * here touches files: errors come back as errno numbers, or as false from read().
 */
#include "platform/registry_tree.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <optional>

namespace platform {

namespace {

// How a value of each type is written behind its "name"=; all others are hex(TYPE):0a0b0c.
constexpr std::string_view expandable_mark = "expand:";
constexpr std::string_view number_mark = "dword:";
constexpr std::string_view large_number_mark = "qword:";

using namespace std::string_view_literals;
// Goes with `escapes` position by position: the newline at index 2 is written as \n. The two must
// stay equally long and in the same order. Without the sv suffix the text would end before its
// zero byte.
constexpr std::string_view escaped = "\\\"\n\r\0"sv;
constexpr std::string_view escapes = "\\\"nr0";

int rank(char c)
{
    // Below even a zero byte, which ranks 0. By plain character codes "a b" would come between "a"
    // and "a\b", as a space is less than a backslash.
    if (c == '\\') return -1;
    return static_cast<unsigned char>(c >= 'a' && c <= 'z' ? c - 'a' + 'A' : c);
}

std::string quoted(std::string_view text)
{
    std::string line = "\"";
    for (const char c : text) {
        const std::size_t escape = escaped.find(c);
        if (escape == escaped.npos) {
            line += c;
        } else {
            line += '\\';
            line += escapes[escape];
        }
    }
    return line + '"';
}

// Takes a quoted text off the line's beginning.
std::optional<std::string> take_quoted(std::string_view& line)
{
    // The line is shortened only on success. A missing quote at either end or an unknown escape
    // gives nullopt and leaves it as it was.
    if (!line.starts_with('"')) return std::nullopt;
    std::string text;
    for (std::size_t i = 1; i < line.size(); i++) {
        if (line[i] == '"') {
            line.remove_prefix(i + 1);
            return text;
        }
        if (line[i] != '\\') {
            text += line[i];
            continue;
        }
        // Steps onto the character behind the backslash. A backslash at the very end has none and
        // is refused like an unknown escape.
        const std::size_t escape = ++i < line.size() ? escapes.find(line[i]) : escapes.npos;
        if (escape == escapes.npos) return std::nullopt;
        text += escaped[escape];
    }
    return std::nullopt;
}

std::string hexadecimal(std::string_view bytes)
{
    constexpr char digits[] = "0123456789abcdef";
    std::string text;
    // Unsigned, or a byte from 0x80 up could be negative and index outside the digits. 0xff gives
    // 15 and 15, "ff".
    for (const unsigned char byte : bytes) {
        text += digits[byte >> 4];
        text += digits[byte & 15];
    }
    return text;
}

std::optional<std::string> take_hexadecimal(std::string_view digits)
{
    if (digits.size() % 2 != 0) return std::nullopt;
    std::string bytes;
    for (std::size_t i = 0; i < digits.size(); i += 2) {
        unsigned char byte = 0;
        // Both digits must be used up: in "1g" the conversion succeeds but stops after the 1, and
        // only the pointer shows it.
        if (std::from_chars(&digits[i], &digits[i] + 2, byte, 16).ptr != &digits[i] + 2) return std::nullopt;
        bytes += static_cast<char>(byte);
    }
    return bytes;
}

// People write the highest digit first.
std::string reversed(std::string bytes)
{
    std::reverse(bytes.begin(), bytes.end());
    return bytes;
}

std::string value_text(const registry_value& value)
{
    if (value.type == registry_value::text) return quoted(value.data);
    if (value.type == registry_value::expandable_text)
        return std::string(expandable_mark) + quoted(value.data);
    // The bytes 05 00 00 00 become dword:00000005. A number of another length falls through to the
    // hex form, which keeps its type and all its bytes.
    if (value.type == registry_value::number && value.data.size() == 4)
        return std::string(number_mark) + hexadecimal(reversed(value.data));
    if (value.type == registry_value::large_number && value.data.size() == 8)
        return std::string(large_number_mark) + hexadecimal(reversed(value.data));
    return "hex(" + std::to_string(value.type) + "):" + hexadecimal(value.data);
}

bool take(std::string_view& line, std::string_view mark)
{
    if (!line.starts_with(mark)) return false;
    line.remove_prefix(mark.size());
    return true;
}

std::optional<registry_value> read_value(std::string_view line)
{
    registry_value value;
    std::optional<std::string> data;
    if (take(line, number_mark)) {
        value.type = registry_value::number;
        if ((data = take_hexadecimal(line))) data = reversed(*data);
        if (data && data->size() != 4) return std::nullopt;
    } else if (take(line, large_number_mark)) {
        value.type = registry_value::large_number;
        if ((data = take_hexadecimal(line))) data = reversed(*data);
        if (data && data->size() != 8) return std::nullopt;
    } else if (take(line, "hex(")) {
        // Reads the type and moves past its digits. With none, as in "hex():", ec is set and the
        // value is refused.
        const auto number = std::from_chars(line.data(), line.data() + line.size(), value.type);
        line.remove_prefix(static_cast<std::size_t>(number.ptr - line.data()));
        if (number.ec != std::errc() || !take(line, "):")) return std::nullopt;
        data = take_hexadecimal(line);
    } else {
        value.type = take(line, expandable_mark) ? registry_value::expandable_text : registry_value::text;
        data = take_quoted(line);
        // Anything behind the closing quote makes the line invalid. The digit forms need no such
        // check, since they take the whole rest as digits.
        if (!line.empty()) return std::nullopt;
    }
    if (!data) return std::nullopt;
    value.data = std::move(*data);
    return value;
}

} // namespace

bool registry_order::operator()(std::string_view a, std::string_view b) const
{
    return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(),
                                        [](char x, char y) { return rank(x) < rank(y); });
}

std::string registry_tree::text() const
{
    std::string text =
        "; Settings of installed products. Programs write this file anew: comments get lost.\n";
    for (const auto& [path, values] : keys_) {
        text += "\n[" + path + "]\n";
        for (const auto& [name, value] : values)
            text += quoted(name) + '=' + value_text(value) + '\n';
    }
    return text;
}

bool registry_tree::read(std::string_view text)
{
    keys_.clear();
    // The key that value lines belong to; null until the first heading, so a value before it is
    // refused. Keys added later don't move it, as map nodes stay in place.
    values* key = nullptr;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find('\n'), text.size());
        std::string_view line = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        if (line.ends_with('\r')) line.remove_suffix(1);
        if (line.empty() || line[0] == ';') continue;

        if (line.size() > 2 && line.front() == '[' && line.back() == ']') {
            const std::string_view path = line.substr(1, line.size() - 2);
            // Adds parents that the file doesn't name. A heading that comes twice continues the
            // same key, and of two values with one name the later wins.
            create(path);
            key = &keys_.find(path)->second;
            continue;
        }
        const std::optional<std::string> name = take_quoted(line);
        if (!key || !name || !take(line, "=")) return false;
        std::optional<registry_value> value = read_value(line);
        if (!value) return false;
        key->insert_or_assign(*name, std::move(*value));
    }
    return true;
}

const registry_tree::values* registry_tree::find(std::string_view path) const
{
    const auto key = keys_.find(path);
    return key == keys_.end() ? nullptr : &key->second;
}

std::vector<std::string> registry_tree::keys_below(std::string_view path) const
{
    std::vector<std::string> names;
    const std::string prefix = std::string(path) + '\\';
    const registry_order before;
    // With a, a\b, a\b\c and ab in the tree, "a\" starts at a\b, takes b, skips b\c as too deep
    // and stops at ab. A missing key gives an empty list, just like one that holds no keys.
    for (auto key = keys_.lower_bound(prefix); key != keys_.end(); ++key) {
        const std::string_view found = key->first;
        // Equal to the prefix as far as that goes: neither comes before the other.
        if (before(prefix, found.substr(0, prefix.size()))) break;
        const std::string_view name = found.substr(prefix.size());
        if (name.find('\\') == name.npos) names.emplace_back(name);
    }
    return names;
}

bool registry_tree::is_blank() const
{
    constexpr std::string_view usual[] = {
        R"(HKEY_LOCAL_MACHINE\SYSTEM\CurrentControlSet\Control\Session Manager\Environment\)",
        R"(HKEY_LOCAL_MACHINE\Software\Microsoft\Windows\CurrentVersion\Uninstall\)",
        R"(HKEY_CURRENT_USER\Software\Microsoft\Windows\CurrentVersion\Uninstall\)",
        R"(HKEY_CURRENT_USER\Environment\)",
    };
    const registry_order before;
    return std::ranges::all_of(keys_, [&](const auto& key) {
        // The separator makes only whole names match: "Soft" isn't taken for the beginning of
        // "Software".
        const std::string path = key.first + '\\';
        const auto means_nothing = [](const auto& value) { return value.second.data.empty(); };
        return std::ranges::all_of(key.second, means_nothing) &&
               std::ranges::any_of(usual, [&](std::string_view longer) {
                   // A key passes when it is one of these places or lies on the way to one. A key
                   // below them is longer than the cut text and never equal to it, so a product's
                   // key counts even when it is empty.
                   const std::string_view start = longer.substr(0, path.size());
                   return !before(path, start) && !before(start, path);
               });
    });
}

int registry_tree::create(std::string_view path)
{
    int created = 0;
    // In an empty tree, HKEY_LOCAL_MACHINE\Software\Zantor adds the root, Software and Zantor in
    // turn and returns 2. Keys that exist keep their values and spelling.
    for (std::size_t end = 0; end < path.size();) {
        const bool root = end == 0; // exists from the start, whether the file names it or not
        end = std::min(path.find('\\', end + 1), path.size());
        created += keys_.try_emplace(std::string(path.substr(0, end))).second && !root;
    }
    return created;
}

int registry_tree::apply(const registry_change& change, int* created)
{
    if (change.what == registry_change::create_key) {
        // Paths are written without escapes, so a line break in one would split its heading. The
        // test for c >= 0 lets UTF-8 bytes pass where char is signed.
        if (std::any_of(change.path.begin(), change.path.end(), [](char c) { return c >= 0 && c < ' '; }))
            return EINVAL;
        const int count = create(change.path);
        if (created) *created = count;
        return 0;
    }
    const bool root = change.path.find('\\') == change.path.npos;
    // The root may be missing from the map although it counts as existing, so it is added before
    // the search.
    if (root) create(change.path);
    const auto key = keys_.find(change.path);
    if (key == keys_.end()) return ENOENT;
    if (change.what == registry_change::set_value) {
        key->second.insert_or_assign(change.name, change.value);
    } else if (change.what == registry_change::delete_value) {
        const auto value = key->second.find(change.name);
        if (value == key->second.end()) return ENOENT;
        key->second.erase(value);
    } else {
        if (root) return EPERM;
        // Only keys below stand in the way; the key's own values go with it.
        if (!keys_below(change.path).empty()) return ENOTEMPTY;
        keys_.erase(key);
    }
    return 0;
}

std::string full_registry_path(const registry_key& key)
{
    // Indexed by the number of the root, so the order must follow registry_root.
    constexpr const char* names[] = {"HKEY_LOCAL_MACHINE", "HKEY_CURRENT_USER", "HKEY_CLASSES_ROOT",
                                     "HKEY_USERS", "HKEY_CURRENT_USER"};
    std::string path = names[static_cast<int>(key.root)];
    if (key.view_32) path += " (32-bit)";
    path += '\\';
    // The path already ends in a separator here, so leading ones are dropped as well as doubled
    // ones. At most one is left at the end for the next line to remove; an empty key path gives
    // the bare root.
    for (const char c : key.path)
        if (c != '\\' || path.back() != '\\') path += c;
    if (path.back() == '\\') path.pop_back();
    return path;
}

} // namespace platform
