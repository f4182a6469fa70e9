#include "installer/product/action_log_variables.h"
#include "installer/product/cleanup.h"
#include "installer/product/installation_run.h"
#include "installer/product/installed_product.h"
#include "installer/product/unfinished_runs.h"
#include "installer/records/own_records.h"
#include "installer/records/record_transaction.h"
#include "installer/records/successor_notes.h"
#include "installer/records/temporary_file.h"
#include "installer/system/change_lock.h"
#include "installer/system/file_copy.h"
#include "installer/system/file_modification.h"
#include "platform/path.h"
#include "platform/replace_file.h"
#include "utility/error_text.h"
#include "utility/path.h"

#include <algorithm>
#include <functional>
#include <utility>

// The action log and the backup of an installation: without them nothing can be uninstalled.

using TUtils::ErrorCode;

namespace {

constexpr const char* here = "Installer::install";

// With the separator at its end.
std::string folderOf(const std::string& path)
{
    return path.substr(0, path.find_last_of("/\\") + 1);
}

bool areStillThere(const std::string& newFolders)
{
    const auto levels = LogLine(ActionKind::dir, newFolders).newFolders();
    return !levels.empty() && platform::examine(levels.front());
}

// Of somebody's own file that has a record's name.
std::string nameAside(const std::string& path)
{
    std::string aside = path;
    do
        aside.insert(aside.find_last_of("/\\") + 1, "old-");
    while (platform::examine(aside) || platform::is_link(aside));
    return aside;
}

} // namespace

bool InstallationRun::openRecords()
{
    std::string log;
    if (product_.description.getInstallLogFile(log) == 0 && !TUtils::isAbsolutePath(log.c_str())) {
        fail("ERROR: The product can't be installed in \"" + log + "\"");
        return false;
    }
    if (!makeTemporaryFile(actionsPath_, temporaryLog_) || actions_.start(actionsPath_.c_str())) {
        fail(temporaryFault());
        return false;
    }
    product_.description.getUninstallXmlFile(descriptionPath_);
    product_.description.getInstallBackupFile(finalBackupPath_);
    for (std::string* path : {&descriptionPath_, &finalBackupPath_}) // the uninstaller runs in another folder
        if (!path->empty() && !TUtils::isAbsolutePath(path->c_str())) *path = platform::absolute_path(*path);
    findRootsFiles();
    actions_.printLine(breaksActionLog(descriptionPath_) ? "" : descriptionPath_.c_str());
    actions_.printLine(breaksActionLog(finalBackupPath_) ? "" : finalBackupPath_.c_str());
    writeActionLogVariables(product_, actions_);
    for (const std::string& folders : product_.olderFolders)
        actions_.add(LogLine(ActionKind::dir, folders)).release();
    product_.isLogLost = findLostLog();
    readOlderLog();
    ParsedActionLog own = olderLog_;
    if (own.descriptionPath.empty()) own.descriptionPath = descriptionPath_;
    const ChangeLock lock; // see settleUnfinished
    settleUnfinished(product_.system, log_);
    findCutOff();
    neighbours_.emplace(product_.system, own, Neighbours::Unfinished::included, cutOff_);
    goOnAfter(neighbours_->newestTime());
    const bool isLogWritten = !actions_.getError();
    if (!isLogWritten) fail(temporaryFault());
    if (!isLogWritten || !restoreCutOff() || !placeRecords()) {
        actions_.close().release();
        platform::remove_file(actionsPath_);
        return false;
    }
    for (const std::string& path : findEditedFiles())
        editedPlaces_.insert(neighbours_->placeOf(path));
    completeOlderLines();
    readOlderFiles();
    return true;
}

