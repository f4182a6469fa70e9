#include "platform/caller.h"

#include "platform/environment.h"
#include "platform/linux/give_to_caller.h"
#include "platform/path.h"

#include <fcntl.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <charconv>

namespace platform {

namespace {

std::optional<caller> served;

} // namespace

std::optional<caller> find_caller()
{
    if (geteuid() != 0) return std::nullopt;
    for (const char* variable : {"SUDO_UID", "PKEXEC_UID"}) {
        const std::string text = get_environment(variable).value_or("");
        uid_t id = 0;
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), id);
        if (id == 0 || error != std::errc() || end != text.data() + text.size()) continue;
        char buffer[4096];
        passwd entry, *found = nullptr;
        if (getpwuid_r(id, &entry, buffer, sizeof buffer, &found) == 0 && found)
            return caller{id, entry.pw_gid, entry.pw_name, entry.pw_dir};
    }
    return std::nullopt;
}

void serve_caller()
{
    served = find_caller();
}

const std::optional<caller>& served_caller()
{
    return served;
}

void give_to_caller(int descriptor, const std::string& native)
{
    struct stat status, folder;
    const std::string parent = native.substr(0, native.rfind('/') + 1) + '.';
    // What has a second name may be a file of root's own, which the caller has linked here.
    const bool is_ours = served && fstat(descriptor, &status) == 0 && status.st_uid == 0 &&
                         (S_ISDIR(status.st_mode) || status.st_nlink == 1);
    if (!is_ours || stat(parent.c_str(), &folder) != 0 || folder.st_uid != served->id) return;
    // Where a folder hands its group on, that stays.
    const gid_t group = folder.st_mode & S_ISGID ? status.st_gid : served->group;
    if (fchown(descriptor, served->id, group) != 0) errno = 0; // not every disk has owners
}

void give_to_caller(std::string_view path)
{
    if (!served) return;
    const std::string native = native_path(path);
    const int descriptor = open(native.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
    if (descriptor < 0) return;
    give_to_caller(descriptor, native);
    close(descriptor);
}

} // namespace platform
