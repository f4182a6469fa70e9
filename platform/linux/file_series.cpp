#include "platform/file_series.h"

#include "platform/file.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <cerrno>

namespace platform {

namespace {

thread_local file_series* here = nullptr;

int sync_file(const std::string& native)
{
    file written(open(native.c_str(), O_RDONLY | O_CLOEXEC));
    if (!written.is_open()) return errno == ENOENT ? 0 : errno; // somebody has taken it away already
    return written.sync();
}

} // namespace

file_series::part::part(file_series& series) : outer_(here)
{
    here = &series;
}

file_series::part::~part()
{
    here = outer_;
}

bool file_series::take(const file& written, const std::string& native)
{
    struct stat old;
    if (!here || lstat(native.c_str(), &old) == 0) return false;
    // It begins to go to the disk now, so that the flush has little to wait for.
    sync_file_range(written.descriptor(), 0, 0, SYNC_FILE_RANGE_WRITE);
    const std::lock_guard lock(here->mutex_);
    here->files_.push_back(native);
    return true;
}

int file_series::flush(std::string& failed)
{
    std::vector<std::string> files;
    {
        const std::lock_guard lock(mutex_);
        files.swap(files_);
    }
    for (const std::string& path : files)
        if (const int error = sync_file(path)) {
            failed = path;
            return error;
        }
    return 0;
}

} // namespace platform
