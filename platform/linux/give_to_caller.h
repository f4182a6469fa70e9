#pragma once

#include <string>

namespace platform {

// As the one in caller.h, for an open file or folder, which nobody can exchange meanwhile.
void give_to_caller(int descriptor, const std::string& native);

} // namespace platform
