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

} // namespace

std::string path_behind_links(std::string_view path)
{
    fs::path whole = native_path(path);
    for (int links = 0; links < most_links; links++) {
        std::error_code error;
        const fs::path found = fs::weakly_canonical(whole, error);
        if (error) break;
        // What is left of a link there leads to nothing.
        whole.clear();
        bool is_whole = true;
        for (const fs::path& part : found) {
            whole /= part;
            if (!is_whole || !fs::is_symlink(fs::symlink_status(whole, error))) continue;
            whole = whole.parent_path() / fs::read_symlink(whole, error);
            is_whole = false;
        }
        if (is_whole) break;
    }
    return whole;
}

std::string find_mount_point(std::string_view path)
{
    for (fs::path folder = path_behind_links(path); folder.has_relative_path();
         folder = folder.parent_path()) {
        const file opened(open(folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
        if (opened.is_open() && is_mount_point(opened)) return folder;
    }
    return "/";
}

bool is_mounted(std::string_view folder)
{
    const file opened(open(native_path(folder).c_str(), O_RDONLY | O_DIRECTORY | O_NONBLOCK | O_CLOEXEC));
    struct statfs disk;
    return opened.is_open() && fstatfs(opened.descriptor(), &disk) == 0 &&
           disk.f_type != AUTOFS_SUPER_MAGIC && is_mount_point(opened);
}

} // namespace platform
