#include "platform/file.h"

#include "platform/linux/give_to_caller.h"
#include "platform/linux/lack_of_room.h"
#include "platform/linux/place.h"
#include "platform/linux/windows_share.h"
#include "platform/path.h"
#include "platform/unfinished_file.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdio>
#include <utility>

namespace platform {

namespace {

std::atomic<int> lacks = 0;

int flags_of(open_mode mode)
{
    switch (mode) {
    case open_mode::read:
        return O_RDONLY;
    case open_mode::write:
        return O_WRONLY | O_CREAT | O_TRUNC;
    case open_mode::create:
    case open_mode::create_private:
        return O_RDWR | O_CREAT | O_EXCL;
    case open_mode::append:
        return O_WRONLY | O_CREAT | O_APPEND;
    case open_mode::read_write:
        return O_RDWR | O_CREAT;
    case open_mode::update:
        return O_RDWR;
    case open_mode::renew:
        return O_RDWR | O_CREAT | O_TRUNC;
    case open_mode::access:
        return O_RDONLY | O_NONBLOCK;
    }
    return O_RDONLY;
}

int advice_of(access_hint hint)
{
    return hint == access_hint::sequential ? POSIX_FADV_SEQUENTIAL : POSIX_FADV_RANDOM;
}

// Calls transfer(bytes done so far) until `count` bytes have moved, nothing moves any more, or it fails.
template <class Transfer>
int transfer_all(std::int64_t count, std::int64_t& done, Transfer transfer)
{
    done = 0;
    while (done < count) {
        const ssize_t moved = transfer(done);
        if (moved == 0) break;
        if (moved > 0)
            done += moved;
        else if (errno != EINTR)
            return noted(errno);
    }
    return 0;
}

// Writing nothing without an error would go on for ever; no file does it, but a device may.
int written(int error, std::int64_t done, std::int64_t count)
{
    return error == 0 && done < count ? EIO : error;
}

// Looks at a few pages. True for files that we may not ask about, too.
bool seems_cached(int handle, std::int64_t offset, std::int64_t count)
{
    constexpr std::int64_t samples = 8;
    const std::int64_t page = sysconf(_SC_PAGESIZE);
    const std::int64_t begin = offset / page * page;
    const auto bytes = static_cast<std::size_t>(offset + count - begin);
    void* memory = mmap(nullptr, bytes, PROT_READ, MAP_SHARED, handle, begin);
    if (memory == MAP_FAILED) return true;
    int cached = 0;
    for (std::int64_t i = 0; i < samples; i++) {
        unsigned char state = 1;
        mincore(static_cast<char*>(memory) + count * i / samples / page * page, 1, &state);
        cached += state & 1;
    }
    munmap(memory, bytes);
    return cached > samples / 2;
}

int result_of(int returned)
{
    return returned == 0 ? 0 : noted(errno);
}

std::string folder_path(std::string_view path)
{
    std::string native = native_path(path);
    native.resize(native.find_last_not_of('/') + 1);
    return native;
}

// Calls change(folder, name).
template <class Change>
int change_at(std::string_view path, Change change)
{
    place at;
    const int error = at.find(path);
    return error == 0 ? result_of(change(at.folder(), at.name())) : error;
}

} // namespace

// A file that is too large for whoever has started us isn't so for others.
int noted(int error)
{
    if (error == ENOSPC || error == EDQUOT || error == EFBIG) lacks++;
    return error;
}

int lacks_of_room()
{
    return lacks;
}

file::~file()
{
    close();
}

file::file(file&& other) noexcept : handle_(std::exchange(other.handle_, -1)) {}

file& file::operator=(file&& other) noexcept
{
    if (this != &other) {
        close();
        handle_ = std::exchange(other.handle_, -1);
    }
    return *this;
}

int file::open(std::string_view path, open_mode mode, access_hint hint)
{
    return open_kind(path, mode, hint, false);
}

int file::open_ordinary(std::string_view path, open_mode mode, access_hint hint)
{
    return open_kind(path, mode, hint, true);
}

int file::open_kind(std::string_view path, open_mode mode, access_hint hint, bool is_ordinary)
{
    close();
    file found;
    struct stat status;
    const int flags = flags_of(mode);
    const mode_t rights = mode == open_mode::create_private ? 0600 : 0666;
    if (mode == open_mode::read && !is_ordinary) {
        do {
            found = file(::open(native_path(path).c_str(), flags | O_CLOEXEC));
        } while (!found.is_open() && errno == EINTR);
        if (!found.is_open() || fstat(found.descriptor(), &status) != 0) return errno;
    } else {
        place at(mode == open_mode::read ? place::purpose::read : place::purpose::change);
        if (const int error = at.find(path)) return error;
        // Only what has turned out to be the right one is emptied.
        const int waits = is_ordinary ? O_NONBLOCK : 0;
        if (const int error = at.open(found, status, (flags & ~O_TRUNC) | waits, rights)) return noted(error);
        if ((flags & O_TRUNC) && S_ISREG(status.st_mode) && status.st_size > 0)
            if (const int error = found.truncate(0)) return error;
    }
    if (S_ISDIR(status.st_mode) && mode != open_mode::access) return EISDIR;
    if (is_ordinary && !S_ISREG(status.st_mode)) return EINVAL;
    if (hint != access_hint::none) posix_fadvise(found.descriptor(), 0, 0, advice_of(hint));
    *this = std::move(found);
    return 0;
}

int file::close()
{
    if (handle_ < 0) return 0;
    // The descriptor is gone even when a signal came in between; a second try could close somebody else's.
    const int error = result_of(::close(std::exchange(handle_, -1)));
    return error == EINTR ? 0 : error;
}

int file::read(void* buffer, std::int64_t count, std::int64_t& done)
{
    return transfer_all(count, done, [&](std::int64_t at) {
        return ::read(handle_, static_cast<char*>(buffer) + at, static_cast<std::size_t>(count - at));
    });
}

int file::read_at(std::int64_t offset, void* buffer, std::int64_t count, std::int64_t& done) const
{
    return transfer_all(count, done, [&](std::int64_t at) {
        return ::pread(handle_, static_cast<char*>(buffer) + at, static_cast<std::size_t>(count - at),
                       offset + at);
    });
}

int file::read_whole(std::string& text) const
{
    std::int64_t bytes = 0;
    if (const int error = size(bytes)) return error;
    text.resize(static_cast<std::size_t>(bytes));
    const int error = read_at(0, text.data(), bytes, bytes);
    text.resize(static_cast<std::size_t>(bytes));
    return error;
}

bool file::read_uncached(std::int64_t offset, void* buffer, std::int64_t count)
{
    if (seems_cached(handle_, offset, count)) return false;
    const int flags = fcntl(handle_, F_GETFL);
    if (flags < 0 || fcntl(handle_, F_SETFL, flags | O_DIRECT) != 0) return false;
    std::int64_t done = 0;
    const int error = read_at(offset, buffer, count, done);
    fcntl(handle_, F_SETFL, flags);
    return error == 0 && done == count;
}

int file::write(const void* buffer, std::int64_t count)
{
    std::int64_t done;
    const int error = transfer_all(count, done, [&](std::int64_t at) {
        return ::write(handle_, static_cast<const char*>(buffer) + at, static_cast<std::size_t>(count - at));
    });
    return written(error, done, count);
}

int file::write_at(std::int64_t offset, const void* buffer, std::int64_t count)
{
    std::int64_t done;
    const int error = transfer_all(count, done, [&](std::int64_t at) {
        return ::pwrite(handle_, static_cast<const char*>(buffer) + at, static_cast<std::size_t>(count - at),
                        offset + at);
    });
    return written(error, done, count);
}

int file::seek(std::int64_t distance, from where, std::int64_t& position)
{
    const int whence = where == from::begin ? SEEK_SET : where == from::current ? SEEK_CUR : SEEK_END;
    const off_t reached = lseek(handle_, distance, whence);
    if (reached < 0) return errno;
    position = reached;
    return 0;
}

int file::size(std::int64_t& bytes) const
{
    struct stat status;
    if (fstat(handle_, &status) != 0) return errno;
    bytes = status.st_size;
    return 0;
}

int file::truncate(std::int64_t bytes)
{
    return result_of(ftruncate(handle_, bytes));
}

int file::sync()
{
    const int error = result_of(fsync(handle_));
    // Devices and pipes have no disk behind them.
    return error == EINVAL || error == EROFS ? 0 : error;
}

bool file::try_lock(bool exclusive)
{
    int error = lock(handle_, exclusive);
    if (error == EBADF && exclusive) {
        // Servers lock a file for one alone only where it is open for writing.
        file writable(::open(("/proc/self/fd/" + std::to_string(handle_)).c_str(), O_RDWR | O_CLOEXEC));
        if (writable.is_open()) error = lock(writable.descriptor(), true);
        if (writable.is_open() && error == 0) *this = std::move(writable);
    }
    // Some network folders know no locks at all; that mustn't keep anybody out.
    return error != EWOULDBLOCK;
}

std::uint64_t file_info::stamp() const
{
    std::uint64_t all = identity;
    for (const std::int64_t value : {size, modified, modified_ns})
        all = (all ^ static_cast<std::uint64_t>(value)) * 0x9e3779b97f4a7c15u;
    return all;
}

static file_info info_of(const struct stat& status)
{
    file_info info;
    info.size = status.st_size;
    info.modified = status.st_mtim.tv_sec;
    info.modified_ns = status.st_mtim.tv_nsec;
    info.identity = status.st_ino + status.st_dev * 0x9e3779b97f4a7c15u;
    info.directory = S_ISDIR(status.st_mode);
    info.regular = S_ISREG(status.st_mode);
    return info;
}

std::optional<file_info> examine(std::string_view path)
{
    struct stat status;
    if (stat(native_path(path).c_str(), &status) != 0) return std::nullopt;
    return info_of(status);
}

std::optional<file_info> examine(const file& opened)
{
    struct stat status;
    if (fstat(opened.descriptor(), &status) != 0) return std::nullopt;
    return info_of(status);
}

std::optional<file_info> examine_anew(std::string_view path)
{
    const std::string native = native_path(path);
    struct statx status;
    const auto ask = [&](const std::string& at) {
        return statx(AT_FDCWD, at.c_str(), AT_STATX_FORCE_SYNC, STATX_BASIC_STATS, &status) == 0;
    };
    if (!ask(native)) {
        // A file that was missing stays so until its folder has been asked.
        ask(native.substr(0, native.find_last_of('/') + 1) + ".");
        if (!ask(native)) return std::nullopt;
    }
    struct stat known = {};
    known.st_dev = makedev(status.stx_dev_major, status.stx_dev_minor);
    known.st_ino = status.stx_ino;
    known.st_mode = status.stx_mode;
    known.st_size = static_cast<off_t>(status.stx_size);
    known.st_mtim = {status.stx_mtime.tv_sec, status.stx_mtime.tv_nsec};
    return info_of(known);
}

bool is_link(std::string_view path)
{
    struct stat status;
    return lstat(native_path(path).c_str(), &status) == 0 && S_ISLNK(status.st_mode);
}

std::optional<volume_info> examine_volume(std::string_view path)
{
    const std::string native = native_path(path);
    struct stat status;
    struct statvfs system;
    if (stat(native.c_str(), &status) != 0 || statvfs(native.c_str(), &system) != 0) return std::nullopt;
    return volume_info{status.st_dev, static_cast<std::int64_t>(system.f_bfree * system.f_frsize)};
}

int remove_file(std::string_view path)
{
    const unfinished_file::creation both_names; // see remove_at()
    return change_at(path, remove_at);
}

int make_executable(const file& opened)
{
    struct stat now;
    if (fstat(opened.descriptor(), &now) != 0) return errno;
    const mode_t mode = now.st_mode | (now.st_mode & 0444) >> 2;
    return mode == now.st_mode ? 0 : result_of(fchmod(opened.descriptor(), mode & 07777));
}

int rename_file(std::string_view from, std::string_view to)
{
    const unfinished_file::creation both_names; // see put_in_place()
    place source, target;
    if (const int error = source.find(from)) return error;
    if (const int error = target.find(to)) return error;
    return noted(put_in_place(source.folder(), source.name(), target.folder(), target.name()));
}

int link_file(std::string_view path, std::string_view name)
{
    place source;
    if (const int error = source.find(path)) return error;
    return change_at(name, [&](int folder, const char* own) {
        return linkat(source.folder(), source.name(), folder, own, 0);
    });
}

int make_directory(std::string_view path)
{
    place at;
    if (const int error = at.find(folder_path(path))) return error;
    if (mkdirat(at.folder(), at.name(), 0777) != 0) return noted(errno);
    give_to_caller(at);
    return 0;
}

int make_private_directory(std::string_view path)
{
    return change_at(folder_path(path),
                     [](int folder, const char* name) { return mkdirat(folder, name, 0700); });
}

int make_directories(std::string_view path)
{
    const std::string native = folder_path(path);
    if (native.empty()) return 0;
    int error = make_directory(native);
    const std::size_t name = native.rfind('/');
    if (error == ENOENT && name != native.npos && name > 0) {
        if (const int above = make_directories(native.substr(0, name))) return above;
        error = make_directory(native);
    }
    if (error == 0) return 0;
    // What stands there already may refuse it for other reasons than EEXIST: a read-only disk, say.
    place inside;
    const int missing = inside.find(native + "/.");
    return missing == ENOENT ? error : missing;
}

int remove_directory(std::string_view path)
{
    return change_at(folder_path(path),
                     [](int folder, const char* name) { return unlinkat(folder, name, AT_REMOVEDIR); });
}

bool is_remote(std::string_view path)
{
    struct statfs system;
    if (statfs(native_path(path).c_str(), &system) != 0) return false;
    if (is_windows_share(system)) return true;
    switch (static_cast<std::uint32_t>(system.f_type)) {
    case NFS_SUPER_MAGIC:
    case FUSE_SUPER_MAGIC: // sshfs, say
    case AFS_SUPER_MAGIC:
    case CODA_SUPER_MAGIC:
    case CEPH_SUPER_MAGIC:
    case V9FS_MAGIC:
    case 0x0bd00bd0: // Lustre
    case 0x19830326: // BeeGFS
    case 0x47504653: // GPFS
        return true;
    default:
        return false;
    }
}

} // namespace platform
