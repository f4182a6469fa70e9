#include "installer/engine/earlier_products.h"
#include "installer/payload/installer_files.h"
#include "installer/product/earlier_log.h"
#include "installer/product/installed_product.h"
#include "installer/product/installer_ui.h"
#include "installer/product/neighbours.h"
#include "installer/product/unfinished_runs.h"
#include "installer/product/uninstall.h"
#include "installer/product/wildcard_files.h"
#include "installer/records/backup_file.h"
#include "installer/records/successor_notes.h"
#include "installer/system/change_lock.h"
#include "installer/system/environment_script.h"
#include "installer/system/file_copy.h"
#include "installer/system/product_lock.h"
#include "installer/system/registry_values.h"
#include "installer/system/uninstall_entries.h"
#include "utility/files.h"
#include "utility/path.h"

#include <algorithm>
#include <map>

// A product that is replaced is saved before it goes, and comes back as it was when the new one fails.

namespace {

// The levels of a DIR line that the installation made, the upper ones first.
void saveFolders(const ParsedActionLog& log, SavedProduct& saved)
{
    for (const LogLine& line : log[ActionKind::dir]) {
        const std::vector<std::string> folders = line.newFolders();
        for (auto folder = folders.rbegin(); folder != folders.rend(); ++folder)
            if (platform::examine(*folder))
                saved.folders.push_back({*folder, platform::examine_access(*folder)});
    }
}

void saveRegistry(const ParsedActionLog& log, SavedProduct& saved)
{
    const auto saveValue = [&](const platform::registry_key& key, std::string_view name) {
        saved.registry.addValue(platform::find_registry_place(key, name), name);
    };
    for (const LogLine& line : log[ActionKind::env]) {
        const auto change = line.setting();
        const auto text = line.listedText();
        if (change && !change->isNothingNew()) saveValue(environmentKey(saved.machineWide), change->place[0]);
        if (text && text->isNew) saveValue(environmentKey(saved.machineWide), text->variable);
        saved.changesEnvironment = true;
    }
    for (const LogLine& line : log[ActionKind::regKey]) {
        const auto [root, path] = line.registryKey();
        if (const auto key = registryKeyOf(root, path); key && !path.empty())
            saved.registry.addKey(platform::find_registry_place(*key));
    }
    for (const LogLine& line : log[ActionKind::regVal]) {
        const auto change = line.setting();
        const auto key = change ? registryKeyOf(change->place[0], change->place[1]) : std::nullopt;
        if (key) saveValue(*key, change->place[2]);
    }
    saved.registry.addKey(findUninstallEntry(saved.machineWide, saved.name));
}

enum class Fate { deleted, changed, rewritten };

std::map<std::string, Fate> filesOf(const ParsedActionLog& log, const std::string& logPath)
{
    std::map<std::string, Fate> files;
    for (const ActionKind kind : {ActionKind::file, ActionKind::shortcut})
        for (const LogLine& line : log[kind])
            files[line.path()] = line.isInBackup() ? Fate::changed : Fate::deleted;
    for (const ActionKind kind : kindsFrom(ActionKind::env))
        for (const LogLine& line : log[kind])
            if (const std::string path = line.path(); platform::examine(path)) files[path] = Fate::changed;
    for (const std::string& record : {logPath, unfinishedLogOf(logPath), log.backupPath})
        if (platform::examine(record)) files[record] = Fate::rewritten;
    return files;
}

// Of the temporary folder, for copies of these files.
std::string lackOfRoom(const std::map<std::string, Fate>& files)
{
    std::int64_t size = 0;
    for (const auto& [path, fate] : files)
        if (const auto file = platform::examine(path); file && file->regular) size += file->size;
    const std::string folder = TUtils::plainPath(TUtils::getTempPath());
    const auto disk = platform::examine_volume(folder);
    if (!disk || disk->free >= size) return {};
    return "There is not enough space in " + folder + " for the old version, which takes " +
           InstallerFileUtils::formatByteSize(size).c_str() + ". TMPDIR can name another folder.";
}

// For people: without the places in the program.
std::string reasonOf(const TUtils::ErrorCode& error)
{
    std::string text;
    for (const TUtils::ErrorRecord* record = error.newest(); record; record = record->cause.get())
        text += std::string(": ") + record->message;
    return text;
}

// A product may be registered with another name than the one by which its log was found.
std::string entryOf(const std::string& name, const std::vector<std::string>& entries)
{
    return entries.empty() || std::ranges::count(entries, name) ? name : entries.front();
}

} // namespace

