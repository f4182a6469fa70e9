#include "installer/product/uninstall.h"

#include "installer/description/description_element.h"
#include "installer/payload/installer_files.h"
#include "installer/product/installer_ui.h"
#include "installer/product/neighbours.h"
#include "installer/product/run_files.h"
#include "installer/product/unfinished_runs.h"
#include "installer/product/wildcard_files.h"
#include "installer/records/absent_changes.h"
#include "installer/records/backup_file.h"
#include "installer/records/own_records.h"
#include "installer/records/record_transaction.h"
#include "installer/records/saved_product.h"
#include "installer/records/successor_notes.h"
#include "installer/records/temporary_file.h"
#include "installer/system/change_lock.h"
#include "installer/system/product_lock.h"
#include "platform/path.h"
#include "platform/registry.h"
#include "platform/replace_file.h"
#include "utility/error_text.h"
#include "utility/path.h"

#include <algorithm>
#include <cerrno>
#include <functional>
#include <set>

namespace {

// In the registry.
constexpr ActionKind changedAtOnce[] = {ActionKind::regVal, ActionKind::regKey, ActionKind::env};

} // namespace

// Takes back what the action log says, the last change first.
class UninstallationRun
{
  public:
    UninstallationRun(Product& product, OperationUI& ui, bool backupMade, AfterUninstall next)
        : product_(product), ui_(ui), log_(product.settings.log), actions_(product.log),
          backupMade_(backupMade), next_(next)
    {
    }
    // False when it stopped half way, as a disk was full that has room now: then another run does the rest.
    bool undoAll(bool mayStop);
    int finish(bool hasChangedEnvironment);

  private:
    void removeRest(const std::string& log); // the records, what they don't name, and the folders
    bool restoreCutOff(const std::string& log);
    void removeUnfinishedBackups();
    void noteFolders(const std::string& log);
    bool readCurrentLog(const std::string& path);
    void correctEarlierLines();
    void findLaterChanges(const Neighbours& neighbours);
    bool settleOthers();
    bool leaveToNeighbours(const std::string& installedLog);
    void leaveAbsentDisks();
    void keepUninstallerToTheEnd();
    void makeRoom(const std::function<bool(const std::string&)>& isShared);
    void restoreBackup();
    std::vector<std::string> findBackups() const;
    bool isBack(const std::string& path) const; // an old file
    void repeatLaterChanges();
    // The last one first. Returns those that are undone.
    std::vector<LogLine> undoLines(ActionKind kind, int begin, int end);
    int countOf(ActionKind kind) const { return static_cast<int>(actions_[kind].size()); }
    void note(const std::vector<LogLine>& undone);
    bool canBeRepeated() const;
    bool lacksRoom() const { return platform::lacks_of_room() > lacksBefore_; }
    bool isWorthAnotherTry() const;
    bool isOldFileLeft(const LogLine& line) const;
    bool undo(const LogLine& line);
    bool undoInsertion(const LogLine& line);
    bool undoIniChange(const LogLine& line);
    bool hasGoneWithFile(const LogLine& change) const;
    bool undoFile(const LogLine& line);
    bool removeFile(const std::string& path);
    void removeFolders(const LogLine& line);

    void report(const std::string& text) { ui_.appendLogText(text.c_str(), handled_ % 32 == 0); }
    void fail(const std::string& text);

    Product& product_;
    OperationUI& ui_;
    PConsole* log_;
    ParsedActionLog& actions_;
    const bool backupMade_; // by an uninstallation of which this is the second half
    const AfterUninstall next_;
    platform::file lock_; // of the installed log
    // Old files that don't return from there: others have inherited them, they are back already, or their
    // disk is away.
    std::set<std::string> leftInBackup_;
    std::vector<LaterChange> laterChanges_; // of others, in files that the old ones replace
    std::map<std::string, std::vector<std::string>>
        othersLines_;              // groups of lines, by the file that has them
    std::string installedLog_;     // its lines are known, and others look at it
    std::vector<LogLine> unnoted_; // what is undone, as long as the log has no room for it
    std::map<std::string, LogLine> linesOverNeighbours_; // for files that have replaced theirs, by path
    std::vector<SettingChange> stuckValues_;             // of INI files
    BackupFile backup_;
    bool isUnfinished_ = false; // the log is that of an installation without an end
    bool isRestored_ = true;    // what that had replaced; false where there was no room for it
    bool isBackupCut_ = false;
    bool keepsBackup_ = false; // somebody's old file is only there
    bool keepsRecords_ = false;
    bool failed_ = false;
    int handled_ = 0;
    int neededFiles_ = 0; // the first lines of files
    int failures_ = 0;    // of changes that may be taken back another time
    const int lacksBefore_ = platform::lacks_of_room();
};

