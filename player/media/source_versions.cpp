#include "player/media/source_versions.h"

#include "player/base/paths.h"
#include "utility/ascii.h"

using TUtils::isDigit;
using TUtils::isLetterOrDigit;

namespace {

// The length of the token at the beginning of a text, or 0.
std::size_t token_length(std::string_view text)
{
    if (text.size() < 2 || (text[0] != 'v' && text[0] != 'V') || !isDigit(text[1])) return 0;
    std::size_t end = 1;
    while (end < text.size() && isDigit(text[end]))
        end++;
    return end == text.size() || text[end] == '_' ? end : 0;
}

// Replaces the first `from` that is no part of a longer word or number: v1 isn't in v10.
bool replace_word(std::string& text, std::string_view from, std::string_view to)
{
    for (std::size_t at = text.find(from); at != text.npos; at = text.find(from, at + 1)) {
        const std::size_t end = at + from.size();
        if ((at > 0 && isLetterOrDigit(text[at - 1])) || (end < text.size() && isDigit(text[end]))) continue;
        text.replace(at, from.size(), to);
        return true;
    }
    return false;
}

} // namespace

versioned_name find_version_token(std::string_view name)
{
    for (std::size_t at = 0; at != name.npos && at < name.size();) {
        if (const std::size_t length = token_length(name.substr(at)))
            return {std::string(name.substr(0, at)), std::string(name.substr(at, length)),
                    std::string(name.substr(at + length))};
        at = name.find('_', at);
        if (at != name.npos) at++;
    }
    return {};
}

std::string replace_version_in_file_name(std::string& path, std::string_view version)
{
    const path_parts parts = split_path_parts(path);
    const versioned_name name = find_version_token(parts.stem);
    if (!name) return {};
    path = parts.directory + name.prefix + std::string(version) + parts.extension;
    return name.version();
}

std::string find_versioned_folder(std::string_view path)
{
    std::string folder = strip_trailing_separator(path);
    while (!folder.empty()) {
        const auto [parent, last] = split_path(folder);
        if (find_version_token(last)) return folder;
        std::string above = strip_trailing_separator(parent);
        if (above.size() >= folder.size()) break; // a drive's root
        folder = std::move(above);
    }
    return {};
}

std::string replace_version_in_folders(std::string& path, std::string_view version)
{
    const std::string folder = find_versioned_folder(path);
    if (folder.empty()) return {};
    const auto [parent, last] = split_path(folder);
    const versioned_name name = find_version_token(last);
    path = parent + name.prefix + std::string(version) + path.substr(folder.size());
    return name.version();
}

std::string replace_version_text(std::string_view text, std::string_view old_version,
                                 std::string_view new_version)
{
    std::string result(text);
    if (old_version.empty() || replace_word(result, old_version, new_version)) return result;
    const versioned_name from = find_version_token(old_version);
    const versioned_name to = find_version_token(new_version);
    if (from && to) replace_word(result, from.token, to.token);
    return result;
}