void EarlierProducts::saveOtherProduct(Product& other, InstallerUI& ui, const std::string& name,
                                       const std::string& log, bool hasSuccessor)
{
    const std::string entry = entryOf(name, product_.system.findApplicationsOfLog(log));
    if (!product_.savedRecords) product_.savedRecords = std::make_shared<SavedRecords>();
    other.savedRecords = product_.savedRecords;
    {
        const ChangeLock lock; // others may be changing their records
        // Old files that come back later, when there is room, would be replaced by what is saved now.
        const auto reasons = settleUnfinished(product_.system, product_.settings.log);
        const Neighbours unsettled(product_.system, other.log, Neighbours::Unfinished::unsettled);
        if (const std::string reason = unsettled.findCutOffOver(other.log, reasons); !reason.empty())
            throw EarlierProductStays("The product stays, as another installation was cut off there. " +
                                      reason);
        heldRecords_.hold(product_.system);
        const Neighbours neighbours(product_.system, {});
        std::ranges::copy_if(Neighbours::findChangesIn(other.log), std::back_inserter(savedSettings_),
                             [&](const LaterChange& change) { return neighbours.isThere(change); });
    }
    const TextLineList failures = *product_.settings.report;
    // What the old version has on other disks is copied, and may take the room beside the log.
    for (bool isBeside = hasSuccessor && hasRoomForBoth(log);; isBeside = false) {
        SavedProduct& saved = savedProducts_.emplace_back();
        saved.name = entry;
        if (saved.open(isBeside ? log : std::string()) && backupPreviousInstallation(other, ui, log, saved) &&
            (!isBeside || hasRoomForBoth(log)))
            return;
        PConsole::print(product_.settings.log, "ERROR: Failed to create uninstall backup of files");
        saved.removeFiles();
        savedProducts_.pop_back();
        if (!isBeside) break;
        ui.appendLogText("The folder for temporary files may have room for it.", true);
        *product_.settings.report = failures;
    }
    throw EarlierProductStays("ERROR: " + entry +
                              " could not be saved, so it stays as it is. To replace it "
                              "without a way back, use -backup=0.");
}

// The old version's files may stay on its disk until the new one is there, in the same place. That one takes
// over the folder, which they keep from being removed.
bool EarlierProducts::hasRoomForBoth(const std::string& log)
{
    std::string own;
    std::int64_t size = 1 << 20;
    for (const FileRecord& file : product_.files.files)
        size += file.size;
    const auto disk = platform::examine_volume(log);
    return product_.description.getInstallLogFile(own) == 0 && own == log && disk && disk->free >= size;
}

// Where the new files are put over the old ones, going back removes both.
void EarlierProducts::saveReplacedProduct(InstallerUI& ui)
{
    std::string name;
    const std::string log = findOlderLog(product_);
    if (!platform::examine(log)) return;
    beginProductChange(ProductChange::update);
    ParsedActionLog older;
    if (product_.description.getProductFullname(name) != 0 || readActionLog(log.c_str(), older) ||
        !platform::examine(older.descriptionPath))
        return;
    Product other(product_.settings);
    readOtherProduct(other, name.c_str(), log);
    completeEarlierLog(other, log);
    const bool canGoBack =
        product_.savesEarlier &&
        (!product_.alias.empty() || product_.description.first("RevertInstallation").exists());
    if (!canGoBack) return;
    saveOtherProduct(other, ui, name, log, true);
}