void UninstallationRun::fail(const std::string& text)
{
    failed_ = true;
    PConsole::print(log_, "%s", text.c_str());
    product_.settings.report->add(text.c_str());
    report(text);
}

void UninstallationRun::note(const std::vector<LogLine>& undone)
{
    if (actions_.isCut || installedLog_.empty()) return;
    unnoted_.insert(unnoted_.end(), undone.begin(), undone.end());
    if (noteUndone(installedLog_, unnoted_)) unnoted_.clear();
}

bool UninstallationRun::undoAll(bool mayStop)
{
    std::string log;
    if (product_.description.getInstallLogFile(log) != 0) log.clear();
    if (!restoreCutOff(log) || !leaveToNeighbours(log)) return true;
    leaveAbsentDisks();
    if (actions_.isCut) fail("The installation's log is damaged. Some files of the product may be left.");
    keepUninstallerToTheEnd();
    makeRoom([](const std::string&) { return false; }); // that was left to others
    restoreBackup();
    for (const ActionKind kind : kindsFrom(ActionKind::shortcut) | std::views::reverse) {
        const int count = countOf(kind);
        const int step = std::ranges::count(changedAtOnce, kind) ? count : 1;
        for (int end = count; end > 0; end -= step) {
            const auto undone = undoLines(kind, end - step, end);
            // A key stays with what others have in it, and their logs may have had no room for it.
            if (kind != ActionKind::regKey || !keepsRecords_) note(undone);
        }
    }
    const auto files = undoLines(ActionKind::file, neededFiles_, countOf(ActionKind::file));
    if (mayStop && canBeRepeated() && lacksRoom()) {
        note(files);
        report("A disk was full. Now that the product's files have gone, it is tried again.");
        return false;
    }
    const bool keepsUninstaller = isWorthAnotherTry();
    if (keepsUninstaller) {
        note(files);
        noteFailures(installedLog_, failures_);
        product_.settings.report->add(
            "Mend that and remove the product again. What is needed for it stays for one more try.");
    } else {
        undoLines(ActionKind::file, 0, neededFiles_);
    }
    ui_.appendLogText(nullptr, true);
    const bool isLeftToNext = !product_.records.actionLog.empty() && failures_ > 0;
    keepsRecords_ = keepsRecords_ || keepsBackup_ || actions_.isCut || keepsUninstaller || isLeftToNext;
    removeRest(log);
    return true;
}

void UninstallationRun::removeRest(const std::string& log)
{
    if (!product_.records.backup.empty() && !keepsRecords_) removeUnfinishedBackups();
    SavedProduct::removeRemainsBeside(log);
    const bool isLogDone = !log.empty() && !keepsRecords_;
    if (isLogDone) platform::remove_file(unfinishedLogOf(log));
    for (const std::string& path : {log, unfinishedLogOf(log), actions_.backupPath}) {
        if (TUtils::folderAbove(path).empty()) continue;
        RecordTransaction::removeRemains(path);
        platform::remove_remains_in(TUtils::folderAbove(path));
    }
    const bool hasNotes = isLogDone && next_ == AfterUninstall::successor;
    if (hasNotes) writeSuccessorNotes(log, actions_);
    if (!failed_) noteFolders(log);
    const auto tell = [&](const std::string& text) { report(text); };
    // A server keeps the name of an open file, and its folder couldn't go.
    if (!keepsRecords_ && platform::is_remote(TUtils::folderAbove(log))) lock_.close();
    if (!keepsRecords_)
        WildcardFiles(product_, hasNotes ? unfinishedLogOf(log) : "").remove(tell);
    else if (product_.description.first("UninstallWildcards").exists())
        report("Left " + actions_.backupPath);
    undoLines(ActionKind::dir, 0, countOf(ActionKind::dir)); // these files were in them
    if (hasNotes) writeSuccessorNotes(log, actions_);        // some folders have gone
    platform::sync_folder(TUtils::folderAbove(log)); // else it may return when it isn't in the list any more
    if (!failed_) product_.system.forgetInstallation(log);
    ui_.appendLogText(nullptr, true);
}

