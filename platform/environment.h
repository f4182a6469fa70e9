#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

std::optional<std::string> get_environment(std::string_view name);
std::vector<std::string> environment_names();

// An empty value removes the variable.
//
// The first is for the time before threads start: libraries read the process's own environment whenever they
// like, and changing it under their eyes crashes them. The second may be called at any time. It holds for
// everybody who asks here; programs that we start and libraries that should know of it are handed
// changed_environment().
bool set_environment(std::string_view name, std::string_view value);
bool override_environment(std::string_view name, std::string_view value);

// Every variable as NAME=value.
std::vector<std::string> changed_environment();

// Replaces each %NAME% by the variable's value. What names no variable stays.
std::string expand_environment(std::string_view text);

} // namespace platform