bool EarlierProducts::backupPreviousInstallation(Product& other, InstallerUI& ui, const std::string& logPath,
                                                 SavedProduct& saved)
{
    ui.setStatusText("Creating backup of old files, in case the installation fails");
    BackupFile backup;
    if (backup.openForWrite(saved.backupPath.c_str())) return false;
    saved.time = currentTime();
    saveFolders(other.log, saved);
    saved.machineWide = other.settings.machineWide;
    saveRegistry(other.log, saved);
    saved.firewallPorts = other.log[ActionKind::firewall];

    std::map<std::string, Fate> files = filesOf(other.log, logPath);
    for (const std::string& path : WildcardFiles(other).find())
        files.emplace(path, Fate::deleted);
    const auto save = [&](const std::string& path, Fate fate) {
        if (fate == Fate::deleted && !BackupFile::isBackupFile(path.c_str()))
            return saved.link(path) ? TUtils::ErrorCode() : backup.addFile(path.c_str(), nullptr);
        PFileStream file;
        if (auto error = file.OpenFile(path.c_str(), PFileStream::readAccess, PFileStream::sequential))
            return error;
        SavedProduct::Copy copy = {path, saved.newFile(), platform::examine_access(file.file())};
        if (copy.copy.empty()) {
            PConsole::print(other.settings.log,
                            "ERROR: Obtaining temp filename for copying a backup file! (%s)", path.c_str());
            return TUtils::ErrorCode::make("Installer::backupPreviousInstallation", -1,
                                           "There is no temporary file");
        }
        saved.copies.push_back(copy);
        if (fate == Fate::changed) product_.sharedFiles.add(path);
        return copyWhole(file, copy.copy);
    };
    if (!saved.isInTemporaryFolder()) {
        // Files get a second name there.
    } else if (const std::string fault = lackOfRoom(files); !fault.empty()) {
        other.settings.report->add(fault.c_str());
        ui.appendLogText(fault.c_str(), true);
        return false;
    }
    ui.startProgressLine();
    bool done = true;
    int count = 0;
    for (const auto& [path, fate] : files) {
        const auto info = platform::examine(path);
        std::string text = "Back up " + path;
        if (!info) {
            text = "Missing " + path; // somebody has deleted it
        } else if (!info->regular) {
            text = "FAILED to back up " + path + ": It is no file";
            other.settings.report->add(text.c_str());
        } else if (const auto error = save(path, fate)) {
            text = "FAILED to back up " + path + reasonOf(error);
            other.settings.report->add(text.c_str());
            done = false;
        }
        ui.appendLogText(text.c_str(), ++count % 32 == 31);
        ui.setProgress(100 * count / static_cast<int>(files.size()) / 2);
        ui.processEvents();
        if (done) continue;
        other.settings.report->add("Error in backup: stopping proccess");
        ui.appendLogText("Error in backup: stopping proccess", true);
        break;
    }
    ui.appendLogText(nullptr, true);
    return !backup.close() && done;
}

int EarlierProducts::revertUninstallation(InstallerUI& ui)
{
    PConsole::print(product_.settings.log, "Reverting uninstallation");
    return restoreSavedProducts(&ui);
}

int EarlierProducts::revertAbandonedUninstallation()
{
    return isEarlierProductMissing_ ? restoreSavedProducts(nullptr) : 0; // the pages are gone by now
}

int EarlierProducts::restoreSavedProducts(InstallerUI* ui)
{
    isEarlierProductMissing_ = false;
    if (savedProducts_.empty()) return 0;
    PConsole::print(product_.settings.log,
                    "Unpacking backup of previous installation and legacy applications");
    int result = 0;
    product_.sharedFiles.findChanges();
    if (!notedLog_.empty()) dropSuccessorNotes(notedLog_);
    const std::vector<LaterChange> later = [&] {
        const ChangeLock lock; // others may be changing their records
        settleUnfinished(product_.system, product_.settings.log);
        return Neighbours(product_.system, {}).findChangesSince(savedProducts_.front().time);
    }();
    if (product_.savedRecords) product_.savedRecords->takeRoom();
    // The last one first: each was saved after those before it had gone.
    for (auto saved = savedProducts_.rbegin(); saved != savedProducts_.rend(); ++saved) {
        if (unpackBackup(ui, *saved)) continue;
        const std::string text = "FAILED to bring all of " + saved->name + " back";
        product_.settings.report->add(text.c_str());
        if (ui) ui->appendLogText(text.c_str(), true);
        result = -1;
    }
    const ChangeLock lock;
    if (product_.savedRecords && !product_.savedRecords->restore(product_.settings.log)) result = -1;
    settleUnfinished(product_.system, product_.settings.log);
    Neighbours neighbours(product_.system, {});
    std::erase_if(savedSettings_,
                  [&](const LaterChange& change) { return !product_.sharedFiles.isChanged(change.path); });
    for (const SavedProduct& saved : savedProducts_)
        for (const SavedProduct::Copy& copy : saved.copies)
            if (product_.sharedFiles.isChanged(copy.path))
                neighbours.giveOldFile(copy.path, copy.copy, saved.time);
    neighbours.repeatBefore(later, savedSettings_);
    neighbours.repeatMissing(later);
    if (const auto error = neighbours.save(nullptr)) {
        PConsole::print(product_.settings.log, "ERROR: %s", error.toString().c_str());
        result = -1;
    }
    std::set<std::string> returned;
    for (const SavedProduct& saved : savedProducts_)
        for (const SavedProduct::Copy& copy : saved.copies)
            returned.insert(copy.path);
    heldRecords_.removeGone(product_.settings, returned);
    return result;
}