// What an installation that was cut off had replaced comes back first. Where there is no other log, its own
// says what has to go. False when others still need its records.
bool UninstallationRun::restoreCutOff(const std::string& log)
{
    const std::string& written = product_.records.actionLog;
    isUnfinished_ = written.empty() ? !log.empty() && !platform::examine(log) && hasUnfinishedLog(log)
                                    : written == unfinishedLogOf(log);
    if (!written.empty()) return true; // it's this installation, which goes back
    settleUnfinished(product_.system, log_);
    std::string failure;
    const Restored restored = restoreUnfinished(product_.system, log, actions_.backupPath, log_, failure);
    if (restored == Restored::needed) {
        fail(failure);
        return false;
    }
    isRestored_ = restored == Restored::done;
    if (isUnfinished_)
        for (const ActionKind kind : {ActionKind::file, ActionKind::shortcut})
            std::erase_if(actions_[kind],
                          [](const LogLine& line) { return line.isGivenBack() && line.time() > 0; });
    return true;
}

// Of an installation that goes back.
void UninstallationRun::removeUnfinishedBackups()
{
    for (const std::string& path : {product_.records.backup, product_.records.backupForFailure})
        if (!path.empty()) platform::remove_file(path);
}

// The log goes before the folders. When this is cut off between them, the next installation finds them here.
void UninstallationRun::noteFolders(const std::string& log)
{
    std::vector<std::string> folders;
    for (const LogLine& line : actions_[ActionKind::dir])
        folders.push_back(line.record());
    std::string name;
    product_.description.getProductFullname(name);
    if (!log.empty() && !folders.empty()) product_.system.noteInstallation(log, name, folders);
}

// Another product may have left something to this one since its log was read. From now on none does.
bool UninstallationRun::readCurrentLog(const std::string& path)
{
    ParsedActionLog current;
    if (path.empty() || !lockFile(path, lock_)) return false;
    if (isUnfinished_ || !product_.records.actionLog.empty()) return true; // it was read just now
    if (readActionLog(path.c_str(), current) || current.descriptionPath != actions_.descriptionPath)
        return false;
    actions_ = std::move(current);
    return true;
}

// Earlier installers say of what a neighbour had made, and left to this product, that it has replaced
// somebody's. Then there is nothing in the backup, though the description didn't ask for a file to stay.
void UninstallationRun::correctEarlierLines()
{
    BackupFile backup;
    std::vector<BackupFile::Record> records;
    if (backup.openForRead(actions_.backupPath.c_str()) != 0 || !backup.readRecords(records)) return;
    std::map<std::string, bool> stays;
    for (const FileRecord& file : product_.files.files) {
        std::string folder;
        if (!product_.description.variables.expand(file.dest.c_str(), folder)) continue;
        bool& isAsked = stays[TUtils::plainPath(folder + "/" + file.fileName.c_str())];
        isAsked = isAsked || file.backupExisting;
    }
    for (const ActionKind kind : {ActionKind::file, ActionKind::shortcut})
        for (LogLine& line : actions_[kind]) {
            if (!line.isInBackup() || line.time() > 0) continue;
            const std::string path = line.path();
            const auto file = stays.find(TUtils::plainPath(path));
            const bool isCreated = kind == ActionKind::shortcut || (file != stays.end() && !file->second);
            if (isCreated && std::ranges::count(records, path, &BackupFile::Record::path) == 0)
                line = LogLine::ofFile(kind, false, path);
        }
}

void UninstallationRun::findLaterChanges(const Neighbours& neighbours)
{
    for (const BackupFile::Record& record : BackupFile::recordsIn(actions_.backupPath))
        for (LaterChange& change : neighbours.findLaterChanges(record)) {
            backup_.acceptChanged(record.path);
            if (!change.isOurs) laterChanges_.push_back(std::move(change));
        }
}

