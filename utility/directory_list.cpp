/*
 * Lists a folder's entries whose names fit a wildcard pattern. The pattern is split behind its
 * last slash or backslash: the front is the folder to read, the rest is matched against each name.
 * New names are gathered aside and replace the old ones only after a match.
 */
#include "utility/directory_list.h"

#include "platform/directory.h"
#include "utility/ascii.h"

namespace TUtils {

namespace {

bool matches(std::string_view name, std::string_view pattern)
{
    // Where to go on when a character doesn't fit: the last '*' takes one more.
    std::size_t star = pattern.npos;
    std::size_t taken = 0;
    std::size_t at = 0;
    for (std::size_t i = 0; i < name.size();) {
        if (at < pattern.size() && pattern[at] == '*') {
            star = at++;
            taken = i;
        } else if (at < pattern.size() &&
                   (pattern[at] == '?' || lowerCase(pattern[at]) == lowerCase(name[i]))) {
            ++at;
            ++i;
        } else if (star != pattern.npos) {
            // For "abab" and "*ab" the pattern is used up after two characters, so the star takes
            // "a", then "ab", and the last two fit.
            at = star + 1;
            i = ++taken;
        } else {
            return false;
        }
    }
    // The name is used up, so what remains of the pattern may only be stars.
    return pattern.find_first_not_of('*', at) == pattern.npos;
}

} // namespace

bool DirectoryList::list(const char* pattern)
{
    const std::string_view whole = pattern ? pattern : "";
    // Without a slash, npos + 1 wraps to 0 and the folder is empty.
    const std::size_t begin = whole.find_last_of("/\\") + 1;
    const std::string folder(whole.substr(0, begin));
    const std::string_view wanted = whole.substr(begin) == "*.*" ? "*" : whole.substr(begin);

    std::vector<platform::directory_entry> entries;
    if (platform::read_directory(folder.empty() ? "." : folder, entries) != 0) return false;
    CharStringArray found;
    bool any = false;
    for (const auto& entry : entries) {
        if (!matches(entry.name, wanted)) continue;
        // Set for "." and ".." too, so a match of these alone succeeds with an empty list.
        any = true;
        if (entry.name != "." && entry.name != "..") found.append(folder + entry.name);
    }
    if (any) names_ = std::move(found);
    return any;
}

const char* DirectoryList::item(int index) const
{
    return index >= 0 && index < names_.length() ? names_[index].c_str() : nullptr;
}

} // namespace TUtils
