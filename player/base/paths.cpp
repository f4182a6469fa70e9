/*
 * Takes paths apart and joins them as plain text, and asks the platform layer about what is on the
 * disk. All splitting rests on directory_length() and stem_length(), which only choose where to
 * cut, so the pieces joined give the path again. Questions answered by platform::examine() turn a
 * failed look into false, while list_directory() hands its error number to the caller.
 */
#include "player/base/paths.h"

#include "platform/directory.h"
#include "platform/environment.h"
#include "platform/file.h"
#include "platform/path.h"
#include "platform/system.h"
#include "player/base/text.h"
#include "utility/ascii.h"

#include <algorithm>
#include <cerrno>

namespace {

// Counts the last separator in. Without one, only a drive counts: "C:b.txt" gives 2, "b.txt" gives
// 0.
std::size_t directory_length(std::string_view path)
{
    const std::size_t separator = path.find_last_of("/\\");
    if (separator != path.npos) return separator + 1;
    return path.size() > 1 && TUtils::isLetter(path[0]) && path[1] == ':' ? 2 : 0;
}

// The last dot starts the extension: "a.tar.gz" gives 5, for "a.tar". A dot in front starts none,
// which covers "." too; in ".." the last dot is at 1, so that name needs its own test.
std::size_t stem_length(std::string_view filename)
{
    const std::size_t dot = filename.rfind('.');
    return dot == filename.npos || dot == 0 || filename == ".." ? filename.size() : dot;
}

} // namespace

std::pair<std::string, std::string> split_path(std::string_view path)
{
    const std::size_t length = directory_length(path);
    return {std::string(path.substr(0, length)), std::string(path.substr(length))};
}

std::pair<std::string, std::string> split_extension(std::string_view filename)
{
    const std::size_t length = stem_length(filename);
    return {std::string(filename.substr(0, length)), std::string(filename.substr(length))};
}

path_parts split_path_parts(std::string_view path)
{
    // The directory goes first, so that its dots can't start an extension: "x.y/a" has none.
    auto [directory, filename] = split_path(path);
    auto [stem, extension] = split_extension(filename);
    return {std::move(directory), std::move(stem), std::move(extension)};
}

std::string path_directory(std::string_view path)
{
    return split_path(path).first;
}

std::string path_filename(std::string_view path)
{
    return split_path(path).second;
}

std::string path_stem(std::string_view path)
{
    return split_path_parts(path).stem;
}

std::string path_extension(std::string_view path)
{
    return split_path_parts(path).extension;
}

// The new extension must bring its own dot. A name without an extension gains one: ".hidden" and
// ".cmd" give ".hidden.cmd".
std::string replace_extension(std::string_view path, std::string_view extension)
{
    const auto parts = split_path_parts(path);
    return parts.directory + parts.stem + std::string(extension);
}

std::string ensure_trailing_separator(std::string_view path, char separator)
{
    std::string result(path);
    if (result.empty() || !platform::is_separator(result.back())) result += separator;
    return result;
}

std::string ensure_trailing_slash(std::string_view path)
{
    return ensure_trailing_separator(path, '/');
}

// Takes away one separator at most: "a//" becomes "a/", and "/" becomes empty.
std::string strip_trailing_separator(std::string_view path)
{
    if (!path.empty() && platform::is_separator(path.back())) path.remove_suffix(1);
    return std::string(path);
}

std::string to_forward_slashes(std::string_view path)
{
    std::string result(path);
    std::replace(result.begin(), result.end(), '\\', '/');
    return result;
}

std::string join_path(std::string_view folder, std::string_view name)
{
    // Otherwise the empty folder would become a lone separator and the name would land in the
    // root.
    if (folder.empty()) return std::string(name);
    return ensure_trailing_separator(folder, platform::is_windows_path(folder) ? '\\' : '/') +
           std::string(name);
}

