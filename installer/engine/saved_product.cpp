#include "installer/engine/saved_product.h"

#include "platform/directory.h"
#include "utility/files.h"

namespace {

constexpr std::string_view start = "tvi", end = ".saved"; // the copies have more behind that

} // namespace

void SavedProduct::removeRemains()
{
    const std::string folder = TUtils::getTempPath();
    std::vector<platform::directory_entry> entries;
    platform::read_directory(folder, entries);
    for (const auto& entry : entries) {
        const std::string path = folder + entry.name;
        if (!entry.name.starts_with(start) || !entry.name.ends_with(end) || platform::is_link(path)) continue;
        const auto access = platform::examine_access(path);
        platform::file lock, second; // some network folders know no locks: nothing is certain there
        if (!access || access->owner != 0 || lock.open(path, platform::open_mode::update) != 0 ||
            second.open(path, platform::open_mode::update) != 0 || !lock.try_lock(true) ||
            second.try_lock(true))
            continue;
        for (const auto& other : entries)
            if (other.name.starts_with(entry.name)) platform::remove_file(folder + other.name);
    }
}

bool SavedProduct::open()
{
    const std::string place = TUtils::getTempPath() + std::string(start);
    backupPath = TUtils::randomName(place.c_str(), std::string(end).c_str()).view();
    return !backupPath.empty() && lock.open(backupPath, platform::open_mode::update) == 0 &&
           lock.try_lock(true);
}

std::string SavedProduct::newFile() const
{
    return std::string(TUtils::randomName((backupPath + "-").c_str(), nullptr).view());
}

void SavedProduct::removeFiles() const
{
    if (!backupPath.empty()) platform::remove_file(backupPath);
    for (const Copy& copy : copies)
        platform::remove_file(copy.copy);
}
