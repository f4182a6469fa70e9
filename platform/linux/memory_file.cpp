#include "platform/memory_file.h"

#include <sys/mman.h>

#include <cerrno>

namespace platform {

int make_memory_file(file& made, const std::string& name, std::string_view content)
{
    made = file(memfd_create(name.c_str(), MFD_CLOEXEC));
    if (!made.is_open()) return errno;
    return made.write(content.data(), static_cast<std::int64_t>(content.size()));
}

std::string path_of(const file& memory_file)
{
    return "/proc/self/fd/" + std::to_string(memory_file.descriptor());
}

} // namespace platform
