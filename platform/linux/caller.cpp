#include "platform/caller.h"

#include "platform/environment.h"
#include "platform/linux/give_to_caller.h"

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
    for (const std::string_view variable : {"SUDO_UID", "PKEXEC_UID"}) {
        const std::string text = get_environment(variable).value_or("");
        uid_t id = 0;
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), id);
        if (id == 0 || error != std::errc() || end != text.data() + text.size()) continue;
        char buffer[4096];
        passwd entry, *found = nullptr;
        if (getpwuid_r(id, &entry, buffer, sizeof buffer, &found) == 0 && found)
            return caller{id, entry.pw_gid, entry.pw_name, entry.pw_dir, variable == "SUDO_UID"};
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

void give_to_caller(const file& made, const place& at)
{
    struct stat status, folder;
    const bool is_ours = served && fstat(made.descriptor(), &status) == 0 && status.st_uid == 0;
    if (!is_ours || fstat(at.folder(), &folder) != 0 || folder.st_uid != served->id) return;
    // Where a folder hands its group on, that stays.
    const gid_t group = folder.st_mode & S_ISGID ? status.st_gid : served->group;
    if (fchown(made.descriptor(), served->id, group) != 0) errno = 0; // not every disk has owners
}

void give_to_caller(const place& at)
{
    file found;
    struct stat status;
    if (!served || at.open_entry(found, O_RDONLY | O_NONBLOCK) != 0 ||
        fstat(found.descriptor(), &status) != 0)
        return;
    // It may be a file of root's own that the caller has linked or moved here: no harm as long as it holds
    // nothing secret.
    const bool is_empty = S_ISREG(status.st_mode) && status.st_size == 0;
    const bool is_known = is_empty || (status.st_mode & S_IROTH);
    if (is_known && (S_ISDIR(status.st_mode) || status.st_nlink == 1)) give_to_caller(found, at);
}

void give_to_caller(std::string_view path)
{
    place at;
    if (served && at.find(path) == 0) give_to_caller(at);
}

} // namespace platform
