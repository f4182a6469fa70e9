#pragma once

#include <cstdint>
#include <string_view>

namespace TUtils {

// Bob Jenkins' lookup3 (hashlittle, initial value 0) of the bytes.
std::uint32_t hashString(std::string_view bytes);

} // namespace TUtils
