#pragma once

#include "platform/process.h"

#include <string_view>

namespace platform {

// Starts the program that hands a file or an address to whatever the user's desktop opens it with. Its status
// is 0 when that was possible; some go on for as long as the document is open.
//
// An administrator's program does it as the user who called sudo or pkexec: no browser may run as root. EPERM
// without such a user.
int open_document(process& opener, std::string_view target);

} // namespace platform
