#include "installer/engine/registry_values.h"
#include "platform/system.h"
#include "utility/registry.h"
#include "utility/wide_converter.h"

#include <algorithm>
#include <regex>

using TUtils::ErrorCode;
using TUtils::RegistryKey;

namespace {

constexpr const char* here = "WinRegistryOperations::getWinRegStrMatch";
constexpr int noMatch = 2;
constexpr std::size_t longestText = 1023; // the standard library calls itself for each character

// A point stands for a character, not for one of its bytes.
std::wstring widen(const std::string& text)
{
    const std::u16string wide = TUtils::WideConverter(text.c_str()).wide();
    return {wide.begin(), wide.end()};
}

bool matches(const std::string& text, const std::wregex& pattern)
{
    return text.size() <= longestText && std::regex_match(widen(text), pattern);
}

ErrorCode readMatch(const RegistryKey& parent, const RegistryMatch& match, const char* name,
                    std::string& text)
{
    std::vector<std::string> names;
    if (const int error = platform::list_registry_keys(parent.place(), names))
        return ErrorCode::make(here, error, "Could not query number of subkeys: %s",
                               platform::error_text(error).c_str());
    const std::wregex keyPattern(widen(match.key)), valuePattern(widen(match.matchValue));
    const auto isChosen = [&](const std::string& key) {
        if (!matches(key, keyPattern)) return false;
        if (match.valueName.empty() || match.matchValue.empty()) return true;
        RegistryKey opened;
        TUtils::RegistryValue value;
        TUtils::CharString found;
        return !opened.open(parent, key.c_str(), RegistryKey::readAccess) &&
               !readRegistryValue(opened, match.valueName.c_str(), value) && value.getString(found) == 0 &&
               !found.empty() && matches(found.c_str(), valuePattern);
    };
    const auto chosen = std::ranges::find_if(names, isChosen);
    if (chosen == names.end()) return ErrorCode::make(here, noMatch, "Matching key does not exist");

    RegistryKey key;
    TUtils::RegistryValue value;
    TUtils::CharString found;
    if (auto error = key.open(parent, chosen->c_str(), RegistryKey::readAccess)) return error;
    if (auto error = readRegistryValue(key, name, value)) return error;
    if (const int error = value.getString(found))
        return ErrorCode::make(here, error, "Could not read string from value: %s", name);
    text = found.view();
    return {};
}

} // namespace

ErrorCode getWinRegStrMatch(const std::string& place, const std::string& path, const RegistryMatch& match,
                            const char* name, std::string& text)
{
    text.clear();
    if (place.empty() || path.empty() || match.key.empty())
        return ErrorCode::make(here, -1, "Registry place and key name are requried");
    const auto root = registryKeyOf(place, path);
    if (!root) return ErrorCode::make(here, -2, "Invalid registry place specified (%s)", place.c_str());
    RegistryKey parent;
    if (auto error = parent.open(RegistryKey(root->root), root->path.c_str(), RegistryKey::readAccess))
        return error;
    try {
        return readMatch(parent, match, name, text);
    } catch (const std::regex_error& error) {
        return ErrorCode::make(here, -1, "Invalid pattern \"%s\" or \"%s\": %s", match.key.c_str(),
                               match.matchValue.c_str(), error.what());
    }
}