// Others that were cut off get nothing of what this product leaves before their old files are back. Where a
// full disk has no room for those, files that nobody else has make some. False while they can't come back.
bool UninstallationRun::settleOthers()
{
    auto reasons = settleUnfinished(product_.system, log_);
    if (lacksRoom()) {
        const Neighbours installed(product_.system, actions_);
        const Neighbours unsettled(product_.system, actions_, Neighbours::Unfinished::unsettled);
        keepUninstallerToTheEnd();
        makeRoom([&](const std::string& path) {
            return installed.haveFile(installed.placeOf(path)) || unsettled.haveFile(unsettled.placeOf(path));
        });
        reasons = settleUnfinished(product_.system, log_);
    }
    const bool goesBack = !product_.records.actionLog.empty(); // to what was there just before
    const Neighbours left(product_.system, actions_, Neighbours::Unfinished::unsettled);
    const std::string reason = goesBack ? "" : left.findCutOffOver(actions_, reasons);
    if (!reason.empty()) fail("The product stays, as another installation was cut off there. " + reason);
    return reason.empty();
}

// False when nothing can be removed: whoever repeats this has to know what it has taken back.
bool UninstallationRun::leaveToNeighbours(const std::string& installedLog)
{
    const ChangeLock lock;
    if (!settleOthers()) return false;
    Neighbours neighbours(product_.system, actions_, Neighbours::Unfinished::included);
    const std::string& written = product_.records.actionLog; // by an installation that goes back
    const std::string currentLog = !written.empty()              ? written
                                   : isUnfinished_               ? unfinishedLogOf(installedLog)
                                   : neighbours.ownLog().empty() ? installedLog
                                                                 : neighbours.ownLog();
    if (readCurrentLog(currentLog)) installedLog_ = currentLog;
    PFileStream notes;
    if (!installedLog_.empty())
        if (const auto error =
                notes.OpenFile(installedLog_.c_str(), PFileStream::fullAccess, PFileStream::own)) {
            fail("Nothing was removed, as " + installedLog_ +
                 " can't be written: " + error.newest()->message);
            return false;
        }
    if (!installedLog.empty()) addUnfinishedLog(installedLog, actions_, log_);
    neighbours.readOurEdits(actions_);
    correctEarlierLines();
    findLaterChanges(neighbours);
    const AbsentDisks absent(actions_);
    const auto leave = [&](ActionKind kind) {
        std::vector<LogLine>& lines = actions_[kind];
        for (auto line = lines.end(); line != lines.begin();) {
            --line;
            const std::string name = neighbours.giveToOthers(*line);
            if (name.empty()) continue;
            // What another one has there comes back when its disk does.
            const bool isOld = line->isInBackup();
            const bool returns = isOld && !neighbours.inheritedFiles().contains(name);
            if (returns && !absent.findFor(name).empty()) continue;
            if (isOld) linesOverNeighbours_.insert_or_assign(name, *line);
            if (!returns) report("Left " + name); // else the backup has the last word
            line = lines.erase(line);
        }
    };
    constexpr ActionKind last[] = {ActionKind::firewall, ActionKind::regKey, ActionKind::dir};
    for (const ActionKind kind : kindsFrom(ActionKind::file))
        if (!std::ranges::count(last, kind)) leave(kind);
    std::ranges::for_each(last, leave);
    leftInBackup_ = neighbours.inheritedFiles();
    leftInBackup_.insert(actions_.restoredFiles.begin(), actions_.restoredFiles.end());
    for (const LogLine& line : actions_[ActionKind::modifyFile]) {
        const std::string file = line.path();
        othersLines_[file] = neighbours.insertionsInto(file);
    }
    if (const auto error = neighbours.save(product_.savedRecords.get())) {
        fail(std::string("FAILED to leave to other products what they share with this one: ") +
             error.newest()->message);
        keepsRecords_ = true; // old files of others are only there
        ++failures_;
    }
    if (lock_.is_open()) { // it may be a new file
        lock_.close();
        lockFile(installedLog_, lock_);
    }
    return true;
}

void UninstallationRun::leaveAbsentDisks()
{
    std::set<std::string> disks;
    for (const AbsentChange& change : takeAbsentChanges(actions_)) {
        disks.insert(change.disk);
        leftInBackup_.insert(change.path); // the backup keeps it
        keepsRecords_ = keepsRecords_ || change.isInBackup;
        ++failures_;
    }
    const AbsentDisks absent(actions_);
    if (next_ == AfterUninstall::anotherTry)
        for (const std::string& folder : WildcardFiles(product_).folders()) {
            const std::string disk = absent.findFor(folder);
            if (!disk.empty() && disks.insert(disk).second) ++failures_;
        }
    for (const std::string& disk : disks)
        fail("FAILED to take back what the product has changed in " + disk + ": no disk is mounted there");
}

