#include "installer/engine/registry_values.h"

#include "platform/environment.h"
#include "utility/same_text.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <vector>

using platform::registry_key;
using platform::registry_value;
using TUtils::sameIgnoringCase;

namespace {

constexpr struct {
    std::string_view name;
    platform::registry_root root;
} places[] = {
    {"HKEY_CLASSES_ROOT", platform::registry_root::classes},
    {"HKEY_CURRENT_USER", platform::registry_root::user},
    {"HKEY_LOCAL_MACHINE", platform::registry_root::machine},
    {"HKEY_USERS", platform::registry_root::users},
};

std::string unified(std::string_view path)
{
    std::string text;
    for (char c : path) {
        if (c == '/') c = '\\';
        if (c != '\\' || (!text.empty() && text.back() != '\\')) text += c;
    }
    if (text.ends_with('\\')) text.pop_back();
    return text;
}

bool readHex(std::string_view text, std::uint32_t& number)
{
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number, 16);
    return error == std::errc() && end == text.data() + text.size();
}

bool convert(std::string_view type, std::string_view data, registry_value& value)
{
    std::uint32_t number = 0;
    if (type.empty() || sameIgnoringCase(type, "REG_SZ")) {
        value = {registry_value::text, std::string(data)};
    } else if (sameIgnoringCase(type, "REG_DWORD")) {
        if (data.starts_with("0x") || data.starts_with("0X")) data.remove_prefix(2);
        if (!readHex(data, number)) return false;
        value.type = registry_value::number;
        for (int shift = 0; shift < 32; shift += 8)
            value.data += static_cast<char>(number >> shift);
    } else if (sameIgnoringCase(type, "REG_BINARY")) {
        value.type = registry_value::binary;
        if (data.size() % 2 != 0) return false;
        for (; !data.empty(); data.remove_prefix(2)) {
            if (!readHex(data.substr(0, 2), number)) return false;
            value.data += static_cast<char>(number);
        }
    } else {
        return false;
    }
    return true;
}

struct Candidate {
    std::string path;
    std::size_t start; // where the next wildcard is looked for
};

// One wildcard, which stands for the rest of a key's name.
void expandRegistryWildcard(registry_key parent, const Candidate& candidate, char wildcard,
                            std::vector<Candidate>& list)
{
    const std::string& path = candidate.path;
    const std::size_t star = path.find(wildcard, candidate.start);
    if (star == path.npos) {
        list.push_back({path, path.size()});
        return;
    }
    const std::size_t slash = path.rfind('\\', star);
    const std::size_t first = slash == path.npos ? 0 : slash + 1;
    const std::string above = path.substr(0, first), partial = path.substr(first, star - first);
    const std::string rest = path.substr(star + 1);
    parent.path = unified(above);
    std::vector<std::string> names;
    platform::list_registry_keys(parent, names);
    for (const std::string& name : names) {
        if (sameIgnoringCase(std::string_view(name).substr(0, partial.size()), partial))
            list.push_back({above + name + rest, above.size() + name.size()});
    }
}

int readText(const registry_key& key, std::string_view name, std::string& text)
{
    registry_value value;
    const int error = platform::read_registry_value(key, name, value);
    return error != 0 ? error : registryValueToText(value, text);
}

} // namespace

std::optional<registry_key> registryKeyOf(std::string_view place, std::string_view path, bool view32)
{
    const auto* found =
        std::ranges::find_if(places, [&](const auto& one) { return sameIgnoringCase(one.name, place); });
    if (found == std::end(places)) return {};
    return registry_key{found->root, unified(path), view32};
}

int writeRegistryValue(std::string_view place, std::string_view path, std::string_view type,
                       std::string_view name, std::string_view data, int& created)
{
    created = 0;
    const auto key = registryKeyOf(place, path);
    registry_value value;
    if (!key) return -1;
    if (!convert(type, data, value)) return EINVAL; // the old value is still there
    if (const int error = platform::create_registry_key(*key, &created)) return error;
    return platform::set_registry_value(*key, name, value);
}

