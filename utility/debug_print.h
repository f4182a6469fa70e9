#pragma once

namespace TUtils {

// A line for whoever debugs the program; it is cut after 4095 bytes.
[[gnu::format(printf, 1, 2)]] void debugPrint(const char* format, ...);

} // namespace TUtils
