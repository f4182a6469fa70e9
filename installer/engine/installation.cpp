#include "installer/engine/installation.h"

#include "installer/product/action_log_variables.h"
#include "installer/product/cleanup.h"
#include "installer/product/initial_values.h"
#include "installer/product/installation_run.h"
#include "installer/product/installer_ui.h"
#include "installer/product/run_files.h"
#include "installer/product/triggers.h"
#include "installer/product/uninstall.h"
#include "installer/system/change_lock.h"
#include "installer/system/errors.h"
#include "installer/system/product_lock.h"

#include <algorithm>

int Installation::initValues()
{
    Description& about = product.description;
    const TUtils::CharString check = about.getGlobalSetting("PreviousInstallationCheck");
    const bool looksForEarlier = check.empty() || about.variables.evaluateCondition(check.c_str()) > 0;
    if (looksForEarlier) earlier.findEarlierInstallations();
    if (initDefaultValues(product) != 0) return -1;
    if (looksForEarlier) earlier.findEarlierLogs();
    return 0;
}

int Installation::install(InstallerUI& ui)
{
    isMissing_ = true; // until it has ended
    product.records.actionLog.clear();
    product.records.newFiles.clear();
    product.records.found.clear();
    completeGivenFolders(product);
    if (!earlier.makeRoom(ui)) return -1;
    if (!product.alias.empty()) checkFilesBeforeCopying(product);
    earlier.leaveOldPlace();
    product.payload.reload();
    earlier.handOver();
    beginProductChange(ProductChange::installation);
    product.sharedFiles.findChanges();
    const int result = InstallationRun(product, ui).run();
    product.sharedFiles.note();
    const bool isAccepted = product.settings.ignoreErrors && !product.records.actionLog.empty();
    isMissing_ = result != 0 && !isAccepted;
    return result;
}

TUtils::ErrorCode Installation::registerApplication()
{
    UninstallEntry entry;
    Description& about = product.description;
    constexpr const char* here = "Wini::registerApplication";
    if (!about.getUninstallCommand(entry.program, entry.arguments))
        return TUtils::ErrorCode::make(here, -1, "Could not obtain uninstall command line");
    if (const int result = about.getProductFullname(entry.name))
        return TUtils::ErrorCode::make(here, result,
                                       "Could not obtain the application name (missing information?)");
    if (const int result = about.getVersionText(entry.version))
        return TUtils::ErrorCode::make(here, result,
                                       "Could not obtain full application version (missing information?)");
    about.getWebsite(entry.website);
    product.records.hasChangedEntry = true;
    auto error = product.system.registerApplication(entry);
    endProductChange();
    isMissing_ |= static_cast<bool>(error);
    return error;
}

bool Installation::postInstall(InstallerUI* ui)
{
    if (std::exchange(postInstallDone_, true)) return false;
    endProductChange(); // of one that isn't registered
    if (!isMissing_) runFiles(product, ui, "PostInstall");
    try {
        rewriteActionLogVariables(product);
    } catch (const GenericError& error) {
        PConsole::print(product.settings.log, "%s", error.what());
    }
    return true;
}

void Installation::releaseRunData()
{
    product.payload.freeMemory();
    settleReplacedFiles();
    if (const std::string& backup = product.records.backupForFailure;
        !backup.empty() && !product.records.backupLock.is_open())
        product.settings.report->add(("FAILED to keep old files. They are in " + backup).c_str());
    earlier.removeSavedProducts();
}

// When the run has failed, the log's backup gets those that it has replaced for the time being. They stay
// where there is no room for that, and beside records that aren't published.
void Installation::settleReplacedFiles()
{
    std::string& backup = product.records.backupForFailure;
    ParsedActionLog log;
    if (backup.empty() || product.records.backupLock.is_open()) return;
    const bool isWanted =
        product.failed && !readActionLog(product.records.actionLog.c_str(), log) && !log.backupPath.empty();
    const auto error = isWanted ? BackupFile::join(log.backupPath, backup) : TUtils::ErrorCode();
    if (error) {
        PConsole::print(product.settings.log, "ERROR: Keeping old files: %s", error.toString().c_str());
        return;
    }
    platform::remove_file(backup);
    backup.clear();
}

