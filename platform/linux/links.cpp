#include "platform/linux/links.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <climits>
#include <optional>

namespace platform {

namespace {

constexpr int most_links = 40; // as the system has it

std::string folder_of(const std::string& path)
{
    return path.substr(0, path.rfind('/') + 1);
}

// Who decides about what a link leads to: where there is nothing yet, the owner of its folder.
std::optional<uid_t> owner_behind(const std::string& link)
{
    struct stat status;
    const std::string target = target_of_link(link);
    if (stat(link.c_str(), &status) == 0 || lstat(target.c_str(), &status) == 0 ||
        stat((folder_of(target) + '.').c_str(), &status) == 0)
        return status.st_uid;
    return std::nullopt;
}

} // namespace

std::string target_of_link(const std::string& path)
{
    char buffer[PATH_MAX];
    const ssize_t length = readlink(path.c_str(), buffer, sizeof buffer);
    if (length <= 0) return {};
    const std::string target(buffer, static_cast<std::size_t>(length));
    return target[0] == '/' ? target : folder_of(path) + target;
}

bool is_followed(const std::string& link)
{
    struct stat status;
    if (geteuid() != 0 || lstat(link.c_str(), &status) != 0 || !S_ISLNK(status.st_mode)) return true;
    return status.st_uid == 0 || owner_behind(link) == status.st_uid;
}

int check_way(const std::string& path)
{
    if (geteuid() != 0) return 0;
    std::string done = path.starts_with('/') ? "/" : "",
                rest = path.substr(0, path.find_last_not_of('/') + 1);
    for (int links = 0; links < most_links;) {
        const std::size_t start = rest.find_first_not_of('/');
        const std::size_t end = rest.find('/', start);
        if (end == rest.npos) return 0;
        const std::string level = done + rest.substr(start, end - start);
        rest.erase(0, end);
        const std::string target = target_of_link(level);
        if (target.empty()) {
            done = level + '/';
            continue;
        }
        if (!is_followed(level)) return EACCES;
        // The links in the target's own folders have makers, too.
        done = target[0] == '/' ? "/" : "";
        rest = target + rest;
        links++;
    }
    return ELOOP;
}

} // namespace platform
