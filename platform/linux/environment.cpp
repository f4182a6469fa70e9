#include "platform/environment.h"

#include <unistd.h>

#include <cstdlib>
#include <map>
#include <mutex>

namespace platform {

namespace {

using variables = std::map<std::string, std::string, std::less<>>;

std::mutex overrides_mutex;

// Never destroyed: threads may still ask while the process ends.
variables& overrides()
{
    static variables& map = *new variables;
    return map;
}

variables all_variables()
{
    variables all;
    for (char** entry = environ; entry && *entry; entry++) {
        const std::string_view text = *entry;
        const std::size_t equals = text.find('=');
        if (equals != text.npos) all.emplace(text.substr(0, equals), text.substr(equals + 1));
    }
    const std::lock_guard lock(overrides_mutex);
    for (const auto& [name, value] : overrides())
        all[name] = value;
    // An empty variable counts as missing, as set_environment() has it.
    std::erase_if(all, [](const auto& variable) { return variable.second.empty(); });
    return all;
}

} // namespace

std::optional<std::string> get_environment(std::string_view name)
{
    {
        const std::lock_guard lock(overrides_mutex);
        const auto found = overrides().find(name);
        if (found != overrides().end())
            return found->second.empty() ? std::nullopt : std::optional(found->second);
    }
    const char* value = std::getenv(std::string(name).c_str());
    if (!value || !*value) return std::nullopt;
    return value;
}

std::vector<std::string> environment_names()
{
    std::vector<std::string> names;
    for (const auto& [name, value] : all_variables())
        names.push_back(name);
    return names;
}

bool set_environment(std::string_view name, std::string_view value)
{
    const std::string key(name);
    if (value.empty()) return unsetenv(key.c_str()) == 0;
    return setenv(key.c_str(), std::string(value).c_str(), 1) == 0;
}

bool override_environment(std::string_view name, std::string_view value)
{
    if (name.empty() || name.find('=') != name.npos) return false;
    const std::lock_guard lock(overrides_mutex);
    overrides().insert_or_assign(std::string(name), std::string(value));
    return true;
}

std::vector<std::string> changed_environment()
{
    std::vector<std::string> entries;
    for (const auto& [name, value] : all_variables())
        entries.push_back(name + '=' + value);
    return entries;
}

std::string expand_environment(std::string_view text)
{
    std::string expanded;
    for (;;) {
        const std::size_t begin = text.find('%');
        const std::size_t end = text.find('%', begin + 1);
        if (begin == text.npos || end == text.npos) return expanded.append(text);
        const auto value = get_environment(text.substr(begin + 1, end - begin - 1));
        // A sign that ends no name may begin the next one.
        expanded.append(text.substr(0, value ? begin : end)).append(value.value_or(""));
        text.remove_prefix(value ? end + 1 : end);
    }
}

} // namespace platform
