#include "platform/user_directories.h"

#include "platform/caller.h"
#include "platform/environment.h"
#include "platform/file.h"
#include "platform/path.h"

#include <grp.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <sstream>
#include <vector>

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

// True when the user could make the folder, or files in it. Only the system knows that, so a process of
// theirs has to ask it.
bool can_write(const caller& user, std::string path)
{
    std::vector<gid_t> groups(64);
    int count = static_cast<int>(groups.size());
    if (getgrouplist(user.name.c_str(), user.group, groups.data(), &count) < 0) {
        groups.resize(static_cast<std::size_t>(count));
        getgrouplist(user.name.c_str(), user.group, groups.data(), &count);
    }
    const pid_t child = fork();
    if (child == 0) {
        // The library's functions could wait for a thread that there isn't here.
        if (syscall(SYS_setgroups, count, groups.data()) != 0 ||
            syscall(SYS_setresgid, user.group, user.group, user.group) != 0 ||
            syscall(SYS_setresuid, user.id, user.id, user.id) != 0)
            _exit(1);
        for (std::size_t end = path.size(); end != path.npos; end = path.rfind('/')) {
            path[end] = '\0';
            if (access(end == 0 ? "/" : path.c_str(), W_OK | X_OK) == 0) _exit(0);
            if (errno != ENOENT) break;
        }
        _exit(1);
    }
    int status = 1;
    while (child > 0 && waitpid(child, &status, 0) < 0 && errno == EINTR) {
    }
    return child > 0 && status == 0;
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
    std::string settings;
    if (file source; source.open_ordinary(settings_directory() + "/user-dirs.dirs", open_mode::read) == 0)
        source.read_whole(settings);
    std::istringstream lines(settings);
    for (std::string line; std::getline(lines, line);) {
        if (!line.starts_with(key)) continue;
        std::string path = line.substr(key.size(), line.rfind('"') - key.size());
        if (path.starts_with(home)) path.replace(0, home.size(), home_directory());
        if (!path.starts_with('/')) continue;
        // Root would write there for its caller, also where they can't.
        if (!served_caller() || can_write(*served_caller(), path = absolute_path(path))) return path;
    }
    return home_directory() + "/Documents";
}

} // namespace platform
