#include "platform/console.h"

#include "platform/environment.h"
#include "platform/file.h"

#include <cerrno>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

bool console_has_colors()
{
    return isatty(STDOUT_FILENO) && get_environment("TERM").value_or("dumb") != "dumb" &&
           !get_environment("NO_COLOR");
}

bool output_is_read()
{
    struct stat output;
    const bool is_kept =
        fstat(STDOUT_FILENO, &output) == 0 && (S_ISFIFO(output.st_mode) || S_ISREG(output.st_mode));
    return is_kept || isatty(STDOUT_FILENO) || isatty(STDERR_FILENO) || isatty(STDIN_FILENO);
}

bool input_is_terminal()
{
    return isatty(STDIN_FILENO);
}

bool console_size(int& columns, int& rows)
{
    winsize size;
    if (ioctl(STDOUT_FILENO, TIOCGWINSZ, &size) != 0 || size.ws_col == 0 || size.ws_row == 0) return false;
    columns = size.ws_col;
    rows = size.ws_row;
    return true;
}

int redirect_stream(std::FILE* stream, std::string_view path)
{
    file target;
    if (const int error = target.open(path, open_mode::write)) return error;
    std::fflush(stream);
    return dup2(target.descriptor(), fileno(stream)) < 0 ? errno : 0;
}

} // namespace platform
