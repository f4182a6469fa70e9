#include "player/base/exceptions.h"

#include <cstring>

namespace io {

file_error::file_error(std::string name, int error) : exception(std::move(name), std::strerror(error)) {}

} // namespace io
