#include "installer/records/saved_records.h"

#include "installer/system/file_copy.h"

#include <algorithm>

bool SavedRecords::keep(const std::string& log, const std::string& backup)
{
    Records& records = products_[log];
    if (!isAsLeft(records)) records.clear();
    if (records.empty() && changed_.contains(log)) return true; // somebody else has changed it since
    return copy(records, log) && (backup.empty() || copy(records, backup));
}

bool SavedRecords::copy(Records& records, const std::string& path)
{
    if (records.contains(path)) return true;
    if (place_.backupPath.empty() && !place_.open()) return false;
    PFileStream file; // whatever comes back as root's has to be
    if (file.OpenFile(path.c_str(), PFileStream::readAccess, PFileStream::own)) return false;
    const SavedProduct::Copy copy = {path, place_.newFile(), platform::examine_access(file.file())};
    if (copy.copy.empty()) return false;
    place_.copies.push_back(copy);
    if (copyWhole(file, copy.copy)) return false;
    Record& record = records[path];
    record.copy = copy;
    record.left = sumOfFile(copy.copy.c_str()); // the change may fail
    return true;
}

void SavedRecords::noteChange(const std::string& log)
{
    changed_.insert(log);
    for (auto& [path, record] : products_[log])
        record.left = sumOfFile(path.c_str());
}

bool SavedRecords::isAsLeft(const Records& records)
{
    return std::ranges::all_of(records, [](const auto& entry) {
        return entry.second.left && sumOfFile(entry.first.c_str()) == entry.second.left;
    });
}

void SavedRecords::takeRoom()
{
    for (const std::string& log : changed_)
        for (auto& [path, record] : products_[log]) {
            PFileStream copy;
            record.next = std::make_unique<platform::file_replacement>();
            if (copy.OpenFile(record.copy.copy.c_str(), PFileStream::readAccess, PFileStream::sequential) ||
                record.next->open(path, record.copy.access) != 0 || copyInto(*record.next, copy))
                record.next.reset(); // its folder may come back first
        }
}

bool SavedRecords::restore(PConsole* console)
{
    bool done = true;
    for (const std::string& log : changed_) {
        const Records& records = products_[log];
        if (records.empty() || !isAsLeft(records)) {
            PConsole::print(console, "Another installer has changed %s, so it stays", log.c_str());
            continue;
        }
        for (const auto& [path, record] : records) {
            if (record.next && record.next->commit() == 0) continue;
            if (const auto error = copyWhole(record.copy.copy, path, record.copy.access)) {
                PConsole::print(console, "ERROR: Restoring %s: %s", path.c_str(), error.toString().c_str());
                done = false;
            }
        }
    }
    products_.clear();
    changed_.clear();
    return done;
}
