#pragma once

#include "platform/file.h"

#include <string>
#include <string_view>

namespace platform {

// What file_replacement does, for installations: thousands of files that are flushed together in the end (see
// sync_volume), and files that hold somebody's secrets.
class staged_file
{
  public:
    staged_file() = default;
    ~staged_file() { abandon(); }
    staged_file(const staged_file&) = delete;
    staged_file& operator=(const staged_file&) = delete;

    // The target may be missing, but must not be anything else than a file. With `is_private` only our user
    // may read the new file, whatever the old one's mode is. Who else may is then for set_access() on
    // temporary_path() to say.
    int open(std::string_view path, bool is_private = false);
    const std::string& temporary_path() const { return temporary_; }
    int write(const void* buffer, std::int64_t count);
    // Only what was flushed before the old file goes is safe from a power failure.
    int commit(bool flush);
    void abandon();

  private:
    std::string target_;
    std::string temporary_;
    platform::file file_;
    platform::file lock_; // says until the end that the new file isn't somebody's remains
    int error_ = 0;
    bool private_ = false;
};

} // namespace platform
