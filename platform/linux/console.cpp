#include "platform/console.h"

#include "platform/environment.h"

#include <sys/ioctl.h>
#include <unistd.h>

namespace platform {

bool console_has_colors()
{
    return isatty(STDOUT_FILENO) && get_environment("TERM").value_or("dumb") != "dumb" &&
           !get_environment("NO_COLOR");
}

bool console_size(int& columns, int& rows)
{
    winsize size;
    if (ioctl(STDOUT_FILENO, TIOCGWINSZ, &size) != 0 || size.ws_col == 0 || size.ws_row == 0) return false;
    columns = size.ws_col;
    rows = size.ws_row;
    return true;
}

} // namespace platform