// Others have had their turn since the run began, and may have left something to the earlier installation.
void InstallationRun::readRecordsAgain()
{
    const ChangeLock lock;
    settleUnfinished(product_.system, log_);
    ParsedActionLog current;
    if (!olderLogPath_.empty() && !readActionLog(olderLogPath_.c_str(), current))
        for (const ActionKind kind : {ActionKind::file, ActionKind::shortcut}) {
            olderLog_[kind] = std::move(current[kind]);
            std::ranges::copy_if(cutOffFiles_, std::back_inserter(olderLog_[kind]),
                                 [&](const LogLine& line) { return line.kind == kind; });
        }
    ParsedActionLog own = olderLog_;
    if (own.descriptionPath.empty()) own.descriptionPath = descriptionPath_;
    neighbours_.emplace(product_.system, own, Neighbours::Unfinished::included, cutOff_);
    goOnAfter(neighbours_->newestTime());
    readOlderFiles();
}

void InstallationRun::findCutOff()
{
    std::string name, own;
    if (product_.description.getProductFullname(name) != 0 ||
        product_.description.getInstallLogFile(own) != 0)
        return;
    std::vector<std::string> logs = product_.system.findNotedLogs(name);
    if (!product_.notedLog.empty()) logs.push_back(product_.notedLog);
    for (const std::string& log : logs)
        if (!platform::is_same_place(log, own) && !platform::examine(log) &&
            InstalledLog::openUnfinished(log))
            cutOff_.insert(log);
}

// False on a full disk: what was changed without them couldn't be taken back.
bool InstallationRun::placeRecords()
{
    std::string log;
    product_.description.getInstallLogFile(log);
    const std::string folder = folderOf(log);
    const std::vector<std::string> newLevels = missingLevels(folder);
    noteInstallation();
    const int lacks = platform::lacks_of_room();
    if (!openBackup()) return false;
    if (platform::lacks_of_room() == lacks) placeLog();
    if (platform::lacks_of_room() == lacks) return true;
    fail(actions_.getError() ? temporaryFault() : "ERROR: There is not enough space in " + folder);
    backup_.close().release();
    platform::remove_file(backupPath_);
    for (const std::string& level : newLevels)
        platform::remove_directory(level);
    if (!hasUnfinishedLog(log) && std::ranges::none_of(product_.system.findNewFolders(log), areStillThere))
        product_.system.forgetInstallation(log);
    return false;
}

// When this installation is cut off, the next one has to know what it has changed. What was cut off in other
// folders goes with this one.
void InstallationRun::placeLog()
{
    std::string path;
    if (product_.description.getInstallLogFile(path) != 0) return;
    std::set<std::string> all = cutOff_;
    all.insert(path);
    for (const std::string& log : all) {
        const ParsedActionLog unfinished = addUnfinishedLog(log, olderLog_, log_);
        for (const auto& lines : unfinished.lines)
            for (const LogLine& line : lines) {
                if (line.isFile()) cutOffFiles_.push_back(line);
                if (line.isFile() || line.kind == ActionKind::modifyFile) // it isn't in the new log yet
                    actions_.addForUnfinished(line);
                else
                    actions_.printLine(line.text.c_str());
            }
    }
    neighbours_->readOurEdits(olderLog_);
    const std::string folder = folderOf(path);
    if (createFolder(folder)) return;
    platform::remove_remains_in(folder); // also of a log that was cut off while it was written
    actions_.moveTo(unfinishedLogOf(path));
    if (actions_.path() != unfinishedLogOf(path)) return;       // those of others are still needed
    if (actionsPath_ != actions_.path()) temporaryLog_.close(); // others may read it
    actionsPath_ = actions_.path();
    for (const std::string& log : cutOff_) {
        removeSuccessorNotes(log);
        platform::remove_file(unfinishedLogOf(log));
        product_.system.forgetInstallation(log);
    }
}

