#pragma once

#include <cstdint>
#include <cstdio>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// Paths stay as their user wrote them; '/' and '\' both separate. See platform/path.h for how they reach the
// disk.

// The directory keeps its last separator; "C:" is a directory too.
std::pair<std::string, std::string> split_path(std::string_view path);
// Stem and extension of a file name. The extension has its dot; ".hidden" has none.
std::pair<std::string, std::string> split_extension(std::string_view filename);

struct path_parts {
    std::string directory, stem, extension;
};
path_parts split_path_parts(std::string_view path);

std::string path_directory(std::string_view path);
std::string path_filename(std::string_view path);
std::string path_stem(std::string_view path);
std::string path_extension(std::string_view path);
// An empty extension only removes the old one.
std::string replace_extension(std::string_view path, std::string_view extension);

// These add the given separator whatever the rest of the path uses. Where the result names a file, use
// join_path.
std::string ensure_trailing_separator(std::string_view path, char separator);
std::string ensure_trailing_slash(std::string_view path);
std::string strip_trailing_separator(std::string_view path);
std::string to_forward_slashes(std::string_view path);
// A path inside a folder, with the separator that the folder's own beginning asks for. An empty folder adds
// nothing.
std::string join_path(std::string_view folder, std::string_view name);

// '*' stands for any run of characters, '?' for one; the case of A to Z doesn't matter.
bool wildcard_match(std::u16string_view name, std::u16string_view pattern);

// Absolute, without "." and ".."; links stay.
std::string full_path(const std::string& path);
// Nothing is there. A disk that gives errors, or doesn't let us look, doesn't say so.
bool is_missing(const std::string& path);
bool is_directory(const std::string& path);
bool is_regular_file(const std::string& path);
// A pipe, say: opening one waits until somebody writes to it.
bool is_special_file(const std::string& path);
inline constexpr const char* special_file_text = "This is no regular file";
// Seconds since 1970; 0 when there is no such file.
std::int32_t file_mtime(const std::string& path);
// Whether a file has another time than it had. One that is gone, or whose server is away, hasn't.
bool has_other_mtime(const std::string& path, std::int32_t before);
void remove_file(const std::string& path);
// Appends the names that match, "." and ".." included, in the order of platform::list_directory. Either list
// may be null. Returns an error number or 0.
int list_directory(const std::string& folder, const std::string& pattern, std::vector<std::string>* files,
                   std::vector<std::string>* folders);
// All files of a folder in no order, for callers that sort long sequences by their numbers. None when it
// can't be read.
std::vector<std::string> list_files(const std::string& folder);

// False, and `value` as it was, when the variable isn't set.
bool get_env(const std::string& name, std::string& value);
std::vector<std::string> list_env_names();
// Holds for this program and for those it starts. An empty value removes the variable.
bool set_env(const std::string& name, const std::string& value);

void sleep_ms(int milliseconds);
