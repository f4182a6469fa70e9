#pragma once

#include "platform/file.h"

#include <string>
#include <string_view>

namespace platform {

// A file that lies in no folder and is gone with the process.
int make_memory_file(file& made, const std::string& name, std::string_view content);
std::string path_of(const file& memory_file); // for this process, while it is open

} // namespace platform
