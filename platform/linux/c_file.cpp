#include "platform/c_file.h"

#include "platform/path.h"

#include <cerrno>
#include <fcntl.h>
#include <string>
#include <sys/stat.h>

namespace platform {

std::FILE* open_c_file(std::string_view path, const char* mode)
{
    std::string plain_mode;
    bool sequential = false;
    for (const char* m = mode; *m; ++m) {
        if (*m == 'S')
            sequential = true;
        else if (*m != 't')
            plain_mode += *m;
    }
    plain_mode += 'e'; // programs that we start don't inherit it

    std::FILE* file = std::fopen(native_path(path).c_str(), plain_mode.c_str());
    if (!file) return nullptr;
    struct stat info;
    if (fstat(fileno(file), &info) == 0 && S_ISDIR(info.st_mode)) {
        std::fclose(file);
        errno = EISDIR;
        return nullptr;
    }
    if (sequential) posix_fadvise(fileno(file), 0, 0, POSIX_FADV_SEQUENTIAL);
    return file;
}

} // namespace platform
