#pragma once

#include "platform/file.h"
#include "platform/file_access.h"
#include "platform/unfinished_file.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

enum class replace_as {
    written,   // a device or a pipe gets the bytes directly; a write-protected file is refused
    changed,   // only a file is replaced; a write-protected one is refused
    installed, // only a file is replaced, protected or not
    returned,  // the same, and nobody knows whose its contents are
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
    file_replacement();
    ~file_replacement();
    file_replacement(const file_replacement&) = delete;
    file_replacement& operator=(const file_replacement&) = delete;

    // An `old` file is the one whose contents go on in the new one. Its owner and rights do, too, whatever is
    // at the path by now. It stays open until commit().
    int open(std::string_view path, replace_as kind = replace_as::written,
             const platform::file* old = nullptr);
    // Installs a file that gets this owner and these rights. Without them, those of the old one.
    int open(std::string_view path, const std::optional<file_access>& access);
    // What to write to when a library wants a name of its own: close nothing, just write the file there.
    const std::string& temporary_path();
    // set_access() on it says who else may read a secret file.
    platform::file& file() { return file_; }
    // Gives it the old file's owner and rights, or those of a new one. commit() does so, too; what is set on
    // file() after this call stays.
    void settle_access();
    // Where others could pass the new file off as root's, it belongs to whom its contents come from, and who
    // could write those can write it. For a secret file, before these contents are in it.
    void keep_owner(const platform::file& source);
    void give_to_caller(); // for a secret file that is theirs all the same, see caller.h
    int write(const void* buffer, std::int64_t count);
    // Only what was flushed before the old file goes is safe from a power failure. Thousands of files are
    // better flushed together, by sync_volume() or a file_series.
    int commit(bool flush = true);
    void abandon();

  private:
    int begin(const std::string& native, replace_as kind, const platform::file* old,
              const std::optional<file_access>& access);
    int open_temporary(open_mode mode);
    int name_temporary();
    int place_temporary();

    struct target; // its folder, open, and its name
    std::unique_ptr<target> target_;
    std::string temporary_;
    platform::file file_;
    platform::file lock_; // says until the end that the new file isn't somebody's remains
    unfinished_file unfinished_;
    int error_ = 0;
    bool direct_ = false;
};

// The same for contents that are in memory already. Only a file is replaced.
int replace_file(std::string_view path, std::string_view contents, const file* old = nullptr);

// What a killed program leaves beside a file goes when the file is replaced the next time. This is for files
// that won't be: it looks through the whole folder.
void remove_remains_in(std::string_view folder);

} // namespace platform
