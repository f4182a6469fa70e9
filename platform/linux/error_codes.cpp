#include "platform/error_codes.h"

#include <cerrno>

namespace platform {

namespace {

struct entry {
    int error; // 0 where no call of this system leads to the code
    int code;
    const char* text;
};

// Several errors may share a code; the first line with the code gives its text.
constexpr entry table[] = {
    {ENOENT, 2, "The system cannot find the file specified."},
    {ENOTDIR, path_not_found, "The system cannot find the path specified."},
    {EMFILE, 4, "The system cannot open the file."},
    {ENFILE, 4, nullptr},
    {EACCES, access_denied, "Access is denied."},
    {EPERM, access_denied, nullptr},
    {EBADF, invalid_handle, "The handle is invalid."},
    {ENOMEM, 8, "Not enough memory resources are available to process this command."},
    {EXDEV, 17, "The system cannot move the file to a different disk drive."},
    {EROFS, 19, "The media is write protected."},
    {0, general_failure, "The operation failed."},
    {EBUSY, 32, "The process cannot access the file because it is being used by another process."},
    {ETXTBSY, 32, nullptr},
    {EAGAIN, 33, "The process cannot access the file because another process has locked a portion of it."},
    {EOPNOTSUPP, 50, "The request is not supported."},
    {ENOSYS, 50, nullptr},
    {EINVAL, 87, "The parameter is incorrect."},
    {EPIPE, 109, "The pipe has been ended."},
    {ENOSPC, 112, "There is not enough space on the disk."},
    {EDQUOT, 112, nullptr},
    {0, module_not_found, "The specified module could not be found."},
    {ENOTEMPTY, 145, "The directory is not empty."},
    {EEXIST, already_exists, "Cannot create a file when that file already exists."},
    {ENOEXEC, 193, "The file is not a program that this system can run."},
    {ENAMETOOLONG, 206, "The filename or extension is too long."},
    {EFBIG, 223, "The file size exceeds the limit allowed and cannot be saved."},
    {0, more_data, "More data is available."},
    {EISDIR, 336, "An operation is not supported on a directory."},
    {EIO, 1117, "The request could not be performed because of an I/O device error."},
    {ECANCELED, 1223, "The operation was canceled by the user."},
    {ECONNREFUSED, 1225, "The remote computer refused the network connection."},
    {ETIMEDOUT, 1460, "This operation returned because the timeout period expired."},
    {ELOOP, 1921, "The name of the file cannot be resolved by the system."},
};

} // namespace

int code_of_error(int error)
{
    if (error == 0) return 0;
    for (const entry& line : table)
        if (line.error == error) return line.code;
    return general_failure;
}

std::string code_text(int code)
{
    for (const entry& line : table)
        if (line.code == code) return line.text;
    return {};
}

} // namespace platform
