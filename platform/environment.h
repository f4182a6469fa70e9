#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform
{

std::optional<std::string> get_environment(std::string_view name);
// An empty value removes the variable.
bool set_environment(std::string_view name, std::string_view value);
std::vector<std::string> environment_names();

} // namespace platform
