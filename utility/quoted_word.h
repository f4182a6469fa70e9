#pragma once

#include <string>
#include <string_view>

namespace TUtils {

// Between double quotes, so that a command line reads it as one word. Backslashes only count before a quote.
std::string quotedWord(std::string_view word);

} // namespace TUtils
