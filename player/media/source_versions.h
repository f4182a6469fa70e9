#pragma once

#include <string>
#include <string_view>

// Renders often lie side by side in versions, told apart by a part of a file's or folder's name: a 'v' and
// digits, at the beginning or after an underscore, up to the end or the next underscore. A version's text is
// that token with all that follows: "v012" or "v012_grade".

struct versioned_name {
    std::string prefix; // empty, or with the underscore at its end
    std::string token;
    std::string suffix; // empty, or with an underscore at its beginning

    explicit operator bool() const { return !token.empty(); }
    std::string version() const { return token + suffix; }
};
// The first token from the left; false when there is none. `name` has no extension.
versioned_name find_version_token(std::string_view name);

// The nearest folder in a path that has a version, without a separator at the end; empty when there is none.
// `path` is a folder or begins with one.
std::string find_versioned_folder(std::string_view path);

// These put another version into a path and return the text of the old one; without a version they return
// nothing and leave the path.
std::string replace_version_in_file_name(std::string& path, std::string_view version);
std::string replace_version_in_folders(std::string& path, std::string_view version);
// Renames a file after its folder: the old version's text, or at least its token, becomes the new one's.
std::string replace_version_text(std::string_view text, std::string_view old_version,
                                 std::string_view new_version);
