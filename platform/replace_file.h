#pragma once

#include "platform/file.h"

#include <string>
#include <string_view>

namespace platform {

// Replaces a file whole, or leaves it as it was. What is written goes to a new file beside the target;
// commit() flushes it, checks everything including the close, gives it the old file's mode and renames it
// over the target. Without a successful commit() the new file is removed. A target that isn't a regular file
// (a device, a pipe) is written directly. A target behind a link is replaced where it lies, and the link
// stays.
class file_replacement
{
  public:
    file_replacement() = default;
    ~file_replacement();
    file_replacement(const file_replacement&) = delete;
    file_replacement& operator=(const file_replacement&) = delete;

    int open(std::string_view path);
    // What to write to when a library wants a name of its own: close nothing, just write the file there.
    const std::string& temporary_path() const { return temporary_; }
    platform::file& file() { return file_; }
    int write(const void* buffer, std::int64_t count);
    int commit();
    void abandon();

  private:
    std::string target_;
    std::string temporary_;
    platform::file file_;
    platform::file lock_; // says until the end that the new file isn't somebody's remains
    int error_ = 0;
    bool direct_ = false;
};

// The same for contents that are in memory already.
int replace_file(std::string_view path, std::string_view contents);

// What a killed program leaves beside a file goes when the file is replaced the next time. This is for files
// that won't be: it looks through the whole folder.
void remove_remains_in(std::string_view folder);

} // namespace platform
