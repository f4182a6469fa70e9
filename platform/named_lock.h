#pragma once

#include "platform/file.h"

namespace platform {

// Many locks in one file, each with a name of its own. Like file::try_lock(), it ends when the file is
// closed.
bool try_lock_name(const file& locks, std::string_view name, bool exclusive);

} // namespace platform
