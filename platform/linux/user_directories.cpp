#include "platform/user_directories.h"

#include "platform/caller.h"
#include "platform/environment.h"
#include "platform/path.h"

#include <fstream>

namespace platform {

namespace {

// Relative paths in these variables don't count.
std::string own_directory(const char* variable, const char* usual)
{
    const auto path = get_environment(variable);
    return path && path->starts_with('/') ? *path : own_home_directory() + usual;
}

// The variables that root has are its own.
std::string directory_from(const char* variable, const char* usual)
{
    return served_caller() ? home_directory() + usual : own_directory(variable, usual);
}

} // namespace

std::string settings_directory()
{
    return directory_from("XDG_CONFIG_HOME", "/.config");
}

std::string own_settings_directory()
{
    return own_directory("XDG_CONFIG_HOME", "/.config");
}

std::string data_directory()
{
    return directory_from("XDG_DATA_HOME", "/.local/share");
}

// The desktop writes its name in the user's language into a file: XDG_DOCUMENTS_DIR="$HOME/Documents".
std::string documents_directory()
{
    constexpr std::string_view key = "XDG_DOCUMENTS_DIR=\"";
    constexpr std::string_view home = "$HOME";
    std::ifstream file(settings_directory() + "/user-dirs.dirs");
    for (std::string line; std::getline(file, line);) {
        if (!line.starts_with(key)) continue;
        std::string path = line.substr(key.size(), line.rfind('"') - key.size());
        if (path.starts_with(home)) path.replace(0, home.size(), home_directory());
        if (path.starts_with('/')) return path;
    }
    return home_directory() + "/Documents";
}

} // namespace platform
