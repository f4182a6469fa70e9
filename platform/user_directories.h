#pragma once

#include <string>

namespace platform {

// Where the desktop keeps what belongs to the user: the settings and data of programs, and documents.
std::string settings_directory();
std::string data_directory();
std::string documents_directory();

} // namespace platform