// With the first two an uninstallation that was cut off can be repeated. The others tell which lines a
// product has added.
void UninstallationRun::keepUninstallerToTheEnd()
{
    std::string program;
    product_.description.getUninstallCmd(program);
    const auto isNeeded = [&](const LogLine& line) {
        const std::string path = TUtils::plainPath(line.path());
        const auto names = [&](const LogLine& change) {
            return TUtils::plainPath(change.linesPath()) == path;
        };
        return path == actions_.descriptionPath || path == program ||
               std::ranges::any_of(actions_[ActionKind::modifyFile], names);
    };
    std::vector<LogLine>& files = actions_[ActionKind::file];
    const auto others = std::stable_partition(files.begin(), files.end(), isNeeded);
    neededFiles_ = static_cast<int>(others - files.begin()); // the last line is undone first
}

// A full disk takes no changes, and no old files, before some of the product's have gone. What the backup has
// comes back from there.
void UninstallationRun::makeRoom(const std::function<bool(const std::string&)>& isShared)
{
    constexpr std::int64_t enough = 1 << 20;
    std::string place(actions_.descriptionPath); // that may not have been written
    while (!place.empty() && !platform::examine(place))
        place = TUtils::folderAbove(place);
    const auto isFull = [&] {
        const auto disk = platform::examine_volume(place);
        return disk && disk->free < enough;
    };
    std::vector<LogLine>& files = actions_[ActionKind::file];
    for (int i = countOf(ActionKind::file) - 1; i >= neededFiles_ && isFull(); --i) {
        if (!files[i].isCreated() || isShared(files[i].path())) continue;
        removeFile(files[i].path());
        files.erase(files.begin() + i);
    }
}

int UninstallationRun::finish(bool hasChangedEnvironment)
{
    ui_.setProgress(100);
    ui_.endProgressLine();
    if (hasChangedEnvironment || !actions_[ActionKind::env].empty()) {
        ui_.setStatusText("Updating environment");
        failed_ = !product_.system.broadcastEnvironmentChange() || failed_;
    }
    ui_.setStatusText(failed_ ? "There were errors during the uninstall." : "The uninstall was successful.");
    if (!failed_) return 0;
    product_.description.setControlVariable(ControlVariable::uninstallError, "1");
    product_.failed = true;
    return -1;
}

bool UninstallationRun::isBack(const std::string& path) const
{
    const auto outcome = backup_.outcomes().find(path);
    return outcome != backup_.outcomes().end() && outcome->second == BackupFile::Outcome::restored;
}

void UninstallationRun::repeatLaterChanges()
{
    std::erase_if(laterChanges_, [&](const LaterChange& change) { return !isBack(change.path); });
    if (laterChanges_.empty()) return;
    const ChangeLock lock;
    // They replace what was there before this product.
    std::vector<LogLine>& values = actions_[ActionKind::ini];
    for (int i = countOf(ActionKind::ini) - 1; i >= 0; --i) {
        if (!isBack(values[i].path())) continue;
        note(undoLines(ActionKind::ini, i, i + 1));
        values.erase(values.begin() + i);
    }
    settleUnfinished(product_.system, log_);
    Neighbours neighbours(product_.system, actions_, Neighbours::Unfinished::included);
    neighbours.repeat(laterChanges_);
    if (const auto error = neighbours.save(product_.savedRecords.get()))
        fail(std::string("FAILED to tell other products what their settings have replaced: ") +
             error.newest()->message);
}

// An installation that goes back also has one of files that return only then, and that of an earlier one.
std::vector<std::string> UninstallationRun::findBackups() const
{
    std::vector<std::string> backups = {actions_.backupPath};
    std::string earlier;
    backups.push_back(product_.records.backupForFailure);
    if (!product_.records.backup.empty() && product_.description.getInstallBackupFile(earlier) == 0)
        backups.push_back(earlier);
    std::erase_if(backups, [](const std::string& path) { return path.empty() || !platform::examine(path); });
    return backups;
}

