#include "platform/mount_point.h"

#include "platform/file.h"
#include "platform/path.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/vfs.h>

#include <filesystem>
#include <fstream>

namespace platform {

namespace {

namespace fs = std::filesystem;

constexpr int most_links = 40; // as the system has it

// Two folders of one disk may be mounted in different places. 0 where the system doesn't tell.
int mount_of(const file& folder)
{
    std::ifstream about("/proc/self/fdinfo/" + std::to_string(folder.descriptor()));
    std::string word;
    int number = 0;
    while (about >> word)
        if (word == "mnt_id:") about >> number;
    return number;
}

bool is_mount_point(const file& folder)
{
    const file above(openat(folder.descriptor(), "..", O_PATH | O_DIRECTORY | O_CLOEXEC));
    return above.is_open() && mount_of(folder) != mount_of(above);
}

// Calls `pass` for each part of the path that is no link. Returns the last one, which may be missing.
template <typename Pass>
fs::path follow(std::string_view path, const Pass& pass)
{
    std::vector<fs::path> rest; // the next part is the last one
    const auto append = [&](const fs::path& target) {
        const std::vector<fs::path> parts(target.begin(), target.end());
        rest.insert(rest.end(), parts.rbegin(), parts.rend());
    };
    append(native_path(path));
    fs::path place;
    for (int links = 0; !rest.empty();) {
        const fs::path part = rest.back();
        rest.pop_back();
        if (part.empty() || part == ".") continue;
        const fs::path next = part == ".." ? place.parent_path() : place / part;
        std::error_code error;
        const fs::path target = fs::read_symlink(next, error);
        if (!error && links++ < most_links) {
            append(target);
            continue;
        }
        place = next;
        pass(place);
    }
    return place;
}

} // namespace

std::string path_behind_links(std::string_view path)
{
    return follow(path, [](const fs::path&) {});
}

std::vector<std::string> find_mount_points(std::string_view path)
{
    std::vector<std::string> found;
    // Some disks are mounted by that.
    const file end(open((native_path(path) + "/.").c_str(), O_PATH | O_CLOEXEC));
    follow(path, [&](const fs::path& folder) {
        const file opened(open(folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
        if (opened.is_open() && is_mount_point(opened)) found.push_back(folder);
    });
    return found;
}

bool is_mounted(std::string_view folder)
{
    const file opened(open(native_path(folder).c_str(), O_RDONLY | O_DIRECTORY | O_NONBLOCK | O_CLOEXEC));
    struct statfs disk;
    return opened.is_open() && fstatfs(opened.descriptor(), &disk) == 0 &&
           disk.f_type != AUTOFS_SUPER_MAGIC && is_mount_point(opened);
}

} // namespace platform
