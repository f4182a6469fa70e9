#include "platform/file.h"

#include "platform/caller.h"
#include "platform/linux/links.h"
#include "platform/path.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <utility>

namespace platform {

namespace {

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
            return errno;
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
    return returned == 0 ? 0 : errno;
}

// Calls change(path) unless a stranger's link leads to another place.
template <class Change>
int change_at(std::string_view path, Change change)
{
    const std::string native = native_path(path);
    const int error = check_way(native);
    return error == 0 ? result_of(change(native.c_str())) : error;
}

} // namespace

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
    close();
    const std::string native = native_path(path);
    const mode_t rights = mode == open_mode::create_private ? 0600 : 0666;
    if (flags_of(mode) & O_CREAT)
        if (const int error = check_way(native + "/.")) return error;
    int handle;
    do {
        handle = ::open(native.c_str(), flags_of(mode) | O_CLOEXEC, rights);
    } while (handle < 0 && errno == EINTR);
    if (handle < 0) return errno;

    struct stat status;
    if (fstat(handle, &status) == 0 && S_ISDIR(status.st_mode)) {
        ::close(handle);
        return EISDIR;
    }
    if (hint != access_hint::none) posix_fadvise(handle, 0, 0, advice_of(hint));
    handle_ = handle;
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
    // Some network folders know no locks at all; that mustn't keep anybody out.
    return flock(handle_, (exclusive ? LOCK_EX : LOCK_SH) | LOCK_NB) == 0 || errno != EWOULDBLOCK;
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
    return change_at(path, unlink);
}

int make_executable(std::string_view path)
{
    const std::string native = native_path(path);
    struct stat now;
    if (stat(native.c_str(), &now) != 0) return errno;
    return result_of(chmod(native.c_str(), now.st_mode | (now.st_mode & 0444) >> 2));
}

int rename_file(std::string_view from, std::string_view to)
{
    const std::string source = native_path(from);
    if (const int error = check_way(source)) return error;
    return change_at(to, [&](const char* target) { return rename(source.c_str(), target); });
}

int move_file(std::string_view from, std::string_view to)
{
    const int error = rename_file(from, to);
    if (error != EXDEV) return error;
    // Beside the target first, so that it is never half a file. The copy has the mode of the original.
    const std::string source = native_path(from), copy = native_path(to) + ".moved";
    remove_file(copy); // left by a crash
    std::error_code failure;
    std::filesystem::copy_file(source, copy, failure);
    if (failure) return failure.value();
    const int renamed = rename_file(copy, to);
    return renamed == 0 ? remove_file(source) : (remove_file(copy), renamed);
}

int make_directory(std::string_view path)
{
    const int error = change_at(path, [](const char* folder) { return mkdir(folder, 0777); });
    if (error == 0) give_to_caller(path);
    return error;
}

int make_private_directory(std::string_view path)
{
    return change_at(path, [](const char* folder) { return mkdir(folder, 0700); });
}

int make_directories(std::string_view path)
{
    const std::string native = native_path(path);
    if (const int error = check_way(native + "/.")) return error;
    std::size_t end = 0;
    while (end < native.size()) {
        end = std::min(native.find('/', end + 1), native.size());
        const std::string level = native.substr(0, end);
        if (mkdir(level.c_str(), 0777) == 0) {
            give_to_caller(level);
            continue;
        }
        // What stands there already may refuse mkdir for other reasons than EEXIST: a read-only disk, say.
        const int error = errno;
        const auto info = examine(level);
        if (!info) return error;
        if (!info->directory) return ENOTDIR;
    }
    return 0;
}

int remove_directory(std::string_view path)
{
    return change_at(path, rmdir);
}

bool is_remote(std::string_view path)
{
    struct statfs system;
    if (statfs(native_path(path).c_str(), &system) != 0) return false;
    switch (static_cast<std::uint32_t>(system.f_type)) {
    case NFS_SUPER_MAGIC:
    case SMB_SUPER_MAGIC:
    case CIFS_SUPER_MAGIC:
    case SMB2_SUPER_MAGIC:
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

mapped_file::~mapped_file()
{
    if (data_) munmap(const_cast<std::byte*>(data_), size_);
}

mapped_file::mapped_file(mapped_file&& other) noexcept
    : data_(std::exchange(other.data_, nullptr)), size_(std::exchange(other.size_, 0))
{
}

mapped_file& mapped_file::operator=(mapped_file&& other) noexcept
{
    std::swap(data_, other.data_);
    std::swap(size_, other.size_);
    return *this;
}

int mapped_file::open(std::string_view path)
{
    *this = mapped_file();
    file source;
    std::int64_t bytes = 0;
    if (int error = source.open(path, open_mode::read)) return error;
    if (int error = source.size(bytes)) return error;
    if (bytes == 0) return 0; // an empty file can't be mapped, and needn't
    void* memory =
        mmap(nullptr, static_cast<std::size_t>(bytes), PROT_READ, MAP_PRIVATE, source.descriptor(), 0);
    if (memory == MAP_FAILED) return errno;
    data_ = static_cast<const std::byte*>(memory);
    size_ = static_cast<std::size_t>(bytes);
    return 0;
}

} // namespace platform