void UninstallationRun::restoreBackup()
{
    const std::string& path = actions_.backupPath;
    std::string log, failure;
    if (!isRestored_ && product_.description.getInstallLogFile(log) == 0 &&
        restoreUnfinished(product_.system, log, path, log_, failure) != Restored::done) {
        fail(failure);
        keepsBackup_ = true;
        ++failures_;
    }
    if (path.empty()) return;
    const std::vector<std::string> backups = findBackups();
    if (backups.empty()) {
        const auto& files = actions_[ActionKind::file];
        if (!isUnfinished_ && std::ranges::any_of(files, [](const auto& line) { return line.isInBackup(); }))
            fail("FAILED to bring old files back: there is no backup " + path);
        return;
    }
    const auto noteFile = [&](const std::string& file) {
        const auto line = linesOverNeighbours_.find(file);
        if (line != linesOverNeighbours_.end()) note({line->second});
    };
    bool isWhole = true;
    for (const std::string& backup : backups) {
        const bool isReadable = backup_.openForRead(backup.c_str()) == 0;
        isWhole = isReadable && backup_.restore(log_, &ui_, leftInBackup_, noteFile) == 0 && isWhole;
        backup_.close().release();
    }
    const auto failed = std::ranges::count_if(backup_.outcomes(), [](const auto& outcome) {
        return outcome.second == BackupFile::Outcome::failed;
    });
    failures_ += static_cast<int>(failed);
    isBackupCut_ = !isWhole && failed == 0 && !isUnfinished_; // those may have no end
    keepsBackup_ = keepsBackup_ || isBackupCut_ || failed > 0;
    repeatLaterChanges();
    if (keepsBackup_) fail("FAILED to bring all old files back from " + path);
}

bool UninstallationRun::canBeRepeated() const
{
    return failures_ > 0 && !actions_.isCut && !installedLog_.empty();
}

// A disk that is read-only, say, may not be so another time. But what fails twice in the same way doesn't
// hold a product in the list for ever, unless it is for want of room: that comes back.
bool UninstallationRun::isWorthAnotherTry() const
{
    return next_ == AfterUninstall::anotherTry && canBeRepeated() &&
           (lacksRoom() || failures_ != actions_.failures);
}

bool UninstallationRun::isOldFileLeft(const LogLine& line) const
{
    if (!keepsBackup_ || !line.isInBackup()) return false;
    const auto outcome = backup_.outcomes().find(line.path());
    return outcome == backup_.outcomes().end() || outcome->second == BackupFile::Outcome::failed;
}

std::vector<LogLine> UninstallationRun::undoLines(ActionKind kind, int begin, int end)
{
    std::vector<LogLine> done;
    const std::vector<LogLine>& lines = actions_[kind];
    const int total = std::max(1, actions_.lineCount - countOf(ActionKind::var));
    // Files take long, and the firewall's program may ask for more.
    std::optional<ChangeLock> lock;
    if (std::ranges::count(changedAtOnce, kind)) lock.emplace();
    platform::registry_transaction transaction;
    for (int i = end - 1; i >= begin; --i) {
        if (!undo(lines[i]))
            ++failures_;
        else if (!isOldFileLeft(lines[i]))
            done.push_back(lines[i]);
        ++handled_;
        const int percent = (100 * handled_ + total - 1) / total;
        ui_.setProgress(backupMade_ ? 50 + percent / 2 : percent);
    }
    if (const int error = transaction.commit()) {
        fail(std::string("FAILED to change the registry (") + TUtils::systemErrorText(error).c_str() + ")");
        ++failures_;
        return {};
    }
    return done;
}

bool UninstallationRun::undo(const LogLine& line)
{
    SystemOperations& system = product_.system;
    const std::string record = line.record();
    const char* const rest = record.c_str();
    const auto tried = [&](bool isDone) { // it has said why not
        failed_ = failed_ || !isDone;
        return isDone;
    };
    switch (*line.kind) {
    case ActionKind::file:
        return undoFile(line);
    case ActionKind::dir:
        removeFolders(line);
        return true;
    case ActionKind::shortcut:
        return tried(system.undoShortcut(rest, &ui_));
    case ActionKind::firewall:
        if (system.undoFirewallEntry(rest, &ui_)) return true;
        fail(std::string("ERROR: Uninstall: Failed to undo a FirewallAction (") + rest + ")!");
        return false;
    case ActionKind::modifyFile:
        return tried(undoInsertion(line));
    case ActionKind::regVal:
        return tried(system.undoRegistryValue(rest, &ui_));
    case ActionKind::regKey:
        system.undoRegistryKey(rest, &ui_);
        return true;
    case ActionKind::ini:
        return tried(undoIniChange(line));
    case ActionKind::env:
        return tried(system.undoEnvironmentChange(rest, &ui_));
    case ActionKind::var:
    case ActionKind::mount:
    case ActionKind::cleanup:
        break;
    }
    return true;
}

