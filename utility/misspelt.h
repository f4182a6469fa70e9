#pragma once

#include <string_view>

namespace TUtils {

// One letter is missing, added, wrong, or two are exchanged. Numbers at the end tell names apart.
bool isMisspelt(std::string_view name, std::string_view right);

} // namespace TUtils