// Other products know of this one by that before it is registered, and so does the next installation of the
// folders that are made for a log, if it is cut off before that is there.
void InstallationRun::noteInstallation()
{
    std::string name, log, named;
    if (product_.description.getInstallLogFile(log) != 0) return;
    std::vector<std::string> folders;
    if (!platform::examine(log) && !hasUnfinishedLog(log)) folders = product_.system.findNewFolders(log);
    std::erase_if(folders, std::not_fn(areStillThere));
    for (const std::string& record : folders)
        actions_.add(LogLine(ActionKind::dir, record)).release();
    const std::string folder = folderOf(log);
    if (const std::size_t count = missingLevels(folder).size(); count > 0)
        folders.push_back(std::to_string(count) + "\t" + folder);
    const bool isKnown = product_.description.getProductFullname(name) == 0 &&
                         product_.system.getApplicationInstallLog(name.c_str(), named) && named == log;
    if (isKnown && folders.empty()) return;
    if (const int error = product_.system.noteInstallation(log, name, folders))
        PConsole::print(log_, "WARNING: Others won't know of this installation if it is cut off (%s)",
                        TUtils::systemErrorText(error).c_str());
}

std::string InstallationRun::placeOfBackup() const
{
    std::string path = finalBackupPath_;
    TUtils::editText(path, [](char* text) { return TUtils::removeDoubleSlashes(text), 0; });
    return breaksActionLog(path) ? std::string() : path;
}

// This product's last installation. False when its old files can't come back, or others still need its
// records.
bool InstallationRun::restoreCutOff()
{
    std::string log, failure;
    const std::string place = placeOfBackup();
    product_.description.getInstallLogFile(log);
    if (place.empty() || restoreUnfinished(product_.system, log, place, log_, failure) == Restored::done)
        return true;
    fail(failure);
    return false;
}

// Beside its place, not in a temporary folder: when an installation is cut off, its user's old files are only
// there, and the next one has to find them.
bool InstallationRun::openBackup()
{
    const std::string place = placeOfBackup(), path = place + BackupFile::unfinished;
    if (!place.empty() && !createFolder(folderOf(path)) &&
        backupLock_.open(path, platform::open_mode::create_private) == 0) {
        lockFile(path, backupLock_);
        backupPath_ = path;
    } else if (temporaryFileName(backupPath_) != 0) {
        fail("ERROR: Obtaining temp filename for install temp backup!");
        return false;
    }
    // When this fails, files that need it stay as they are.
    backup_.openForWrite(backupPath_.c_str()).release();
    return true;
}

// What an earlier installation made is the product's, too: folders that aren't new any more, and files that
// are no longer chosen or that fail now. A log without its description was left behind by an uninstallation.
void InstallationRun::readOlderLog()
{
    olderLogPath_ = findOlderLog(product_);
    if (readActionLog(olderLogPath_.c_str(), olderLog_)) return;
    std::string name, registered;
    const bool isRegistered = product_.description.getProductFullname(name) == 0 &&
                              product_.system.getApplicationInstallLog(name.c_str(), registered) &&
                              registered == olderLogPath_;
    const bool isThere = platform::examine(olderLog_.descriptionPath) ||
                         platform::examine(descriptionPath_); // somebody has moved the folder
    if (!isRegistered && !isThere) {
        olderLog_ = {};
        olderLogPath_.clear();
    }
    nameOlderEdits();
    for (const ActionKind kind : kindsFrom(ActionKind::mount)) {
        if (kind == ActionKind::file || kind == ActionKind::shortcut || kind == ActionKind::modifyFile)
            continue; // see keepOlderFiles()
        for (const LogLine& line : olderLog_[kind])
            actions_.printLine(line.text.c_str());
    }
}

bool InstallationRun::isOvertaken(const std::string& path) const
{
    const auto older = olderFiles_.find(neighbours_->placeOf(path));
    return older != olderFiles_.end() && neighbours_->hasHeir(older->second);
}