bool UninstallationRun::undoInsertion(const LogLine& line)
{
    if (hasGoneWithFile(line)) return true;
    const auto lines = line.addedLines();
    const std::string objection = lines ? "" : objectionTo(line.linesPath());
    if (!objection.empty()) fail(objection);
    return product_.system.undoFileModification(line.record().c_str(), lines, othersLines_[line.path()],
                                                &ui_);
}

// The product had put its own file there before, and the old one is back.
bool UninstallationRun::hasGoneWithFile(const LogLine& change) const
{
    const auto isGone = [&](const LogLine& line) {
        return line.time() > 0 && line.time() < change.time() && isBack(line.path()) &&
               platform::is_same_place(line.path(), change.path());
    };
    return std::ranges::any_of(linesOverNeighbours_ | std::views::values, isGone) ||
           std::ranges::any_of(actions_[ActionKind::file], isGone);
}

// An update may have changed its product's own value. While that can't be taken back, what the first version
// had replaced has to wait: it would count as somebody's newer value, and be done.
bool UninstallationRun::undoIniChange(const LogLine& line)
{
    const auto change = line.setting();
    if (change && hasGoneWithFile(line)) return true;
    const bool waits = change && std::ranges::any_of(stuckValues_, [&](const SettingChange& later) {
                           return later.isSamePlace(*change);
                       });
    if (waits || product_.system.undoIniChange(line.record().c_str(), &ui_)) return !waits;
    if (change) stuckValues_.push_back(*change);
    return false;
}

bool UninstallationRun::undoFile(const LogLine& line)
{
    const std::string path = line.path();
    if (path.empty()) return true;
    const auto outcome = backup_.outcomes().find(path);
    const bool hasOutcome = outcome != backup_.outcomes().end();
    if (line.isInBackup()) {
        // Without an old file it was new, or its user's own already, unless the backup has lost it.
        const bool isBackupWhole = !isBackupCut_ && (isUnfinished_ || platform::examine(actions_.backupPath));
        return hasOutcome || isBackupWhole || removeFile(path);
    }
    const bool isOld = hasOutcome && outcome->second != BackupFile::Outcome::left;
    return isOld || !line.isCreated() || removeFile(path);
}

bool UninstallationRun::removeFile(const std::string& path)
{
    ui_.processEventsUnlessBusy();
    const int error = platform::remove_file(path);
    if (error == 0)
        report("Delete " + path);
    else if (error == ENOENT || error == ENOTDIR)
        report("Missing " + path);
    else
        fail("FAILED to delete " + path + " (" + TUtils::systemErrorText(error).c_str() + ")");
    return error == 0 || error == ENOENT || error == ENOTDIR;
}

// What isn't empty belongs to somebody else by now.
void UninstallationRun::removeFolders(const LogLine& line)
{
    for (const std::string& folder : line.newFolders()) {
        ui_.processEventsUnlessBusy();
        const int error = platform::remove_directory(folder);
        if (error == ENOTEMPTY || error == EEXIST) {
            report("Left " + folder);
            return;
        }
        if (error == 0)
            report("Remove " + folder);
        else if (error != ENOENT && error != ENOTDIR)
            fail("FAILED to remove " + folder + " (" + TUtils::systemErrorText(error).c_str() + ")");
    }
}

int uninstall(Product& product, InstallerUI& ui, bool backupMade, AfterUninstall next)
{
    preUninstall(product, ui);
    const bool isWhole = beginProductChange(ProductChange::uninstallation);
    const TextLineList failures = *product.settings.report;
    bool hasChangedEnvironment = false;
    std::optional<UninstallationRun> run;
    for (const bool mayStop : {true, false}) {
        run.emplace(product, ui, backupMade, next);
        if (run->undoAll(mayStop)) break;
        *product.settings.report = failures; // those since then may be mended now
        hasChangedEnvironment = !product.log[ActionKind::env].empty();
    }
    if (isWhole) endProductChange();
    return run->finish(hasChangedEnvironment);
}

void undoSilently(Product& product)
{
    struct : OperationUI {
        void setStatusText(const char*) override {}
        void appendLogText(const char*, bool) override {}
    } silence;
    UninstallationRun run(product, silence, false, AfterUninstall::nothing);
    run.undoAll(false);
    run.finish(false);
}
