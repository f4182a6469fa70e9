#include "platform/memory_file.h"

#include <fcntl.h>
#include <sys/mman.h>

#include <cerrno>

namespace platform {

int make_memory_file(file& made, const std::string& name, std::size_t size,
                     const std::function<void(char*)>& fill)
{
    made = file(memfd_create(name.c_str(), MFD_CLOEXEC));
    if (!made.is_open()) return errno;
    // Memory that isn't there has to fail here, not in the middle of a write.
    if (const int error = posix_fallocate(made.descriptor(), 0, static_cast<off_t>(size))) return error;
    void* bytes =
        mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_POPULATE, made.descriptor(), 0);
    if (bytes == MAP_FAILED) return errno;
    fill(static_cast<char*>(bytes));
    munmap(bytes, size);
    return 0;
}

std::string path_of(const file& memory_file)
{
    return "/proc/self/fd/" + std::to_string(memory_file.descriptor());
}

} // namespace platform