// Goes through the name once and returns to the last '*' when a character doesn't fit. For "abcbd"
// and "a*bd" the star first takes nothing; 'b' fits, but 'd' meets 'c'. The star then takes "b",
// then "bc", and "bd" fits the rest. Earlier stars need no second try: taking more there would
// only leave less for what follows. So the steps stay within about the product of both lengths.
bool wildcard_match(std::u16string_view name, std::u16string_view pattern)
{
    const auto lower = [](char16_t c) { return c >= u'A' && c <= u'Z' ? static_cast<char16_t>(c + 32) : c; };
    std::size_t n = 0;
    std::size_t p = 0;
    std::size_t star = pattern.npos; // the last '*', which takes another character when what follows fails
    std::size_t star_end = 0;
    while (n < name.size()) {
        // Comes before the comparison, or a '*' in the name would use up the one in the pattern as
        // a plain character.
        if (p < pattern.size() && pattern[p] == u'*') {
            star = p++;
            star_end = n;
        } else if (p < pattern.size() && (pattern[p] == u'?' || lower(pattern[p]) == lower(name[n]))) {
            ++p;
            ++n;
        } else if (star != pattern.npos) {
            p = star + 1;
            n = ++star_end;
        } else {
            return false;
        }
    }
    // The name is used up, so what is left of the pattern must be able to stand for nothing: "a"
    // fits "a**" but not "a?".
    return pattern.find_first_not_of(u'*', p) == pattern.npos;
}

std::string full_path(const std::string& path)
{
    return platform::absolute_path(path);
}

bool is_missing(const std::string& path)
{
    const int error = platform::file().open(path, platform::open_mode::read);
    // ENOTDIR means that a file stands where the path needs a folder, so nothing can be below it.
    // Other errors, such as a refused permission, leave the question open and give false.
    return error == ENOENT || error == ENOTDIR;
}

bool is_directory(const std::string& path)
{
    const auto info = platform::examine(path);
    return info && info->directory;
}

bool is_regular_file(const std::string& path)
{
    const auto info = platform::examine(path);
    return info && info->regular;
}

// Not the opposite of is_regular_file(): for a path that can't be examined both are false.
bool is_special_file(const std::string& path)
{
    const auto info = platform::examine(path);
    return info && !info->regular && !info->directory;
}

std::int32_t file_mtime(const std::string& path)
{
    const auto info = platform::examine_anew(path);
    return info ? static_cast<std::int32_t>(info->modified) : 0;
}

bool has_other_mtime(const std::string& path, std::int32_t before)
{
    const std::int32_t now = file_mtime(path);
    // A file that wasn't there before, with `before` 0, counts as changed once it appears.
    return now != 0 && now != before;
}

void remove_file(const std::string& path)
{
    platform::remove_file(path);
}

int list_directory(const std::string& folder, const std::string& pattern, std::vector<std::string>* files,
                   std::vector<std::string>* folders)
{
    std::vector<platform::directory_entry> entries;
    // An empty folder, which path_directory() gives for a bare file name, means the current one.
    // On an error both lists stay as they were.
    if (const int error = platform::list_directory(folder.empty() ? "." : folder, entries)) return error;

    const std::u16string wide_pattern = utf8_to_wide(pattern);
    for (auto& entry : entries) {
        auto* list = entry.directory ? folders : files;
        if (!list) continue;
        if (pattern != "*") {
            // Names on the disk needn't be UTF-8. Others are matched as Latin-1, one character for
            // each byte, but the caller gets the name in its own bytes, with which the file can be
            // opened.
            const bool utf8 = is_utf8(entry.name);
            const auto name = utf8 ? utf8_to_wide(entry.name) : widen_latin1(entry.name);
            if (!wildcard_match(name, wide_pattern)) continue;
        }
        list->push_back(std::move(entry.name));
    }
    return 0;
}

std::vector<std::string> list_files(const std::string& folder)
{
    std::vector<platform::directory_entry> entries;
    platform::read_directory(folder.empty() ? "." : folder, entries);
    std::vector<std::string> files;
    files.reserve(entries.size());
    for (auto& entry : entries)
        if (!entry.directory) files.push_back(std::move(entry.name));
    return files;
}

bool get_env(const std::string& name, std::string& value)
{
    auto found = platform::get_environment(name);
    if (!found) return false;
    value = std::move(*found);
    return true;
}

std::vector<std::string> list_env_names()
{
    return platform::environment_names();
}

bool set_env(const std::string& name, const std::string& value)
{
    return platform::override_environment(name, value);
}

void sleep_ms(int milliseconds)
{
    if (milliseconds > 0) platform::sleep_ms(milliseconds);
}
