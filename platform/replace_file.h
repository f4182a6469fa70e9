#pragma once

#include "platform/file.h"
#include "platform/unfinished_file.h"

#include <string>
#include <string_view>

namespace platform {

enum class replace_as {
    written,   // a device or a pipe gets the bytes directly; a write-protected file is refused
    installed, // only a file is replaced, protected or not
    secret     // the same, and nobody but our user may read the new file, whatever the old one's mode is
};
constexpr replace_as installed_as(bool is_secret)
{
    return is_secret ? replace_as::secret : replace_as::installed;
}

// Replaces a file whole, or leaves it as it was. What is written goes to a new file beside the target;
// commit() checks everything including the close, gives it the old file's mode and renames it over the
// target. Without a successful commit() the new file is removed. A target behind a link is replaced where it
// lies, and the link stays.
class file_replacement
{
  public:
    file_replacement() = default;
    ~file_replacement();
    file_replacement(const file_replacement&) = delete;
    file_replacement& operator=(const file_replacement&) = delete;

    int open(std::string_view path, replace_as kind = replace_as::written);
    // What to write to when a library wants a name of its own: close nothing, just write the file there.
    // set_access() on it says who else may read a secret file.
    const std::string& temporary_path() const { return temporary_; }
    platform::file& file() { return file_; }
    int write(const void* buffer, std::int64_t count);
    // Only what was flushed before the old file goes is safe from a power failure. Thousands of files are
    // better flushed together, by sync_volume() or a file_series.
    int commit(bool flush = true);
    void abandon();

  private:
    std::string target_;
    std::string temporary_;
    platform::file file_;
    platform::file lock_; // says until the end that the new file isn't somebody's remains
    unfinished_file unfinished_;
    int error_ = 0;
    bool direct_ = false;
    bool secret_ = false;
};

// The same for contents that are in memory already.
int replace_file(std::string_view path, std::string_view contents);

// What a killed program leaves beside a file goes when the file is replaced the next time. This is for files
// that won't be: it looks through the whole folder.
void remove_remains_in(std::string_view folder);

} // namespace platform
