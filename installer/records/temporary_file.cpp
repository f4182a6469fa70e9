#include "installer/records/temporary_file.h"

#include "installer/system/change_lock.h"
#include "platform/directory.h"
#include "platform/file_access.h"
#include "platform/named_lock.h"
#include "platform/path.h"
#include "platform/replace_file.h"
#include "utility/files.h"

namespace {

constexpr std::string_view start = "tvi", end = ".saved"; // the copies have more behind that

} // namespace

bool lockFile(const std::string& path, platform::file& lock, bool exclusive)
{
    platform::file second;
    if (lock.open(path, platform::open_mode::read) != 0 || !lock.try_lock(exclusive)) return false;
    if (second.open(path, platform::open_mode::read) != 0 || !second.try_lock(true)) return true;
    const std::size_t name = path.find_last_of('/') + 1;
    return openLockFile("zantor-files.lock", lock) == 0 &&
           platform::try_lock_name(lock, platform::real_folder(path.substr(0, name)) + path.substr(name),
                                   exclusive);
}

bool isAbandoned(const std::string& path)
{
    const auto access = platform::is_link(path) ? std::nullopt : platform::examine_access(path);
    platform::file lock;
    return access && access->owner == 0 && lockFile(path, lock);
}

bool makeTemporaryFile(std::string& path, platform::file& lock, const std::string& folder)
{
    const ChangeLock change; // another installer would take it for an abandoned one
    const std::string place = (folder.empty() ? TUtils::getTempPath() : folder) + std::string(start);
    path = TUtils::randomName(place.c_str(), std::string(end).c_str()).view();
    return !path.empty() && lockFile(path, lock);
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
