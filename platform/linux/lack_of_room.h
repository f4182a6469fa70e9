#pragma once

namespace platform {

// Returns the error of a system call that writes, and counts those for lacks_of_room().
int noted(int error);

} // namespace platform
