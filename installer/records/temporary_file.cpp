#include "installer/records/temporary_file.h"

#include "installer/system/change_lock.h"
#include "platform/directory.h"
#include "platform/file_access.h"
#include "platform/replace_file.h"
#include "utility/files.h"

namespace {

constexpr std::string_view start = "tvi", end = ".saved"; // the copies have more behind that

} // namespace

bool isAbandoned(const std::string& path)
{
    const auto access = platform::is_link(path) ? std::nullopt : platform::examine_access(path);
    platform::file lock, second; // some network folders know no locks: nothing is certain there
    return access && access->owner == 0 && lock.open(path, platform::open_mode::read) == 0 &&
           second.open(path, platform::open_mode::read) == 0 && lock.try_lock(true) && !second.try_lock(true);
}

bool makeTemporaryFile(std::string& path, platform::file& lock, const std::string& folder)
{
    const ChangeLock change; // another installer would take it for an abandoned one
    const std::string place = (folder.empty() ? TUtils::getTempPath() : folder) + std::string(start);
    path = TUtils::randomName(place.c_str(), std::string(end).c_str()).view();
    return !path.empty() && lock.open(path, platform::open_mode::update) == 0 && lock.try_lock(true);
}

void removeAbandonedFiles(const std::string& folder)
{
    const ChangeLock change;
    std::vector<platform::directory_entry> entries;
    platform::read_directory(folder, entries);
    for (const auto& entry : entries) {
        const std::string path = folder + entry.name;
        if (!entry.name.starts_with(start) || !entry.name.ends_with(end) || !isAbandoned(path)) continue;
        for (const auto& other : entries) // by the first one all are found
            if (other.name.starts_with(entry.name) && other.name != entry.name)
                platform::remove_file(folder + other.name);
        platform::remove_file(path);
    }
    platform::remove_remains_in(folder); // a copy that was being written
}

TemporaryFile::TemporaryFile()
{
    if (makeTemporaryFile(held_, lock_)) path_ = TUtils::randomName((held_ + "-").c_str(), nullptr).view();
}

TemporaryFile::~TemporaryFile()
{
    for (const std::string& path : {path_, held_})
        if (!path.empty()) platform::remove_file(path);
}
