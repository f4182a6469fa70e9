#include "platform/c_file.h"
#include "player/base/streams.h"

#include <cerrno>

namespace io {

file::file(const std::string& path, const char* mode) : file_(platform::open_c_file(path, mode)), name_(path)
{
    if (!file_) throw open_error(path, errno);
}

file::~file()
{
    if (file_) std::fclose(file_);
}

std::int64_t file::read(void* buffer, std::int64_t count)
{
    if (!buffer) {
        if (std::fseek(file_, count, SEEK_CUR) != 0) throw seek_error(name_, errno);
        return count;
    }
    if (count <= 0) return 0;
    const std::size_t done = std::fread(buffer, 1, static_cast<std::size_t>(count), file_);
    if (std::ferror(file_)) throw read_error(name_, errno);
    return static_cast<std::int64_t>(done);
}

void file::write(const void* buffer, std::int64_t count)
{
    if (count <= 0) return;
    const auto size = static_cast<std::size_t>(count);
    if (std::fwrite(buffer, 1, size, file_) != size) throw write_error(name_, errno);
}

void file::flush()
{
    if (std::fflush(file_) != 0) throw write_error(name_, errno);
}

void file::close()
{
    std::FILE* closing = file_;
    file_ = nullptr;
    if (closing && std::fclose(closing) != 0) throw write_error(name_, errno);
}

namespace {

// Another program of ours that writes the file keeps readers out, and readers keep writers out: therefore a
// writer may empty the file only once it has the lock.
int open_locked(platform::file& file, const std::string& path, bool write)
{
    const auto mode = write ? platform::open_mode::read_write : platform::open_mode::read;
    if (int error = file.open(path, mode, platform::access_hint::sequential)) return error;
    if (!file.try_lock(write)) return EBUSY;
    const int error = write ? file.truncate(0) : 0;
    return error == EINVAL ? 0 : error; // devices and pipes have no length
}

} // namespace

llfile::llfile(const std::string& path, bool write) : name_(path)
{
    if (open_locked(file_, path, write) != 0) throw open_error(path, "CreateFile");
}

std::int64_t llfile::read(void* buffer, std::int64_t count)
{
    if (!buffer) {
        if (seek(count, platform::file::from::current) < 0) throw seek_error(name_, "SetFilePointer");
        return count;
    }
    std::int64_t done = 0;
    if (count > 0 && file_.read(buffer, count, done) != 0) throw read_error(name_, "ReadFile");
    return done;
}

void llfile::write(const void* buffer, std::int64_t count)
{
    if (count > 0 && file_.write(buffer, count) != 0) throw write_error(name_, "WriteFile");
}

void llfile::close()
{
    if (file_.is_open() && file_.close() != 0) throw write_error(name_, "CloseHandle");
}

std::int64_t llfile::seek(std::int64_t distance, platform::file::from where)
{
    std::int64_t position = 0;
    return file_.seek(distance, where, position) == 0 ? position : -1;
}

std::int64_t llfile::tell()
{
    return seek(0, platform::file::from::current);
}

file_replacement::file_replacement(const std::string& path) : name_(path)
{
    if (const int error = file_.open(path)) throw open_error(path, error);
}

void file_replacement::write(const void* buffer, std::int64_t count)
{
    const int error = count > 0 ? file_.write(buffer, count) : 0;
    if (error) throw write_error(name_, error);
}

void file_replacement::commit()
{
    if (const int error = file_.commit()) throw write_error(name_, error);
}

} // namespace io
