#pragma once

#include "platform/file.h"

#include <functional>
#include <string>

namespace platform {

// A file that lies in no folder and is gone with the process. `fill` writes its bytes, `size` of them.
int make_memory_file(file& made, const std::string& name, std::size_t size,
                     const std::function<void(char*)>& fill);
std::string path_of(const file& memory_file); // for this process, while it is open

} // namespace platform
