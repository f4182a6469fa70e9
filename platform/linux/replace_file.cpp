#include "platform/replace_file.h"

#include "platform/directory.h"
#include "platform/file_access.h"
#include "platform/file_series.h"
#include "platform/linux/give_to_caller.h"
#include "platform/linux/links.h"
#include "platform/path.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>
#include <ctime>
#include <functional>

namespace platform {

namespace {

std::string folder_of(const std::string& native)
{
    return native.substr(0, native.rfind('/') + 1); // with its '/', empty for the current one
}

// In a folder like /tmp anybody may have put a file or a link in our way. Such a link leads us nowhere, and
// who owns such a file doesn't own the new one. Root has to look at links in every folder.
bool is_of_stranger(const std::string& native)
{
    struct stat entry, folder;
    const std::string parent = folder_of(native);
    const bool is_in_shared = lstat(native.c_str(), &entry) == 0 &&
                              stat(parent.empty() ? "." : parent.c_str(), &folder) == 0 &&
                              (folder.st_mode & S_ISVTX) && (folder.st_mode & S_IWOTH);
    return (is_in_shared && entry.st_uid != geteuid() && entry.st_uid != folder.st_uid) ||
           !is_followed(native);
}

// Where the links at the path's last part end, whether there is a file yet or not.
std::string behind_links(std::string native)
{
    for (int i = 0; i < 40 && !is_of_stranger(native); i++) {
        std::string target = target_of_link(native);
        if (target.empty()) break;
        native = std::move(target);
    }
    return native;
}

constexpr const char* temporary_prefix = ".tmp-";

// Hidden, so that nobody takes it for a frame of a sequence, and with the target's extension, by which
// libraries choose the format. The next program that replaces this target finds it by its name.
std::string temporary_beside(const std::string& native, int number)
{
    const std::size_t name = native.rfind('/') + 1;
    const std::size_t dot = native.rfind('.');
    const bool extension = dot != native.npos && dot > name && native.size() - dot <= 16;
    return folder_of(native) + temporary_prefix +
           std::to_string(std::hash<std::string>()(native.substr(name))) + "-" + std::to_string(number) +
           (extension ? native.substr(dot) : "");
}

bool is_at(const file& opened, const std::string& path)
{
    struct stat first, second;
    return fstat(opened.descriptor(), &first) == 0 && lstat(path.c_str(), &second) == 0 &&
           first.st_dev == second.st_dev && first.st_ino == second.st_ino;
}

// Removes what a program has left that was ended meanwhile. Those that go on hold a lock, which another
// machine may not see.
bool remove_remains(const std::string& path)
{
    struct stat status;
    if (lstat(path.c_str(), &status) != 0) return errno == ENOENT;
    constexpr std::int64_t day = 24 * 60 * 60;
    if (!S_ISREG(status.st_mode) || status.st_uid != geteuid() ||
        (is_remote(path) && time(nullptr) - status.st_mtime < day))
        return false;
    file remains;
    return remains.open(path, open_mode::update) == 0 &&
           flock(remains.descriptor(), LOCK_EX | LOCK_NB) == 0 && is_at(remains, path) &&
           unlink(path.c_str()) == 0;
}

// A new file beside the target, and a lock on it that outlives its closing.
int open_temporary(const std::string& target, open_mode mode, std::string& path, file& opened, file& lock,
                   unfinished_file& unfinished)
{
    const unfinished_file::creation creation;
    for (int number = 0;;) {
        path = temporary_beside(target, number);
        const int error = opened.open(path, mode);
        if (error == EEXIST) {
            if (!remove_remains(path)) ++number;
            continue;
        }
        if (error != 0) {
            path.clear();
            return error;
        }
        // Another one may have taken it for remains before it was locked.
        if (opened.try_lock(true) && is_at(opened, path)) break;
        ++number;
    }
    unfinished.begin(path);
    lock = file(fcntl(opened.descriptor(), F_DUPFD_CLOEXEC, 0));
    return 0;
}

// Other users and groups may have rights of their own. After the mode, which would change them.
void copy_access_list(const std::string& from, const std::string& to)
{
    constexpr const char* name = "system.posix_acl_access";
    char list[4096];
    const ssize_t size = getxattr(from.c_str(), name, list, sizeof list);
    const int error = size > 0 ? setxattr(to.c_str(), name, list, static_cast<std::size_t>(size), 0)
                               : removexattr(to.c_str(), name); // what its folder gives to new files
    if (error != 0) errno = 0;                                  // not every disk has such lists
}

// The old file's mode and owner, or those of a new one.
void settle_access(const std::string& target, const std::string& replacement, const file& opened)
{
    const auto old = is_of_stranger(target) ? std::nullopt : examine_access(target);
    if (old) {
        set_access(replacement, *old);
        copy_access_list(target, replacement);
    } else {
        give_to_caller(opened.descriptor(), target);
    }
}

// Programs that write /dev/stdout mean the open file behind it, whatever it is called.
bool is_descriptor(const std::string& native)
{
    return native.starts_with("/dev/") || native.starts_with("/proc/");
}

// Who may not read the old file can't look into the new one either while it is written.
open_mode mode_beside(const struct stat& old)
{
    constexpr mode_t readable = S_IRGRP | S_IROTH;
    return (old.st_mode & readable) == readable ? open_mode::create : open_mode::create_private;
}

} // namespace

file_replacement::~file_replacement()
{
    abandon();
}

int file_replacement::open(std::string_view path, replace_as kind)
{
    abandon();
    error_ = 0;
    secret_ = kind == replace_as::secret;
    target_ = native_path(path);
    struct stat old;
    const bool exists = stat(target_.c_str(), &old) == 0;
    if (exists && S_ISDIR(old.st_mode)) return error_ = EISDIR;
    if (kind == replace_as::written) {
        direct_ = exists && (!S_ISREG(old.st_mode) || is_descriptor(target_));
        if (direct_) {
            temporary_ = target_;
            // Standard output may lead into a log that holds other lines already.
            return error_ = file_.open(target_, open_mode::append);
        }
        // A rename would replace a write-protected file as well. One that has gone meanwhile is no obstacle.
        if (exists && access(target_.c_str(), W_OK) != 0 && errno != ENOENT) return error_ = errno;
    } else if (exists && !S_ISREG(old.st_mode)) {
        return error_ = EINVAL;
    }

    target_ = behind_links(target_);
    open_mode mode = secret_ ? open_mode::create_private : open_mode::create;
    if (exists && !secret_ && !is_of_stranger(target_)) mode = mode_beside(old);
    return error_ = open_temporary(target_, mode, temporary_, file_, lock_, unfinished_);
}

int file_replacement::write(const void* buffer, std::int64_t count)
{
    if (error_ == 0) error_ = file_.is_open() ? file_.write(buffer, count) : EBADF;
    return error_;
}

int file_replacement::commit(bool flush)
{
    if (error_ == 0 && !file_.is_open()) error_ = EBADF;
    if (error_ == 0 && flush && (direct_ || !file_series::take(file_, target_))) error_ = file_.sync();
    const int closed = file_.close();
    if (error_ == 0) error_ = closed;
    if (error_ == 0 && !direct_) {
        if (!secret_) settle_access(target_, temporary_, lock_);
        if (rename(temporary_.c_str(), target_.c_str()) != 0) error_ = errno;
    }
    const int result = error_;
    if (result == 0) temporary_.clear();
    abandon();
    return result;
}

void file_replacement::abandon()
{
    file_.close();
    if (!direct_ && !temporary_.empty()) unlink(temporary_.c_str());
    unfinished_.finish();
    lock_.close();
    temporary_.clear();
    direct_ = false;
}

int replace_file(std::string_view path, std::string_view contents)
{
    file_replacement replacement;
    if (int error = replacement.open(path)) return error;
    if (int error = replacement.write(contents.data(), static_cast<std::int64_t>(contents.size())))
        return error;
    return replacement.commit();
}

void remove_remains_in(std::string_view folder)
{
    std::vector<directory_entry> entries;
    read_directory(folder, entries);
    for (const directory_entry& entry : entries)
        if (entry.name.starts_with(temporary_prefix)) remove_remains(native_path(folder) + '/' + entry.name);
}

} // namespace platform