void InstallationRun::overtake(const std::string& path, const LogLine& line)
{
    if (product_.isLogLost) lostFiles_.push_back(path);
    if (!isOvertaken(path)) return;
    const std::string place = neighbours_->placeOf(path);
    overtakenLines_.push_back(std::exchange(olderFiles_.at(place), line));
    olderRecords_.erase(place); // the other product gets it
}

// New files may replace the one with the lines. Where an earlier installer has logged no time, what is there
// counts from now on.
void InstallationRun::completeOlderLines()
{
    for (LogLine& line : olderLog_[ActionKind::modifyFile]) {
        const auto lines = line.addedLines();
        if (!lines) continue;
        const bool isNow = line.time() == 0 && neighbours_->isThere(LaterChange::of(line));
        line = LogLine::ofLines(line.record(), *lines, isNow ? currentTime() : line.time());
    }
}

void InstallationRun::keepOlderFiles()
{
    for (const ActionKind kind : {ActionKind::file, ActionKind::shortcut})
        for (const LogLine& line : olderLog_[kind])
            if (!logged_.contains(neighbours_->placeOf(line.path()))) actions_.printLine(line.text.c_str());
    for (const LogLine& line : olderLog_[ActionKind::modifyFile])
        if (std::ranges::count(replacedLines_, line) == 0 && !hasGoneWithFile(line))
            actions_.printLine(line.text.c_str());
}

// An earlier installation may have replaced some whose old content is only in its backup.
void InstallationRun::readOlderFiles()
{
    olderFiles_.clear();
    for (const ActionKind kind : {ActionKind::file, ActionKind::shortcut})
        for (const LogLine& line : olderLog_[kind])
            olderFiles_.insert_or_assign(neighbours_->placeOf(line.path()), line);
    olderRecords_.clear();
    olderBackup_.close().release();
    if (finalBackupPath_.empty()) return;
    const bool hasMoved = !platform::examine(finalBackupPath_) && !olderLog_.backupPath.empty();
    olderBackupPath_ = hasMoved ? olderLog_.backupPath : finalBackupPath_;
    if (olderBackup_.openForRead(olderBackupPath_.c_str()) != 0) return;
    std::vector<BackupFile::Record> records;
    if (!olderBackup_.readRecords(records))
        PConsole::print(log_, "WARNING: The earlier backup %s is damaged", olderBackupPath_.c_str());
    for (BackupFile::Record& record : records) {
        if (olderLog_.restoredFiles.contains(record.path)) continue;
        const std::string place = neighbours_->placeOf(record.path);
        olderRecords_.emplace(place, std::move(record));
    }
}

void InstallationRun::backUp(std::vector<File>& batch)
{
    for (File& file : batch)
        if (!file.error && file.differs) file.error = backUp(file);
    if (backup_.isFlushed() && backupForFailure_.isFlushed()) return;
    ErrorCode error = backup_.flush();
    if (ErrorCode other = backupForFailure_.flush(); !error) error = std::move(other);
    if (ErrorCode logError = actions_.flush(); !error) error = std::move(logError);
    if (!error) return;
    for (File& file : batch)
        if (!file.error && file.differs && file.existed)
            file.error = ErrorCode::make(here, error.getCode(), "%s", error.newest()->message);
}

