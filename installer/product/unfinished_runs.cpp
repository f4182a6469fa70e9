#include "installer/product/unfinished_runs.h"

#include "installer/product/neighbours.h"
#include "installer/records/absent_changes.h"
#include "installer/records/own_records.h"
#include "installer/records/record_transaction.h"
#include "installer/records/temporary_file.h"
#include "installer/system/change_lock.h"
#include "utility/error_text.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <future>
#include <thread>

using TUtils::ErrorCode;

// For who can't mend what keeps old files from coming back. Without the first one, the other would go.
static std::string wayOutOf(const std::string& backup)
{
    const std::string other = backup + BackupFile::forFailure;
    return " If that stays so, move " + backup + (platform::examine(other) ? " and " + other : "") +
           " to another folder: the old files are there.";
}

// A product's server may hang. What it has changed isn't known until that is back.
static void waitForDisks(const std::vector<std::string>& paths)
{
    if (paths.empty()) return;
    std::atomic<const std::string*> current = &paths.front();
    std::promise<void> end;
    std::thread watch([&, ended = end.get_future()] {
        if (ended.wait_for(std::chrono::seconds(5)) == std::future_status::timeout && tellOfWaiting)
            tellOfWaiting(("The disk of " + *current + " doesn't answer. This waits for it.").c_str());
    });
    for (const std::string& path : paths) {
        current = &path;
        platform::examine(path);
    }
    end.set_value();
    watch.join();
}

std::map<std::string, std::string> settleUnfinished(SystemOperations& system, PConsole* console)
{
    std::vector<std::string> paths = system.findInstallLogs();
    waitForDisks(paths);
    const auto isUnfinished = [](const std::string& path) {
        return hasUnfinishedLog(path) || RecordTransaction::isUnfinished(path);
    };
    if (std::ranges::none_of(paths, isUnfinished)) return {}; // without waiting for others
    const ChangeLock lock; // installations that begin are as good as cut off until they have their records
    paths = system.findInstallLogs();
    for (const std::string& path : paths)
        RecordTransaction::finish(path);
    // Of two that were cut off, one may have replaced the other's files: that one is restored first.
    std::erase_if(paths, [](const std::string& path) { return !hasUnfinishedLog(path); });
    std::map<std::string, std::string> reasons;
    for (std::size_t count = 0; count < paths.size(); ++count)
        for (const std::string& path : paths)
            if (restoreUnfinished(system, path, {}, console, reasons[path]) == Restored::done)
                reasons.erase(path);
    return reasons;
}

// Files of this installation that other unfinished ones have replaced since: what it had put there is in
// their backups, and has to return first. True when one of those goes on.
static bool findReplacedSince(SystemOperations& system, const ParsedActionLog& unfinished,
                              const std::string& log, const std::string& part, std::set<std::string>& files)
{
    const Neighbours installed(system, unfinished, Neighbours::Unfinished::restored);
    for (const std::string& other : system.findInstallLogs()) {
        ParsedActionLog theirs;
        if (other == log || readActionLog(unfinishedLogOf(other).c_str(), theirs) ||
            theirs.backupPath.empty())
            continue;
        const std::string theirPart = theirs.backupPath + BackupFile::unfinished;
        const bool goesOn = !isAbandoned(theirPart);
        const auto isLast = [&](const std::string& file) {
            return !goesOn && !installed.haveFile(installed.placeOf(file));
        };
        const std::set<std::string> replaced = BackupFile::findReplaced(part, theirPart, isLast);
        files.insert(replaced.begin(), replaced.end());
        if (goesOn && !replaced.empty()) return true;
    }
    return false;
}

// What installed products have found of it since is theirs to bring back: their backups get it.
static ErrorCode giveToNeighbours(SystemOperations& system, const ParsedActionLog& unfinished,
                                  const std::string& log, const std::string& part,
                                  std::set<std::string>& given)
{
    if (unfinished.lineCount == 0) return {};
    const int error = InstalledLog::noteUnmade(log, system.findInstallLogs());
    if (error != 0) return TUtils::systemFailure("restoreUnfinished", error);
    for (const std::string& backup : {part + BackupFile::forFailure, part}) {
        if (!platform::examine(backup)) continue;
        Neighbours neighbours(system, unfinished, Neighbours::Unfinished::restored);
        if (auto error = neighbours.giveOldFiles(unfinished, backup, log)) return error;
        given.insert(neighbours.inheritedFiles().begin(), neighbours.inheritedFiles().end());
    }
    return {};
}

Restored restoreUnfinished(SystemOperations& system, const std::string& log, const std::string& backup,
                           PConsole* console, std::string& failure)
{
    ParsedActionLog unfinished;
    readActionLog(unfinishedLogOf(log).c_str(), unfinished).release();
    const std::string& place = backup.empty() ? unfinished.backupPath : backup;
    const std::string part = place + BackupFile::unfinished, partForFailure = part + BackupFile::forFailure;
    if (place.empty()) return Restored::done;
    if (!isOwnRecord(part)) {
        if (isOwnRecord(partForFailure)) platform::remove_file(partForFailure); // that one had succeeded
        return Restored::done;
    }
    const ChangeLock change;
    platform::file lock;
    if (lock.open(part, platform::open_mode::update) != 0) return Restored::done;
    if (!lockFile(part, lock)) {
        failure = "ERROR: Another installer is installing this product";
        return Restored::needed;
    }
    PConsole::print(console, "The last installation was cut off. Its backup is restored: %s", part.c_str());
    // What can't be found would count as never made, and old files would come back below the disk.
    if (const auto changes = takeAbsentChanges(unfinished); !changes.empty()) {
        failure = "FAILED to bring back what the last installation has replaced: no disk is mounted in " +
                  changes[0].disk + "." + wayOutOf(part);
        return Restored::failed;
    }
    std::set<std::string> waiting, others;
    const auto needed = [&] {
        failure = "ERROR: Another installer has replaced " + *waiting.begin() + " and isn't done";
        return Restored::needed;
    };
    if (findReplacedSince(system, unfinished, log, part, waiting)) return needed();
    // Each of two that were cut off may have replaced files of the other: the rest returns all the same.
    for (const ActionKind kind : {ActionKind::file, ActionKind::shortcut})
        std::erase_if(unfinished[kind], [&](const LogLine& line) { return waiting.contains(line.path()); });
    if (const auto error = giveToNeighbours(system, unfinished, log, part, others)) {
        failure = std::string("FAILED to leave old files to other products: ") + error.newest()->message;
        return Restored::needed;
    }
    others.insert(waiting.begin(), waiting.end());
    if (!BackupFile::restoreParts(part, console, failure, others)) {
        failure += "." + wayOutOf(part);
        return Restored::failed;
    }
    if (!waiting.empty()) return needed();
    platform::remove_file(partForFailure);
    platform::remove_file(part);
    return Restored::done;
}
