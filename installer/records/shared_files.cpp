#include "installer/records/shared_files.h"

#include "platform/file.h"

static std::uint64_t stampOf(const std::string& path)
{
    const auto file = platform::examine(path);
    return file ? file->stamp() : 0;
}

void SharedFiles::add(const std::string& path)
{
    stamps_.emplace(path, stampOf(path));
}

void SharedFiles::note()
{
    for (auto& [path, stamp] : stamps_)
        stamp = stampOf(path);
}

void SharedFiles::findChanges(const std::function<bool(const std::string&)>& isOurs)
{
    for (const auto& [path, stamp] : stamps_)
        if (stamp != stampOf(path) && !(isOurs && isOurs(path))) changed_.insert(path);
}