// What an earlier installation put there isn't worth keeping, but what that one replaced is. Another
// product's file returns whether or not the description says so: with it goes what that one has replaced.
ErrorCode InstallationRun::backUp(File& file)
{
    if (replaced_.contains(file.path)) {
        ErrorCode error = backupForFailure_.changeInstalled(file.path, file.content);
        return error ? std::move(error) : backup_.changeInstalled(file.path, file.content);
    }
    const auto older = olderRecords_.find(file.place);
    if (older != olderRecords_.end() && !isOvertaken(file.path)) {
        const BackupFile::Record& record = older->second;
        if (!file.existed || record.isInstalled(sumOfFile(file.path.c_str())) ||
            !neighbours_->findLaterChanges(record).empty()) {
            ErrorCode error = backup_.addRecord(olderBackup_, record, file.content);
            file.isSaved = !error;
            if (error) return error;
            olderRecords_.erase(older);
            return file.existed ? keepForFailure(file) : ErrorCode();
        }
    }
    if (!file.existed) return {};
    const bool isOwn = olderFiles_.contains(file.place) && !isOvertaken(file.path);
    const bool isOthers =
        !isOwn && neighbours_->haveFile(file.place) && (file.record->logKinds & logUninstall);
    if (!file.record->backupExisting && !isOthers) return keepForFailure(file);
    ErrorCode error = backup_.addFile(file.path.c_str(), &file.content);
    if (error) {
        const std::string text =
            "FAILED to back up " + file.path + ": " + std::string(error.toString().view());
        fail(text);
        report(text, file.index);
        return error;
    }
    file.isSaved = true;
    savedNow_.insert(file.place);
    if (older != olderRecords_.end() && !isOvertaken(file.path)) olderRecords_.erase(older);
    report("Back up " + file.path, file.index);
    return error;
}

// An earlier version's are saved with it, but what others have, too, stays when this one goes back.
ErrorCode InstallationRun::keepForFailure(const File& file)
{
    if (olderFiles_.contains(file.place) && !neighbours_->haveFile(file.place)) return {};
    std::string& path = product_.records.backupForFailure;
    if (path.empty()) {
        path = backupPath_ + BackupFile::forFailure;
        backupForFailure_.openForWrite(path.c_str()).release();
    }
    return backupForFailure_.addFile(file.path.c_str(), &file.content);
}

std::optional<std::vector<LaterChange>> InstallationRun::changesInOurs(const std::string& path) const
{
    if (replaced_.contains(path)) return std::vector<LaterChange>();
    const auto older = olderRecords_.find(neighbours_->placeOf(path));
    if (older == olderRecords_.end() || isOvertaken(path)) return {};
    if (older->second.isInstalled(sumOfFile(path.c_str()))) return std::vector<LaterChange>();
    std::vector<LaterChange> changes = neighbours_->findLaterChanges(older->second);
    if (changes.empty()) return {}; // its user has changed it
    std::erase_if(changes, [](const LaterChange& change) { return change.isOurs; });
    return changes;
}

void InstallationRun::noteInstalled(const std::string& path, const std::vector<LaterChange>& others)
{
    const auto sum = neighbours_->sumWithout(path, others);
    if (!sum) return;
    backup_.changeInstalled(path, *sum).release();
    backupForFailure_.changeInstalled(path, *sum).release();
    // After a power failure the product's file would pass for one that its user has edited.
    backup_.flush().release();
    backupForFailure_.flush().release();
    if (const auto older = olderRecords_.find(neighbours_->placeOf(path)); older != olderRecords_.end())
        older->second.installed = *sum;
}

// What this run has replaced, for the time being, too, if it has failed, and what an earlier one had. That
// isn't in the unfinished backup: all that is there returns when this run is cut off.
ErrorCode InstallationRun::writeWholeBackup(const std::string& path)
{
    BackupFile whole;
    if (auto error = whole.openForWrite(path.c_str())) return error;
    for (const std::string& part : {backupPath_, failedBackup()}) {
        BackupFile written;
        std::vector<BackupFile::Record> records;
        if (part.empty()) continue;
        if (written.openForRead(part.c_str()) != 0 || !written.readRecords(records))
            return ErrorCode::make(here, -1, "The backup %s can't be read", part.c_str());
        for (const BackupFile::Record& record : records)
            if (auto error = whole.addRecord(written, record, record.installed)) return error;
    }
    for (const auto& [place, record] : olderRecords_)
        if (const auto error = whole.addRecord(olderBackup_, record, record.installed))
            fail("FAILED to back up " + record.path + ": " + error.toString().c_str());
    return whole.close();
}

