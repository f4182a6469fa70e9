#include "platform/linux/place.h"

#include "platform/path.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>

namespace platform {

namespace {

constexpr int most_links = 40; // as the system has it

bool is_root()
{
    return geteuid() == 0;
}

// In a namespace of a user's own the system's root is whoever owns "/", and so are all strangers.
bool is_system(uid_t id)
{
    struct stat top;
    return id == 0 || (stat("/", &top) == 0 && id == top.st_uid);
}

// Such links are followed by the system, since some have no path behind them.
bool is_in_proc(const file& link)
{
    struct statfs disk;
    return fstatfs(link.descriptor(), &disk) == 0 && disk.f_type == PROC_SUPER_MAGIC;
}

std::string target_of(const file& link)
{
    char buffer[PATH_MAX];
    const ssize_t length = readlinkat(link.descriptor(), "", buffer, sizeof buffer);
    return std::string(buffer, static_cast<std::size_t>(std::max<ssize_t>(length, 0)));
}

} // namespace

int place::find(std::string_view path)
{
    const std::string native = native_path(path);
    *this = place(purpose_);
    return native.empty() ? ENOENT : lead(native);
}

// From the folder where we are, if there is one yet.
int place::lead(const std::string& path)
{
    const std::size_t name = path.rfind('/') + 1;
    const std::string way = path.substr(0, name);
    const bool is_whole = path.starts_with('/');
    if (!is_root()) {
        if (!way.empty() || !folder_.is_open())
            if (const int error = enter(way.empty() ? "." : way, 0)) return error;
    } else {
        if (is_whole || !folder_.is_open()) {
            is_public_ = true;
            if (const int error = enter(is_whole ? "/" : ".", 0)) return error;
        }
        for (std::size_t at = 0, end; (at = way.find_first_not_of('/', at)) != way.npos; at = end) {
            end = way.find('/', at);
            if (const int error = step(way.substr(at, end - at))) return error;
        }
    }
    name_ = name < path.size() ? path.substr(name) : ".";
    return 0;
}

int place::enter(const std::string& part, int flags)
{
    file next(openat(folder_.is_open() ? folder() : AT_FDCWD, part.c_str(),
                     O_PATH | O_DIRECTORY | O_CLOEXEC | flags));
    if (!next.is_open()) return errno;
    if (links_ > 0) {
        struct stat status;
        if (fstat(next.descriptor(), &status) != 0) return errno;
        if (owner_ && status.st_uid != *owner_) return EACCES;
        is_public_ = is_public_ && (status.st_mode & S_IXOTH);
    }
    folder_ = std::move(next);
    if (part.starts_with('/')) way_.clear();
    if (part != ".") way_ += part;
    if (!way_.empty() && !way_.ends_with('/')) way_ += '/';
    entry_.close();
    owner_.reset();
    is_in_proc_ = false;
    return 0;
}

int place::step(const std::string& part)
{
    const int error = enter(part, O_NOFOLLOW);
    if (error != ENOTDIR) return error;
    place link = from_here(part); // or a file in the way
    if (!link.folder_.is_open()) return EMFILE;
    if (const int failure = link.follow()) return failure;
    if (link.is_barred()) {
        barred_ = link.barred_;
        return EACCES;
    }
    if (const int failure = link.enter(link.name_, link.is_in_proc_ ? 0 : O_NOFOLLOW)) return failure;
    *this = std::move(link);
    return 0;
}

place place::from_here(const std::string& name) const
{
    place copy(purpose_);
    copy.folder_ = file(fcntl(folder(), F_DUPFD_CLOEXEC, 0));
    copy.way_ = way_;
    copy.name_ = name;
    copy.links_ = links_;
    copy.is_strange_ = is_strange_;
    copy.is_public_ = is_public_;
    return copy;
}

bool place::is_shared() const
{
    struct stat status;
    return fstat(folder(), &status) != 0 || status.st_uid != 0 || (status.st_mode & (S_IWGRP | S_IWOTH));
}

bool place::is_planted() const
{
    struct stat status;
    const uid_t maker = status_.st_uid;
    return fstat(folder(), &status) == 0 && (status.st_mode & S_ISVTX) && (status.st_mode & S_IWOTH) &&
           maker != geteuid() && (maker != status.st_uid || (is_root() && is_system(maker)));
}

// Where there is nothing yet, its folder's owner decides.
uid_t place::owner() const
{
    struct stat status = status_;
    if (!entry_.is_open()) fstat(folder(), &status);
    return status.st_uid;
}

int place::look(int flags)
{
    entry_ = file(openat(folder(), name(), O_PATH | O_CLOEXEC | flags));
    return entry_.is_open() && fstat(entry_.descriptor(), &status_) == 0 ? 0 : errno;
}

int place::follow()
{
    for (;;) {
        const int missing = look(O_NOFOLLOW);
        if (missing) return missing == ENOENT ? 0 : missing;
        if (!S_ISLNK(status_.st_mode)) return 0;
        if (++links_ > most_links) return ELOOP;
        if (is_in_proc(entry_)) {
            is_in_proc_ = true;
            return look(0);
        }
        place behind = from_here({});
        if (!behind.folder_.is_open()) return EMFILE;
        int error = behind.lead(target_of(entry_));
        const uid_t maker = status_.st_uid;
        const bool is_in_way = is_planted();
        if (!is_in_way && (!is_root() || is_system(maker))) {
            if (error) return error;
            *this = std::move(behind);
            continue;
        }
        if (!error) error = behind.follow();
        const bool is_theirs = !is_in_way && !error && !behind.is_barred() && behind.owner() == maker;
        if (!is_theirs && purpose_ == purpose::change) {
            barred_ = path_of(name_);
            return 0;
        }
        if (error) return error;
        if (is_theirs && behind.entry_.is_open()) behind.owner_ = maker;
        if (!is_theirs) behind.is_strange_ = true;
        *this = std::move(behind);
        return 0;
    }
}

int place::open(file& opened, struct stat& status, int flags, mode_t rights)
{
    for (;;) {
        const int follows = is_root() && !is_in_proc_ ? O_NOFOLLOW : 0;
        file found(openat(folder(), name(), flags | follows | O_CLOEXEC, rights));
        if (found.is_open()) {
            if (fstat(found.descriptor(), &status) != 0) return errno;
            if (const int error = check(status)) return error;
            opened = std::move(found);
            return 0;
        }
        if (errno == EINTR) continue;
        if (errno != ELOOP || !follows) return errno;
        if (++links_ > most_links) return ELOOP; // somebody may exchange it for ever
        if (const int error = follow()) return error;
        if (is_barred()) return EACCES;
    }
}

int place::check(const struct stat& status) const
{
    if (!is_root()) return 0;
    if (owner_ && status.st_uid != *owner_) return EACCES;
    if (is_strange_ && !(is_public_ && (status.st_mode & S_IROTH))) return EACCES;
    // Others may have linked a file of root's here.
    const bool has_other_name = S_ISREG(status.st_mode) && status.st_nlink > 1;
    return purpose_ == purpose::change && has_other_name && is_shared() ? EPERM : 0;
}

int place::open_entry(file& opened, int flags) const
{
    file found(openat(folder(), name(), flags | O_NOFOLLOW | O_CLOEXEC));
    if (!found.is_open()) return errno;
    opened = std::move(found);
    return 0;
}

} // namespace platform
