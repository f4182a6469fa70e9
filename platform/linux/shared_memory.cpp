#include "platform/shared_memory.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

namespace {

int write_all(int handle, const void* bytes, std::int64_t count)
{
    const char* from = static_cast<const char*>(bytes);
    for (std::int64_t done = 0; done < count;) {
        const ssize_t written = pwrite(handle, from + done, static_cast<std::size_t>(count - done), done);
        if (written < 0 && errno != EINTR) return errno;
        if (written > 0) done += written;
    }
    return 0;
}

} // namespace

shared_memory::~shared_memory()
{
    if (handle_ >= 0) close(handle_);
    if (!own_name_.empty()) shm_unlink(own_name_.c_str());
}

int shared_memory::open(std::string_view name)
{
    handle_ = shm_open(('/' + std::string(name)).c_str(), O_RDONLY, 0);
    return handle_ < 0 ? errno : 0;
}

int shared_memory::create(std::string_view name, const void* bytes, std::int64_t count)
{
    const std::string path = '/' + std::string(name);
    handle_ = shm_open(path.c_str(), O_RDWR | O_CREAT | O_EXCL, 0600);
    if (handle_ < 0) return errno == EEXIST ? open(name) : errno;
    own_name_ = path;
    return write_all(handle_, bytes, count);
}

std::int64_t shared_memory::size() const
{
    struct stat state;
    return handle_ >= 0 && fstat(handle_, &state) == 0 ? state.st_size : 0;
}

bool shared_memory::read(std::int64_t offset, void* buffer, std::int64_t count) const
{
    char* to = static_cast<char*>(buffer);
    while (count > 0) {
        const ssize_t done = pread(handle_, to, static_cast<std::size_t>(count), offset);
        if (done < 0 && errno == EINTR) continue;
        if (done <= 0) return false;
        to += done;
        offset += done;
        count -= done;
    }
    return true;
}

} // namespace platform