bool EarlierProducts::unpackBackup(InstallerUI* ui, const SavedProduct& saved)
{
    PConsole::print(product_.settings.log, "Unpacking backup for application: \"%s\"", saved.name.c_str());
    bool done = true;
    for (const SavedProduct::Folder& folder : saved.folders) {
        if (platform::examine(folder.path)) continue;
        done = platform::make_directories(folder.path) == 0 && done;
        platform::file made;
        const bool isOpen = made.open(folder.path, platform::open_mode::access) == 0;
        const auto access = isOpen ? platform::examine_access(made) : std::nullopt;
        // Somebody may have put another one of root's there. What all can look into isn't theirs alone.
        if (folder.access && access && (access->mode & 05) == 05) platform::set_access(made, *folder.access);
    }
    // First what others have, too: if there is no room for all, it's the product's own files that are
    // missing.
    for (const SavedProduct::Copy& copy : saved.copies) {
        // The new version's log stays there when it couldn't take all back.
        const bool isNewer = copy.path.ends_with(unfinishedLogOf("")) && platform::examine(copy.path);
        if (isNewer || product_.sharedFiles.isChanged(copy.path)) {
            if (ui) ui->appendLogText(("Left " + copy.path).c_str(), false);
            continue;
        }
        const std::size_t name = copy.path.find_last_of("/\\");
        platform::make_directories(copy.path.substr(0, name));
        const auto error = copyWhole(copy.copy, copy.path, copy.access);
        if (!error || sumOfFile(copy.path.c_str()) == sumOfFile(copy.copy.c_str())) continue;
        PConsole::print(product_.settings.log, "ERROR: Restoring %s: %s", copy.path.c_str(),
                        error.toString().c_str());
        done = false;
    }
    BackupFile backup;
    const bool isRestored =
        backup.openForRead(saved.backupPath.c_str()) == 0 && backup.restore(product_.settings.log, ui) == 0 &&
        std::ranges::none_of(backup.outcomes(),
                             [](const auto& outcome) { return outcome.second == BackupFile::Outcome::left; });
    backup.close().release();
    if (!isRestored)
        PConsole::print(product_.settings.log, "ERROR: Unpacking backup file (%s)!",
                        saved.backupPath.c_str());
    done = isRestored && done;
    for (const SavedProduct::Copy& link : saved.links) {
        const auto there = platform::examine(link.path);
        platform::make_directories(link.path.substr(0, link.path.find_last_of('/')));
        const bool isBack = there ? sumOfFile(link.path.c_str()) == sumOfFile(link.copy.c_str())
                                  : platform::rename_file(link.copy, link.path) == 0;
        if (isBack) continue;
        PConsole::print(product_.settings.log, "ERROR: %s isn't back", link.path.c_str());
        done = false;
    }
    done = saved.registry.restore() && done;
    if (saved.changesEnvironment) done = writeEnvironmentScript(saved.machineWide) == 0 && done;
    for (const LogLine& line : saved.firewallPorts) {
        const auto record = line.port();
        if (!record || record->opened.empty()) continue;
        FirewallPort port = {std::atoi(record->port.c_str()), record->name};
        port.protocols = (record->opened.find("TCP") != std::string::npos ? 1 : 0) |
                         (record->opened.find("UDP") != std::string::npos ? 2 : 0);
        done = product_.system.addFirewallPort(port, nullptr) == FirewallResult::done && done;
    }
    return done;
}

void EarlierProducts::removeSavedProducts()
{
    for (SavedProduct& saved : savedProducts_)
        saved.removeFiles();
    savedProducts_.clear();
    heldRecords_ = {};
    savedSettings_.clear();
    product_.sharedFiles = {};
    product_.savedRecords.reset();
}