bool Installation::unregisterThisInstallation()
{
    std::string name, own, named;
    if (product.description.getProductFullname(name) != 0) return false;
    product.description.getInstallLogFile(own);
    product.system.getApplicationInstallLog(name.c_str(), named);
    if (product.failed && platform::examine(named) && platform::examine(product.log.descriptionPath))
        return true; // the removal can be repeated
    const auto ownLog = platform::examine(own), namedLog = platform::examine(named);
    // Others don't know of it any more, and its changes are still there.
    if (platform::examine(product.log.descriptionPath)) beginProductChange(ProductChange::uninstallation);
    const bool isOfOther = namedLog && (!ownLog || ownLog->identity != namedLog->identity);
    return isOfOther || !product.system.isApplicationRegistered(name.c_str(), 0) ||
           product.system.unregisterApplication(name.c_str());
}

int Installation::revertUninstallation(InstallerUI& ui)
{
    isMissing_ = true;
    return earlier.revertUninstallation(ui);
}

// What this run has done goes, and what the product's earlier version had when that was replaced.
int Installation::takeBack(InstallerUI& ui)
{
    const Product::Records& records = product.records;
    noteUndone(records.actionLog, records.found); // before others leave anything to it
    preUninstall(product, ui);                    // it may ask something
    // Whoever goes before this one leaves something to it, in its log.
    beginProductChange(ProductChange::uninstallation);
    // Not parseInstallationLog(product): that would make this an uninstaller, also for its pages.
    if (auto error = readActionLog(records.actionLog.c_str(), product.log)) {
        PConsole::print(product.settings.log, "%s", error.toString().c_str());
        return error.getCode();
    }
    PConsole::print(product.settings.log, "Uninstalling current installation (Revert)");
    if (!records.backup.empty()) product.log.backupPath = records.backup;
    std::erase_if(product.log[ActionKind::file], [&](const LogLine& line) {
        return std::ranges::count(records.found, line) > 0; // a full disk has no room for that note
    });
    // An uninstallation would keep them.
    for (const std::string& path : records.newFiles)
        platform::remove_file(path);
    if (const int result = uninstall(product, ui, false)) {
        leaveToNext();
        return result;
    }
    // They would tell of a product that isn't there.
    std::string log, backup;
    product.description.getInstallLogFile(log);
    product.description.getInstallBackupFile(backup);
    for (const std::string& path : {records.actionLog, records.backup, records.backupForFailure, log, backup})
        if (!path.empty()) platform::remove_file(path);
    return 0;
}

// What couldn't be taken back is for the next installation, like that of one that was cut off.
void Installation::leaveToNext()
{
    std::string name, log;
    const Product::Records& records = product.records;
    if (product.description.getInstallLogFile(log) != 0 || product.description.getProductFullname(name) != 0)
        return;
    const ChangeLock lock;
    if (records.actionLog == log) {
        const std::string& backup = product.log.backupPath;
        if (!backup.empty()) platform::rename_file(backup, backup + BackupFile::unfinished);
        platform::rename_file(log, unfinishedLogOf(log));
    }
    if (hasUnfinishedLog(log)) product.system.noteInstallation(log, name, product.system.findNewFolders(log));
}

int Installation::revertInstallation(InstallerUI& ui)
{
    PConsole::print(product.settings.log, "Reverting installation!");
    product.failed = true;
    product.sharedFiles.findChanges();
    settleReplacedFiles();
    int result = 0;
    if (!product.records.actionLog.empty()) {
        result = takeBack(ui);
        product.log = {};
    }
    const SavedRegistry& registry = product.records.registry;
    const bool isRestored = registry.restore();
    revertCleanupLog(product);
    if (!registry.isEmpty() && !(isRestored && product.system.broadcastEnvironmentChange())) result = -1;
    std::string name, log, named;
    product.description.getInstallLogFile(log);
    const bool hasName = product.description.getProductFullname(name) == 0;
    const bool isEntryLeft = hasName && !product.records.actionLog.empty() &&
                             product.system.getApplicationInstallLog(name.c_str(), named) && named == log &&
                             !platform::examine(log);
    if (hasName && (product.records.hasChangedEntry || isEntryLeft))
        product.system.unregisterApplication(name.c_str());
    const std::string howToUninstall = std::exchange(product.records, {}).howToUninstall;
    product.sharedFiles.note();
    const int restored = revertUninstallation(ui);
    endProductChange();
    if (result != 0 && !howToUninstall.empty() && !platform::examine(log)) {
        product.settings.report->add(howToUninstall.c_str());
        ui.appendLogText(howToUninstall.c_str(), true);
    }
    return result != 0 ? result : restored;
}