int createRegistryKeyPath(std::string_view place, std::string_view path)
{
    int created = 0;
    const auto key = registryKeyOf(place, path);
    return key && platform::create_registry_key(*key, &created) == 0 ? created : 0;
}

int removeRegistryKeyPath(std::string_view place, std::string_view path, int count)
{
    auto key = registryKeyOf(place, path);
    if (!key || count <= 0) return -1;
    if (key->path.empty() || count > std::ranges::count(key->path, '\\') + 1) return 0;
    int removed = 0;
    for (; count > 0; --count) {
        if (platform::delete_registry_key(*key) == 0) ++removed;
        key->path.resize(std::min(key->path.rfind('\\'), key->path.size()));
    }
    return removed;
}

int removeRegistryValue(std::string_view place, std::string_view path, std::string_view name)
{
    const auto key = registryKeyOf(place, path);
    return key ? platform::delete_registry_value(*key, name) : -1;
}

int registryValueToText(const registry_value& value, std::string& text)
{
    text.clear();
    const auto addHex = [&](char byte, const char* digits) {
        text += digits[static_cast<unsigned char>(byte) >> 4];
        text += digits[byte & 15];
    };
    switch (value.type) {
    case registry_value::text:
        text = value.data;
        return 0;
    case registry_value::expandable_text:
        text = platform::expand_environment(value.data);
        return 0;
    case registry_value::binary:
        for (const char byte : value.data)
            addHex(byte, "0123456789abcdef");
        return 0;
    case registry_value::number:
        for (auto byte = value.data.rbegin(); byte != value.data.rend(); ++byte)
            addHex(*byte, "0123456789ABCDEF");
        text.erase(0, std::min(text.find_first_not_of('0'), text.size() - 1));
        return 0;
    default:
        return -1;
    }
}

int readRegistryValueText(std::string_view place, std::string_view path, std::string_view name,
                          std::string& text, bool view32)
{
    const auto key = registryKeyOf(place, path, view32);
    return key ? readText(*key, name, text) : -1;
}

int readRegistryValueByPattern(std::string_view place, std::string_view pattern, std::string_view name,
                               std::string& text, std::string_view preferredKey, char wildcard, bool view32)
{
    int result = 1;
    if (!preferredKey.empty()) {
        result = readRegistryValueText(place, preferredKey, name, text);
        if (result == 0) return 0;
    }
    auto key = registryKeyOf(place, {}, view32);
    if (!key) return -1;
    std::vector<Candidate> list = {{unified(pattern), 0}};
    const auto hasWildcard = [&](const Candidate& one) {
        return one.path.find(wildcard, one.start) != std::string::npos;
    };
    while (std::ranges::any_of(list, hasWildcard)) {
        // The last key that matches takes its pattern's place: of several versions, the newest one's.
        const std::size_t count = list.size();
        for (std::size_t i = 0; i < count && i < list.size(); ++i) {
            const Candidate candidate = list[i];
            expandRegistryWildcard(*key, candidate, wildcard, list);
            list[i] = Candidate(list.back());
            list.pop_back();
        }
    }
    for (const Candidate& candidate : list) {
        key->path = candidate.path;
        result = readText(*key, name, text);
        if (result == 0) return 0;
    }
    return result;
}

std::vector<std::string> findRegistrySubkeysByValue(std::string_view place, std::string_view path,
                                                    std::string_view name, std::string_view text, bool view32)
{
    std::vector<std::string> names;
    const auto parent = registryKeyOf(place, path, view32);
    if (parent) platform::list_registry_keys(*parent, names);
    std::erase_if(names, [&](const std::string& subkey) {
        const registry_key key = {parent->root, parent->path + '\\' + subkey, view32};
        registry_value value;
        return platform::read_registry_value(key, name, value) != 0 || value.type != registry_value::text ||
               value.data != text;
    });
    return names;
}
