#include "platform/replace_file.h"

#include "platform/file_access.h"
#include "platform/path.h"
#include "platform/staged_file.h"

#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <climits>

namespace platform {

namespace {

std::string folder_of(const std::string& native)
{
    return native.substr(0, native.rfind('/') + 1); // with its '/', empty for the current one
}

// Where the links at the path's last part end, whether there is a file yet or not.
std::string behind_links(std::string native)
{
    char buffer[PATH_MAX];
    for (int i = 0; i < 40; i++) {
        const ssize_t length = readlink(native.c_str(), buffer, sizeof buffer);
        if (length <= 0) break;
        const std::string target(buffer, static_cast<std::size_t>(length));
        native = target[0] == '/' ? target : folder_of(native) + target;
    }
    return native;
}

// Hidden, so that nobody takes it for a frame of a sequence, and with the target's extension, by which
// libraries choose the format.
std::string temporary_beside(const std::string& native)
{
    static std::atomic<unsigned> counter{0};
    const std::size_t name = native.rfind('/') + 1;
    const std::size_t dot = native.rfind('.');
    const bool extension = dot != native.npos && dot > name && native.size() - dot <= 16;
    return folder_of(native) + ".tmp-" + std::to_string(getpid()) + "-" + std::to_string(counter++) +
           (extension ? native.substr(dot) : "");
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

int file_replacement::open(std::string_view path)
{
    abandon();
    error_ = 0;
    target_ = native_path(path);
    struct stat old;
    const bool exists = stat(target_.c_str(), &old) == 0;
    if (exists && S_ISDIR(old.st_mode)) return error_ = EISDIR;
    direct_ = exists && (!S_ISREG(old.st_mode) || is_descriptor(target_));
    if (direct_) {
        temporary_ = target_;
        // Standard output may lead into a log that holds other lines already.
        return error_ = file_.open(target_, open_mode::append);
    }
    // A rename would replace a write-protected file as well. One that has gone meanwhile is no obstacle.
    if (exists && access(target_.c_str(), W_OK) != 0 && errno != ENOENT) return error_ = errno;

    target_ = behind_links(target_);
    const open_mode mode = exists ? mode_beside(old) : open_mode::create;
    do {
        temporary_ = temporary_beside(target_);
        error_ = file_.open(temporary_, mode);
    } while (error_ == EEXIST); // left by a crash, or by another machine on the same network folder
    if (error_) temporary_.clear();
    return error_;
}

int file_replacement::write(const void* buffer, std::int64_t count)
{
    if (error_ == 0) error_ = file_.is_open() ? file_.write(buffer, count) : EBADF;
    return error_;
}

int file_replacement::commit()
{
    if (error_ == 0 && !file_.is_open()) error_ = EBADF;
    if (error_ == 0) error_ = file_.sync();
    const int closed = file_.close();
    if (error_ == 0) error_ = closed;
    if (error_ == 0 && !direct_) {
        struct stat old;
        if (stat(target_.c_str(), &old) == 0) {
            // Only root may give a file away; the mode comes second because a new owner clears parts of it.
            if (chown(temporary_.c_str(), old.st_uid, old.st_gid) != 0) errno = 0;
            chmod(temporary_.c_str(), old.st_mode & 07777);
        }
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

int staged_file::open(std::string_view path, bool is_private)
{
    abandon();
    private_ = is_private;
    target_ = behind_links(native_path(path));
    struct stat old;
    if (stat(target_.c_str(), &old) == 0 && !S_ISREG(old.st_mode))
        return error_ = S_ISDIR(old.st_mode) ? EISDIR : EINVAL;
    do {
        temporary_ = temporary_beside(target_);
        error_ = file_.open(temporary_, private_ ? open_mode::create_private : open_mode::create);
    } while (error_ == EEXIST);
    if (error_) temporary_.clear();
    return error_;
}

int staged_file::write(const void* buffer, std::int64_t count)
{
    if (error_ == 0) error_ = file_.is_open() ? file_.write(buffer, count) : EBADF;
    return error_;
}

int staged_file::commit(bool flush)
{
    if (error_ == 0 && !file_.is_open()) error_ = EBADF;
    if (error_ == 0 && flush) error_ = file_.sync();
    const int closed = file_.close();
    if (error_ == 0) error_ = closed;
    if (error_ == 0 && !private_) {
        if (const auto old = examine_access(target_)) set_access(temporary_, *old);
    }
    if (error_ == 0 && rename(temporary_.c_str(), target_.c_str()) != 0) error_ = errno;
    const int result = error_;
    if (result == 0) temporary_.clear();
    abandon();
    return result;
}

void staged_file::abandon()
{
    file_.close();
    if (!temporary_.empty()) unlink(temporary_.c_str());
    temporary_.clear();
    error_ = 0;
}

} // namespace platform
