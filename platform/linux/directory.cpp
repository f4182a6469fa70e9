#include "platform/directory.h"

#include "platform/path.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <cerrno>

namespace platform {

namespace {

unsigned char upper(char c)
{
    return static_cast<unsigned char>(c >= 'a' && c <= 'z' ? c - 'a' + 'A' : c);
}

bool comes_before(const directory_entry& a, const directory_entry& b)
{
    const auto [x, y] = std::mismatch(a.name.begin(), a.name.end(), b.name.begin(), b.name.end(),
                                      [](char c, char d) { return upper(c) == upper(d); });
    if (x == a.name.end() && y == b.name.end()) return a.name < b.name;
    if (x == a.name.end() || y == b.name.end()) return x == a.name.end();
    return upper(*x) < upper(*y);
}

bool is_directory(DIR* folder, const dirent& entry)
{
    if (entry.d_type != DT_LNK && entry.d_type != DT_UNKNOWN) return entry.d_type == DT_DIR;
    struct stat status;
    return fstatat(dirfd(folder), entry.d_name, &status, 0) == 0 && S_ISDIR(status.st_mode);
}

} // namespace

int read_directory(std::string_view folder, std::vector<directory_entry>& entries)
{
    entries.clear();
    DIR* open = opendir(native_path(folder).c_str());
    if (!open) return errno;
    errno = 0;
    while (const dirent* entry = readdir(open)) {
        entries.push_back({entry->d_name, is_directory(open, *entry)});
        errno = 0; // a link that leads nowhere is no error of the listing
    }
    const int error = errno;
    closedir(open);
    return error;
}

int list_directory(std::string_view folder, std::vector<directory_entry>& entries)
{
    const int error = read_directory(folder, entries);
    std::sort(entries.begin(), entries.end(), comes_before);
    return error;
}

} // namespace platform
