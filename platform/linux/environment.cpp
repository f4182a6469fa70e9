#include "platform/environment.h"

#include <unistd.h>

#include <cstdlib>

namespace platform
{

std::optional<std::string> get_environment(std::string_view name)
{
    const char* value = std::getenv(std::string(name).c_str());
    // An empty variable counts as missing, as set_environment() has it.
    if (!value || !*value) return std::nullopt;
    return value;
}

bool set_environment(std::string_view name, std::string_view value)
{
    const std::string key(name);
    if (value.empty()) return unsetenv(key.c_str()) == 0;
    return setenv(key.c_str(), std::string(value).c_str(), 1) == 0;
}

std::vector<std::string> environment_names()
{
    std::vector<std::string> names;
    for (char** entry = environ; entry && *entry; entry++) {
        const std::string_view text = *entry;
        names.emplace_back(text.substr(0, text.find('=')));
    }
    return names;
}

} // namespace platform
