#pragma once

#include <cstdio>
#include <string_view>

namespace platform {

// std::fopen for paths as users write them; null leaves errno set. A folder is refused, which the C library
// only notices at the first read. An 'S' in the mode promises to read from start to end, 't' changes nothing.
std::FILE* open_c_file(std::string_view path, const char* mode);

} // namespace platform