std::string InstallationRun::failedBackup() const
{
    return failed_ && !ui_.ignoreErrors() ? product_.records.backupForFailure : std::string();
}

void InstallationRun::logCleanupItems()
{
    collectCleanupItems(product_);
    for (const DescriptionElement& element : product_.description.first("UninstallWildcards").children()) {
        std::string folder;
        if (product_.description.variables.expand(element.get("Dest"), folder))
            actions_.nameDisks(folder + "/");
    }
    const auto& older = olderLog_[ActionKind::cleanup];
    for (const std::string& item : product_.cleanupItems.lines()) {
        actions_.nameDisks(item.substr(item.find('\t') + 1));
        const LogLine line(ActionKind::cleanup, item);
        if (std::ranges::count(older, line) == 0) actions_.add(line).release();
    }
}

void InstallationRun::publish()
{
    keepOlderFiles();
    logCleanupItems();
    ErrorCode error = backup_.close();
    if (ErrorCode logError = actions_.close(); logError && !error) error = std::move(logError);
    if (ErrorCode other = backupForFailure_.close(); !error) error = std::move(other);
    if (!error) error = publishRecords();
    if (error) {
        keepRecords(error);
        return;
    }
    if (product_.description.getInstallLogFile(product_.records.actionLog) != 0)
        product_.records.actionLog.clear();
    platform::remove_file(actionsPath_); // of a product that is never uninstalled
    platform::remove_file(backupPath_);
    removeMovedRecords();
}

// The new ones hold all that they said.
void InstallationRun::removeMovedRecords()
{
    if (failed_ || olderLog_.descriptionPath.empty() || product_.records.actionLog.empty()) return;
    if (!platform::is_same_place(olderLogPath_, product_.records.actionLog))
        platform::remove_file(olderLogPath_);
    if (!olderBackupPath_.empty() && !platform::is_same_place(olderBackupPath_, finalBackupPath_))
        platform::remove_file(olderBackupPath_);
}

ErrorCode InstallationRun::makeWay(const std::string& path)
{
    const std::size_t name = path.find_last_of("/\\");
    int error = name == path.npos ? 0 : platform::make_directories(path.substr(0, name));
    if (error == 0 && platform::is_link(path))
        error = platform::remove_file(path); // no uninstaller follows it
    if (const auto old = platform::examine(path); error == 0 && old && old->regular && !isOwnRecord(path)) {
        const std::string aside = nameAside(path);
        error = platform::rename_file(path, aside);
        report("Rename " + path + " to " + aside, 0);
    }
    return TUtils::systemFailure(here, error, path);
}

// They replace those of an earlier installation, and neighbours get what that one had overtaken.
ErrorCode InstallationRun::publishRecords()
{
    std::string path, text;
    const bool isWanted = product_.description.getInstallLogFile(path) >= 0;
    const bool isBackupEmpty = backup_.isEmpty() && olderRecords_.empty();
    if (!isWanted && isBackupEmpty) return {}; // a product that is never uninstalled
    if (path.empty() || (finalBackupPath_.empty() && !isBackupEmpty))
        return ErrorCode::make(here, -1, "The product's description names no file for it");
    const ChangeLock lock; // others may leave something to an earlier installation
    RecordTransaction changes;
    if (auto error = actions_.read(finalBackupPath_, text)) return error;
    if (auto error = makeWay(path)) return error;
    if (!finalBackupPath_.empty()) {
        if (auto error = makeWay(finalBackupPath_)) return error;
        if (auto error = writeWholeBackup(changes.newFile(finalBackupPath_))) return error;
    }
    if (auto error = changes.write(path, text)) return error;
    std::optional<Neighbours> neighbours;
    SavedRecords* const old = product_.savedRecords.get();
    std::vector<LogLine> renewed; // files of an earlier installation, with all that others had added
    for (const auto& [place, line] : olderFiles_)
        if (!failed_ && replaced_.contains(line.path()) && !savedNow_.contains(place))
            renewed.push_back(line);
    if (!overtakenLines_.empty() || !lostFiles_.empty() || !renewed.empty()) {
        settleUnfinished(product_.system, log_);
        neighbours.emplace(product_.system, olderLog_);
        for (const LogLine& line : renewed)
            neighbours->forgetChangesIn(line);
        for (const LogLine& line : overtakenLines_)
            neighbours->giveToOthers(line);
        for (const std::string& file : lostFiles_)
            neighbours->claimLostFile(file, !replaced_.contains(file));
        if (auto error = neighbours->prepare(changes, old)) return error;
    }
    changes.remove(backupPath_); // the next installation would put back what it has
    changes.remove(actionsPath_);
    const bool isJoined = !finalBackupPath_.empty() && !failedBackup().empty();
    if (isJoined) changes.remove(failedBackup());
    if (auto error = changes.commit(path)) return error;
    if (isJoined) product_.records.backupForFailure.clear();
    if (neighbours) neighbours->noteChanges(old);
    return {};
}

