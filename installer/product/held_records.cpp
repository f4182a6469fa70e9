#include "installer/product/held_records.h"

#include "installer/product/neighbours.h"
#include "installer/product/uninstall.h"
#include "installer/records/temporary_file.h"
#include "installer/system/file_copy.h"

#include <algorithm>

void HeldRecords::hold(SystemOperations& system)
{
    if (!products_.empty()) return;
    for (const std::string& path : system.findInstallLogs()) {
        Records product = {path, {}, {}, std::make_unique<PFileStream>()};
        if (readActionLog(path.c_str(), product.log)) continue;
        const auto description = platform::examine(product.log.descriptionPath);
        if (!description) continue; // it is gone already
        product.description = *description;
        product.backup->OpenFile(product.log.backupPath.c_str(), PFileStream::readAccess, PFileStream::own)
            .release();
        products_.push_back(std::move(product));
    }
    std::ranges::sort(products_, std::greater(), [](const Records& product) { // the last one goes first
        return std::pair(product.description.modified, product.description.modified_ns);
    });
}

void HeldRecords::removeGone(const RunSettings& settings, const std::set<std::string>& returnedLogs)
{
    const std::vector<std::string> logs = SystemOperations(settings).findInstallLogs();
    for (Records& product : products_) {
        const auto description = platform::examine(product.log.descriptionPath);
        const bool isGone = description ? description->stamp() != product.description.stamp()
                                        : std::ranges::count(logs, product.path) == 0; // no disk is away
        if (!isGone || returnedLogs.contains(product.path)) continue;
        ParsedActionLog newer;
        readActionLog(product.path.c_str(), newer).release();
        remove(settings, product, newer);
    }
    products_.clear();
}

// Its own files have gone before. A newer version has its own log, and some of the lines in there.
void HeldRecords::remove(const RunSettings& settings, Records& gone, const ParsedActionLog& newer)
{
    TextLineList failures; // it has told of them
    Product product(settings);
    product.settings.report = &failures;
    const Neighbours others(product.system, {});
    const auto isShared = [&](const std::string& path) { return others.haveFile(others.placeOf(path)); };
    const TemporaryFile backup;
    const bool hasBackup = !backup.path().empty() && !copyWhole(*gone.backup, backup.path());
    product.log = std::move(gone.log);
    product.log.descriptionPath = {}; // the newer version is a neighbour
    product.log.backupPath = hasBackup ? backup.path() : "";
    for (const ActionKind kind : kindsFrom(ActionKind::var)) {
        std::set<std::string_view> kept;
        for (const LogLine& line : newer[kind])
            kept.insert(line.text);
        std::erase_if(product.log[kind], [&](const LogLine& line) {
            return kept.contains(line.text) || (line.isFile() && !(hasBackup && isShared(line.path())));
        });
    }
    BackupFile old;
    std::vector<BackupFile::Record> records;
    if (hasBackup && old.openForRead(backup.path().c_str()) == 0) old.readRecords(records);
    for (const BackupFile::Record& record : records)
        if (!isShared(record.path)) product.log.restoredFiles.insert(record.path);
    undoSilently(product);
}
