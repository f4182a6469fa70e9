#include "platform/replace_file.h"

#include "platform/directory.h"
#include "platform/file_series.h"
#include "platform/linux/give_to_caller.h"
#include "platform/linux/lack_of_room.h"
#include "platform/linux/windows_share.h"
#include "platform/path.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>
#include <ctime>
#include <functional>
#include <utility>
#include <vector>

namespace platform {

namespace {

constexpr const char* temporary_prefix = ".zantor-tmp-"; // nobody else calls a file so

// Hidden, so that nobody takes it for a frame of a sequence, and with the target's extension, by which
// libraries choose the format. The next program that replaces this target finds it by its name.
std::string temporary_beside(const std::string& name, int number)
{
    const std::size_t dot = name.rfind('.');
    const bool extension = dot != name.npos && dot > 0 && name.size() - dot <= 16;
    return temporary_prefix + std::to_string(std::hash<std::string>()(name)) + "-" + std::to_string(number) +
           (extension ? name.substr(dot) : "");
}

bool is_at(const file& opened, const place& at, const std::string& name)
{
    struct stat first, second;
    return fstat(opened.descriptor(), &first) == 0 &&
           fstatat(at.folder(), name.c_str(), &second, AT_SYMLINK_NOFOLLOW) == 0 &&
           first.st_dev == second.st_dev && first.st_ino == second.st_ino;
}

// Removes what a program has left that was ended meanwhile. Those that go on hold a lock, which another
// machine may not see.
bool remove_remains(const place& at, const std::string& name)
{
    struct stat status;
    if (fstatat(at.folder(), name.c_str(), &status, AT_SYMLINK_NOFOLLOW) != 0) return errno == ENOENT;
    constexpr std::int64_t day = 24 * 60 * 60;
    const bool is_ours = status.st_uid == geteuid() || geteuid() == 0; // root gives them away first
    if (!S_ISREG(status.st_mode) || !is_ours ||
        (is_remote(at.path_of(name)) && time(nullptr) - status.st_mtime < day))
        return false;
    const file remains(openat(at.folder(), name.c_str(), O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
    return remains.is_open() && lock(remains.descriptor(), true) == 0 && is_at(remains, at, name) &&
           unlinkat(at.folder(), name.c_str(), 0) == 0;
}

// For what is open without a name, or for looking at it alone.
std::string path_of(const file& opened)
{
    return "/proc/self/fd/" + std::to_string(opened.descriptor());
}

// Other users and groups may have rights of their own. After the mode, which would change them.
void copy_access_list(const file& from, const file& to)
{
    constexpr const char* name = "system.posix_acl_access";
    char list[4096];
    const ssize_t size = getxattr(path_of(from).c_str(), name, list, sizeof list);
    const int error = size > 0 ? fsetxattr(to.descriptor(), name, list, static_cast<std::size_t>(size), 0)
                               : fremovexattr(to.descriptor(), name); // what its folder gives to new files
    if (error != 0) errno = 0;                                        // not every disk has such lists
}

// Programs that write /dev/stdout mean the open file behind it, whatever it is called.
bool is_descriptor(const std::string& native)
{
    return native.starts_with("/dev/") || native.starts_with("/proc/");
}

bool is_readable_for_all(const file& opened)
{
    constexpr std::uint32_t readable = S_IRGRP | S_IROTH;
    const auto access = examine_access(opened);
    return access && (access->mode & readable) == readable;
}

} // namespace

struct file_replacement::target : place {
    // Of contents that somebody else may have written. Root doesn't obey what a group may write.
    file_access access_of_strangers() const;
    // Gives the new file a name, for which `make` is called until it has made one.
    int make_temporary(const std::function<int()>& make);

    const platform::file* source = nullptr; // of the contents
    const platform::file* model = nullptr;  // whose owner and rights the new file gets
    std::optional<file_access> access;      // or these
    std::string temporary;                  // empty as long as it has no name
    bool is_settled = false;
};

file_access file_replacement::target::access_of_strangers() const
{
    struct stat status;
    file_access access = {0600, 0, 0};
    if (const auto old = model ? examine_access(*model) : std::nullopt)
        access = {old->mode & 0777, old->owner, old->group};
    else if (fstat(folder(), &status) == 0)
        access = {0644, status.st_uid, status.st_gid};
    if (access.owner == 0) access.mode |= S_IWGRP;
    return access;
}

int file_replacement::target::make_temporary(const std::function<int()>& make)
{
    for (int number = 0;; ++number) {
        temporary = temporary_beside(name(), number);
        const int error = make();
        if (error == 0) return 0;
        if (error == EINTR || (error == EEXIST && remove_remains(*this, temporary))) --number;
        if (error == EINTR || error == EEXIST) continue;
        temporary.clear();
        return error;
    }
}

file_replacement::file_replacement() = default;

file_replacement::~file_replacement()
{
    abandon();
}

int file_replacement::open(std::string_view path, replace_as kind, const platform::file* old)
{
    abandon();
    return error_ = noted(begin(native_path(path), kind, old, {}));
}

int file_replacement::open(std::string_view path, const std::optional<file_access>& access)
{
    abandon();
    return error_ = noted(begin(native_path(path), replace_as::installed, nullptr, access));
}

int file_replacement::begin(const std::string& native, replace_as kind, const platform::file* old,
                            const std::optional<file_access>& access)
{
    const auto behind = examine(native);
    if (behind && behind->directory) return EISDIR;
    direct_ = kind == replace_as::written && behind && (!behind->regular || is_descriptor(native));
    if (direct_) {
        temporary_ = native;
        // Standard output may lead into a log that holds other lines already.
        return file_.open(native, open_mode::append);
    }
    if (behind && !behind->regular) return EINVAL;

    target_ = std::make_unique<target>();
    target& at = *target_;
    if (const int error = at.find(native)) return error;
    if (const int error = at.follow()) return error;
    const bool exists = at.entry().is_open() && !at.is_barred();
    // A rename would replace a write-protected file as well. One that has gone meanwhile is no obstacle.
    const bool is_refused = kind == replace_as::written || kind == replace_as::changed;
    if (exists && is_refused && faccessat(at.folder(), at.name(), W_OK, 0) != 0 && errno != ENOENT)
        return errno;

    // What strangers have put here isn't the new file's model, but what nobody else could read stays secret.
    const bool is_new = !exists || at.is_planted();
    at.source = old;
    if (old && (!is_new || !is_readable_for_all(*old)))
        at.model = old;
    else if (!is_new)
        at.model = &at.entry();
    at.access = access;
    if (kind == replace_as::returned && geteuid() == 0 && at.is_shared())
        at.access = at.access_of_strangers();
    at.is_settled = kind == replace_as::secret;
    // Who may not read the old file can't look into the new one either while it is written.
    const bool is_open = !at.is_settled && !at.access && (!at.model || is_readable_for_all(*at.model));
    return open_temporary(is_open ? open_mode::create : open_mode::create_private);
}

// A new file beside the target, and a lock on it that outlives its closing.
//
// Who may write to the folder can take a new file away before it is whole. Root's would lie there with their
// texts in it, and pass for one that root obeys. So it gets its name at the end. Disks that know no files
// without one get it with its later owner before anything stands in it.
int file_replacement::open_temporary(open_mode mode)
{
    const unfinished_file::creation creation;
    target& at = *target_;
    const mode_t rights = mode == open_mode::create_private ? 0600 : 0666;
    const bool is_exposed = geteuid() == 0 && at.is_shared();
    if (is_exposed) file_ = platform::file(openat(at.folder(), ".", O_TMPFILE | O_RDWR | O_CLOEXEC, rights));
    const bool is_unnamed = file_.is_open() && file_.try_lock(true);
    const auto make = [&] {
        file_ = platform::file(openat(at.folder(), at.temporary.c_str(),
                                      O_RDWR | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, rights));
        if (!file_.is_open()) return errno;
        // Another one may have taken it for remains before it was locked.
        return file_.try_lock(true) && is_at(file_, at, at.temporary) ? 0 : EEXIST;
    };
    if (!is_unnamed)
        if (const int error = at.make_temporary(make)) return error;
    lock_ = platform::file(fcntl(file_.descriptor(), F_DUPFD_CLOEXEC, 0));
    if (!lock_.is_open()) return errno; // too many are open, and it couldn't be given away
    if (is_unnamed) return 0;
    unfinished_.begin(at.folder(), at.temporary);
    if (is_exposed && !at.access)
        settle_access();
    else if (is_exposed) // not every disk has owners
        set_access(lock_, {at.access->mode & 0777, at.access->owner, at.access->group});
    return 0;
}

int file_replacement::name_temporary()
{
    target& at = *target_;
    if (!at.temporary.empty()) return 0;
    const std::string unnamed = path_of(lock_);
    const int error = at.make_temporary([&] {
        const int linked =
            linkat(AT_FDCWD, unnamed.c_str(), at.folder(), at.temporary.c_str(), AT_SYMLINK_FOLLOW);
        return linked == 0 ? 0 : errno;
    });
    if (error == 0) unfinished_.begin(at.folder(), at.temporary);
    return error;
}

const std::string& file_replacement::temporary_path()
{
    const unfinished_file::creation creation;
    if (temporary_.empty() && target_ && name_temporary() == 0)
        temporary_ = target_->path_of(target_->temporary);
    return temporary_;
}

// Puts the new file in the target's place.
int file_replacement::place_temporary()
{
    const unfinished_file::creation creation;
    target& at = *target_;
    if (const int error = name_temporary()) return error;
    const int error = put_in_place(at.folder(), at.temporary.c_str(), at.folder(), at.name());
    if (error == 0) at.temporary.clear();
    return error;
}

int file_replacement::write(const void* buffer, std::int64_t count)
{
    if (error_ == 0) error_ = file_.is_open() ? file_.write(buffer, count) : EBADF;
    return error_;
}

void file_replacement::keep_owner(const platform::file& source)
{
    const auto access = examine_access(source), own = examine_access(lock_);
    if (!access || !own || geteuid() != 0 || !target_ || !target_->is_shared()) return;
    if (access->owner == 0)
        set_mode(lock_, own->mode | (access->mode & (S_IWGRP | S_IWOTH)));
    else if (fchown(lock_.descriptor(), access->owner, access->group) != 0)
        errno = 0; // not every disk has owners
}

void file_replacement::give_to_caller()
{
    if (target_) platform::give_to_caller(lock_, *target_);
}

void file_replacement::settle_access()
{
    if (!target_ || std::exchange(target_->is_settled, true)) return;
    if (target_->access) {
        const int error = set_access(lock_, *target_->access);
        if (error_ == 0) error_ = error;
        return;
    }
    const auto access = target_->model ? examine_access(*target_->model) : std::nullopt;
    if (!access) {
        if (target_->source) keep_owner(*target_->source);
        return give_to_caller();
    }
    // Where others can exchange the old file, it mustn't be theirs to say as whom the new one runs.
    const bool is_exchangeable = geteuid() == 0 && target_->is_shared();
    set_access(lock_, {is_exchangeable ? access->mode & 0777 : access->mode, access->owner, access->group});
    copy_access_list(*target_->model, lock_);
}

int file_replacement::commit(bool flush)
{
    if (error_ == 0 && !file_.is_open()) error_ = EBADF;
    if (error_ == 0 && flush && (direct_ || !file_series::take(file_, target_->path_of(target_->name()))))
        error_ = file_.sync();
    const int closed = file_.close();
    if (error_ == 0) error_ = closed;
    if (error_ == 0 && !direct_) {
        settle_access();
        if (error_ == 0) error_ = noted(place_temporary());
    }
    const int result = error_;
    abandon();
    return result;
}

void file_replacement::abandon()
{
    file_.close();
    if (target_ && !target_->temporary.empty()) unlinkat(target_->folder(), target_->temporary.c_str(), 0);
    unfinished_.finish();
    lock_.close();
    target_.reset();
    temporary_.clear();
    direct_ = false;
}

int replace_file(std::string_view path, std::string_view contents, const file* old)
{
    file_replacement replacement;
    if (int error = replacement.open(path, replace_as::changed, old)) return error;
    if (int error = replacement.write(contents.data(), static_cast<std::int64_t>(contents.size())))
        return error;
    return replacement.commit();
}

// From one disk to another: beside the target first, so that it is never half a file.
static int copy_file(std::string_view from, std::string_view to)
{
    file source;
    file_replacement copy;
    if (const int error = source.open_ordinary(from, open_mode::read)) return error;
    auto access = examine_access(source);
    if (!access) return errno;
    access->mode &= 0777;
    if (const int error = copy.open(to, access)) return error;
    std::vector<char> block(1 << 18);
    for (std::int64_t done = -1; done != 0;) {
        if (const int error = source.read(block.data(), std::ssize(block), done)) return error;
        if (const int error = copy.write(block.data(), done)) return error;
    }
    return copy.commit();
}

int move_file(std::string_view from, std::string_view to)
{
    const int error = rename_file(from, to);
    if (error != EXDEV) return error;
    const int copied = copy_file(from, to);
    return copied == 0 ? remove_file(from) : copied;
}

void remove_remains_in(std::string_view folder)
{
    place at;
    std::vector<directory_entry> entries;
    if (at.find(std::string(folder) + "/.") == 0) read_directory(folder, entries);
    for (const directory_entry& entry : entries)
        if (entry.name.starts_with(temporary_prefix)) remove_remains(at, entry.name);
}

} // namespace platform