// True when a page will take the installation back, since it has failed.
bool InstallationRun::goesBack()
{
    if (ui_.ignoreErrors()) return false;
    if (!product_.alias.empty()) return true; // one inside another does so without a page
    product_.description.setControlVariable(ControlVariable::installError, "1");
    for (int i = -1; (i = product_.description.tree.findNext("RevertInstallation", i)) >= 0;) {
        const DescriptionElement page(product_.description.tree, i, log_);
        if (product_.description.variables.evaluateCondition(page.get("Condition")) != 0) return true;
    }
    return false;
}

// Where they lie, the next installation finds them. It takes them for those of one that was cut off.
void InstallationRun::keepRecords(const ErrorCode& reason)
{
    std::string log;
    product_.description.getInstallLogFile(log);
    removeCutLine(actionsPath_);
    const bool isInPlace = backupLock_.is_open() && actionsPath_ == unfinishedLogOf(log);
    if (!isInPlace) moveRecordsAway();
    product_.records.actionLog = actionsPath_;
    product_.records.backup = backupPath_;
    product_.records.backupLock = std::move(backupLock_);
    const std::string failure =
        "The installation's log could not be written: " + std::string(reason.newest()->message);
    const std::string advice =
        isInPlace ? "\nInstall the product again, or remove it."
                  : "\nTo uninstall the product, keep these files:\n  " + actionsPath_ + "\n  " + backupPath_;
    if (goesBack()) {
        if (!isInPlace) product_.records.howToUninstall = failure + advice;
        fail(failure);
        return;
    }
    fail(failure + advice);
    if (!ui_.hasDialogWindows()) ui_.showMessage((failure + advice).c_str(), nullptr, MessageKind::error);
}

// There is no place for them.
void InstallationRun::moveRecordsAway()
{
    const auto moveAway = [&](std::string& path) {
        std::string kept;
        if (temporaryFileName(kept) != 0) return;
        if (platform::move_file(path, kept) == 0)
            path = kept;
        else
            platform::remove_file(kept);
    };
    std::string text, log;
    if (product_.description.getInstallLogFile(log) == 0) product_.system.forgetInstallation(log);
    std::string whole;
    if (!olderRecords_.empty() && temporaryFileName(whole) == 0 && !writeWholeBackup(whole)) {
        platform::remove_file(backupPath_);
        backupPath_ = whole;
    } else {
        if (!whole.empty()) platform::remove_file(whole);
        moveAway(backupPath_);
    }
    if (backup_.isEmpty() && olderRecords_.empty()) { // it may have found no room in its place
        BackupFile empty;
        platform::remove_file(backupPath_);
        empty.openForWrite(backupPath_.c_str()).release();
        empty.close().release();
    }
    const bool isRead = !actions_.read(backupPath_, text);
    moveAway(actionsPath_);
    if (isRead) platform::replace_file(actionsPath_, text);
}
