#pragma once

#include "platform/file.h"

#include <string>
#include <string_view>

// Root does what some files say. Whoever may write to a folder can exchange them at any time, so the open
// file counts, not what was at its name before.
namespace platform {

// Opens an existing file that nobody but root can have written: it is root's, no link, and closed to changes
// by others. What else is there is EPERM. All other users may open any file. One of the user who has called
// sudo does as well if that is said.
int open_own_file(file& opened, std::string_view path, open_mode mode, bool callers_too = false);

// Leads to this program itself, to read or to start it, whatever lies at program_path() by now.
extern const char* const own_program;

// On the way to the file or in its place, the link that keeps root from changing it; empty when there is
// none.
std::string link_in_way(std::string_view path);

std::string owner_name(std::string_view path); // of a link, who has made it; empty when nothing is there

} // namespace platform
