#include "installer/engine/installation.h"

#include "installer/product/action_log_variables.h"
#include "installer/product/cleanup.h"
#include "installer/product/initial_values.h"
#include "installer/product/installation_run.h"
#include "installer/product/installer_ui.h"
#include "installer/product/neighbours.h"
#include "installer/product/run_files.h"
#include "installer/product/triggers.h"
#include "installer/product/uninstall.h"
#include "installer/system/errors.h"
#include "installer/system/product_lock.h"

int Installation::initValues()
{
    Description& about = product.description;
    settleUnfinished(product.system, product.settings.log);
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
    earlier.hasSuccessor();
    beginProductChange(ProductChange::installation, [&](const char* text) { tellOfWaiting(ui, text); });
    const int result = InstallationRun(product, ui).run();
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
    earlier.removeSavedProducts();
}

// When the run has failed, the log's backup gets those that it has replaced for the time being.
void Installation::settleReplacedFiles()
{
    const std::string passing = std::exchange(product.records.passingBackup, {});
    ParsedActionLog log;
    if (passing.empty()) return;
    const bool isWanted =
        product.failed && !readActionLog(product.records.actionLog.c_str(), log) && !log.backupPath.empty();
    if (!isWanted) {
        platform::remove_file(passing);
    } else if (const auto error = BackupFile::join(std::string(log.backupPath.view()), passing)) {
        const std::string text = "FAILED to keep old files. They are in " + passing;
        PConsole::print(product.settings.log, "%s: %s", text.c_str(), error.toString().c_str());
        product.settings.report->add(text.c_str());
    }
}

bool Installation::unregisterThisInstallation()
{
    std::string name, own, named;
    if (product.description.getProductFullname(name) != 0) return false;
    product.description.getInstallLogFile(own);
    product.system.getApplicationInstallLog(name.c_str(), named);
    if (product.failed && platform::examine(named) && platform::examine(product.log.descriptionPath.view()))
        return true; // the removal can be repeated
    const auto ownLog = platform::examine(own), namedLog = platform::examine(named);
    // Others don't know of it any more, and its changes are still there.
    if (platform::examine(product.log.descriptionPath.view()))
        beginProductChange(ProductChange::uninstallation);
    const bool isOfOther = namedLog && (!ownLog || ownLog->identity != namedLog->identity);
    return isOfOther || !product.system.isApplicationRegistered(name.c_str(), 0) ||
           product.system.unregisterApplication(name.c_str());
}

int Installation::revertUninstallation(InstallerUI& ui)
{
    isMissing_ = true;
    return earlier.revertUninstallation(ui);
}

int Installation::revertInstallation(InstallerUI& ui)
{
    PConsole::print(product.settings.log, "Reverting installation!");
    product.failed = true;
    settleReplacedFiles();
    // First: it may be what the run had set itself, and the log takes that back.
    const SavedRegistry& registry = product.records.registry;
    const bool isRestored = registry.restore();
    int result = 0;
    if (!product.records.actionLog.empty()) {
        noteUndone(product.records.actionLog, product.records.found);
        // Not parseInstallationLog(product): that would make this an uninstaller, also for its pages.
        if (auto error = readActionLog(product.records.actionLog.c_str(), product.log)) {
            PConsole::print(product.settings.log, "%s", error.toString().c_str());
            result = error.getCode();
        } else {
            PConsole::print(product.settings.log, "Uninstalling current installation (Revert)");
            // An uninstallation would keep them.
            for (const std::string& path : product.records.newFiles)
                platform::remove_file(path);
            result = uninstall(product, ui, false);
            if (result == 0) { // they would tell of a product that isn't there
                platform::remove_file(product.records.actionLog);
                platform::remove_file(product.log.backupPath.view());
            }
        }
        product.log = {};
    }
    revertCleanupLog(product);
    if (!registry.isEmpty() && !(isRestored && product.system.broadcastEnvironmentChange())) result = -1;
    std::string name, log;
    const bool hasName = product.description.getProductFullname(name) == 0;
    const bool isEntryLeft = hasName && product.system.getApplicationInstallLog(name.c_str(), log) &&
                             log == product.records.actionLog && !platform::examine(log);
    if (hasName && (product.records.hasChangedEntry || isEntryLeft))
        product.system.unregisterApplication(name.c_str());
    const std::string howToUninstall = std::exchange(product.records, {}).howToUninstall;
    const int restored = revertUninstallation(ui);
    endProductChange();
    product.description.getInstallLogFile(log);
    if (result != 0 && !howToUninstall.empty() && !platform::examine(log)) {
        product.settings.report->add(howToUninstall.c_str());
        ui.appendLogText(howToUninstall.c_str(), true);
    }
    return result != 0 ? result : restored;
}
