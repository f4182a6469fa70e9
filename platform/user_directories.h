#pragma once

#include <string>

namespace platform {

// Where the desktop keeps what belongs to the user: the settings and data of programs, and documents.
std::string settings_directory();
std::string own_settings_directory(); // root's, also while it serves its caller (see caller.h)
std::string data_directory();
std::string documents_directory();

} // namespace platform
