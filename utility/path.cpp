/*
 * Cleans, joins and splits paths. For most functions that return a text, segments does the work:
 * its constructor settles separator and root, add filters the names and text puts them together
 * again. The functions that take a char buffer edit it in place instead, and cleanPath combines
 * them with the trimming helpers.
 */
#include "utility/path.h"

#include "platform/path.h"
#include "utility/edit_text.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace TUtils {

using platform::is_separator;

namespace {

constexpr std::string_view separators = "/\\";

bool is_rooted(std::string_view path)
{
    return !path.empty() && is_separator(path[0]);
}

// A path that starts with a separator or has none uses '/'. Otherwise the first one found decides:
// "a\b/c" gives a backslash.
char separator_of(std::string_view path)
{
    if (platform::is_windows_path(path)) return '\\';
    const std::size_t first = path.find_first_of(separators);
    return first == 0 || first == path.npos ? '/' : path[first];
}

// The names are views into the texts given to the constructor and to add, so those must outlive
// this object.
struct segments {
    char separator = '/';
    std::string root; // "/", "\\\\" or nothing
    std::vector<std::string_view> names;
    std::size_t fixed = 0; // names that ".." doesn't take away: the drive, or server and share

    explicit segments(std::string_view path, bool keeps_parents = false);
    void add(std::string_view path, bool keeps_parents = false);
    std::string text() const;
};

segments::segments(std::string_view path, bool keeps_parents) : separator(separator_of(path))
{
    const bool windows = platform::is_windows_path(path);
    if (is_rooted(path)) root.assign(windows ? 2 : 1, separator);
    if (windows) fixed = root.empty() ? 1 : 2;
    add(path, keeps_parents);
}

void segments::add(std::string_view path, bool keeps_parents)
{
    // Only a relative path can keep a ".." that has nothing to remove: "a/../../b" becomes "../b",
    // but "/../b" becomes "/b".
    const bool relative = root.empty() && fixed == 0;
    while (!path.empty()) {
        const std::size_t end = std::min(path.find_first_of(separators), path.size());
        const std::string_view name = path.substr(0, end);
        path.remove_prefix(std::min(end + 1, path.size()));
        if (name == ".." && !keeps_parents) {
            if (names.size() > fixed && names.back() != ".." && names.back() != ".")
                names.pop_back();
            else if (relative && !names.empty() && names.back() == ".")
                names.back() = name;
            else if (relative)
                names.push_back(name);
        } else if (!name.empty() && (name != "." || (relative && names.empty()))) {
            // Doubled separators give empty names, which are dropped. A "." stays only at the
            // start of a relative path, so "./a/./b" becomes "./a/b".
            names.push_back(name);
        }
    }
}

std::string segments::text() const
{
    std::string text = root;
    for (const std::string_view name : names) {
        // The root brings its own separator, so none goes before the first name.
        if (text.size() > root.size()) text += separator;
        text += name;
    }
    return text;
}

std::string_view view(const char* text)
{
    return text ? text : "";
}

std::size_t length_within(const char* path, int size)
{
    return size > 0 ? strnlen(path, static_cast<std::size_t>(size)) : 0;
}

} // namespace

char separatorOf(const char* path)
{
    return separator_of(view(path));
}

bool isAbsolutePath(const char* path)
{
    return is_rooted(view(path)) || platform::is_windows_path(view(path));
}

CharString normalizeWinPath(const char* path)
{
    return segments(view(path)).text();
}

std::string plainPath(std::string_view path)
{
    // Leaves one leading separator of several. Parents are kept here: "//a/../b" gives "/a/../b".
    while (path.size() > 1 && is_separator(path[0]) && is_separator(path[1]))
        path.remove_prefix(1);
    return segments(path, true).text();
}

CharString joinPaths(const char* base, const char* relative)
{
    if (view(base).empty()) return normalizeWinPath(relative);
    // Products name their folders "\plugins", which lies below the base. "/etc" is a user's own.
    const bool below = view(relative).starts_with('\\') && !platform::is_windows_path(view(relative));
    // An absolute second path replaces the base. With "\plugins" below "/usr/app" the result is
    // "/usr/app/plugins", as add drops the empty name before the separator.
    if (isAbsolutePath(relative) && !below) return normalizeWinPath(relative);
    segments joined(view(base));
    joined.add(view(relative));
    return joined.text();
}

CharString getFileName(const char* path)
{
    // The path is resolved first, so "a/b/" gives "b" and "a/b/.." gives "a". A lone "/" has no
    // name.
    const segments whole(view(path));
    return whole.names.empty() ? std::string_view() : whole.names.back();
}

void removeDoubleSlashes(char* path)
{
    char* out = path;
    // The last separator of a run survives, whichever kind it is. Looking one ahead reaches the
    // final NUL at most.
    for (; *path; ++path)
        if (!is_separator(path[0]) || !is_separator(path[1])) *out++ = *path;
    *out = '\0';
}

void stripTrailingSlashes(char* path, int size)
{
    std::size_t length = length_within(path, size);
    // No NUL was found within size, so the text is left alone. The loop below keeps a lone "/".
    if (length == static_cast<std::size_t>(size)) return;
    while (length > 1 && is_separator(path[length - 1]))
        path[--length] = '\0';
}

int unifySlashes(char* path, char separator)
{
    if (view(path).empty()) return 0;
    // A rooted path that isn't a Windows one keeps its own separator, whatever the caller asks
    // for.
    const bool native = is_rooted(path) && !platform::is_windows_path(path);
    if (native || separator == '\0') separator = separatorOf(path);
    int changes = 0;
    for (char* c = path; *c; ++c) {
        if (!is_separator(*c) || *c == separator) continue;
        *c = separator;
        ++changes;
    }
    // Squeezing starts at the second character to spare the two separators that open a Windows
    // root.
    return changes + std::max(squeezeChars(path + 1, separator), 0);
}

int cleanPath(char* path)
{
    // The order matters: separators are made alike before the squeeze, which is given just one
    // kind, and checked again after it has changed the text.
    int changes = trim(path);
    changes += unifySlashes(path);
    if (view(path).empty()) return changes;
    changes += std::max(squeezeChars(path, separatorOf(path), &whitespaceCharset(), true), 0);
    return changes + unifySlashes(path);
}

} // namespace TUtils
