#include "installer/records/changed_records.h"

#include "installer/system/file_copy.h"

#include <algorithm>

void ChangedRecords::keep(const std::string& log, const std::string& backup)
{
    const auto [product, isNew] = products_.try_emplace(log);
    Records& records = product->second;
    const bool isLost = isNew ? !copy(records, log) : records.empty() || !isAsLeft(records);
    if (isLost || (!backup.empty() && !copy(records, backup))) records.clear();
}

bool ChangedRecords::copy(Records& records, const std::string& path)
{
    if (records.contains(path)) return true;
    if (place_.backupPath.empty() && !place_.open()) return false;
    PFileStream file; // whatever comes back as root's has to be
    if (file.OpenFile(path.c_str(), PFileStream::readAccess, PFileStream::own)) return false;
    const SavedProduct::Copy copy = {path, place_.newFile(), platform::examine_access(file.file())};
    if (copy.copy.empty()) return false;
    place_.copies.push_back(copy);
    if (copyWhole(file, copy.copy)) return false;
    records[path].copy = copy;
    return true;
}

void ChangedRecords::noteChange(const std::string& log)
{
    for (auto& [path, record] : products_[log])
        record.left = sumOfFile(path.c_str());
}

bool ChangedRecords::isAsLeft(const Records& records)
{
    return std::ranges::all_of(records, [](const auto& entry) {
        return entry.second.left && sumOfFile(entry.first.c_str()) == entry.second.left;
    });
}

bool ChangedRecords::restore(PConsole* console)
{
    bool done = true;
    for (const auto& [log, records] : products_) {
        if (records.empty() || !isAsLeft(records)) {
            PConsole::print(console, "Another installer has changed %s, so it stays", log.c_str());
            continue;
        }
        for (const auto& [path, record] : records)
            if (const auto error = copyWhole(record.copy.copy, path, record.copy.access)) {
                PConsole::print(console, "ERROR: Restoring %s: %s", path.c_str(), error.toString().c_str());
                done = false;
            }
    }
    products_.clear();
    return done;
}
