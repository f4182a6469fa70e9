#include "installer/description/description_element.h"
#include "installer/engine/installer.h"
#include "installer/system/errors.h"
#include "installer/system/file_copy.h"
#include "utility/same_text.h"

#include <algorithm>

// Another product is uninstalled by an engine of its own, which reads that product's action log.

namespace {

// Gone at the latest when it is.
struct TemporaryFile {
    std::string path;
    TemporaryFile() = default;
    TemporaryFile(const TemporaryFile&) = delete;
    TemporaryFile& operator=(const TemporaryFile&) = delete;
    ~TemporaryFile()
    {
        if (!path.empty()) platform::remove_file(path);
    }
};

} // namespace

int Installer::uninstallIntegrated(InstallerUI* ui, const char* name, const char* logPath, bool isThisProduct)
{
    if (!ui || !name) return -1;
    Installer other;
    other.setLog(log_, logLevel_);
    other.windowed_ = windowed_;
    other.ignoreErrors_ = ignoreErrors_;
    other.machineWide_ = machineWide_;
    return integratedUninstall(other, *ui, name, logPath, isThisProduct);
}

int Installer::integratedUninstall(Installer& other, InstallerUI& ui, const char* name, const char* logPath,
                                   bool isThisProduct)
{
    PConsole::print(log_, "Uninstalling \"%s\"", name);
    std::string path;
    if (logPath) {
        path = logPath;
        PConsole::print(
            log_, "WARNING: Running integrated uninstallation with custom install log file: \"%s\"", logPath);
    } else if (!getApplicationInstallLog(name, path)) {
        throw InstallerError("ERROR: Obtaining actionlog filename for \"%s\"", name);
    }
    TemporaryFile log; // the original goes with its product
    if (getTempFileName(log.path) != 0)
        throw InstallerError("ERROR: Unable to obtain temporary file for uninstall log of %s", name);
    if (copyWhole(path, log.path))
        throw InstallerError("ERROR: Unable to copy temporary log file for uninstallation of %s", name);
    readOtherProduct(other, name, log.path);

    const bool isSaved = (modeFlags_ & initMakeBackup) != 0;
    if (isSaved)
        saveOtherProduct(other, ui, name, path);
    else
        PConsole::print(log_, "Skipping creation of uninstall backup file for \"%s\"", name);
    if (isThisProduct) runRecords_.hasChangedEntry = true;
    isEarlierProductMissing_ = isEarlierProductMissing_ || isSaved;
    const int result = other.uninstall(ui, isSaved);
    other.releaseRunData();
    return result;
}

void Installer::readOtherProduct(Installer& other, const char* name, const std::string& log)
{
    if (other.variables_.init(name, &other, log_) ||
        other.init(log.c_str(), 0, initUninstall, PayloadKind::actionLog))
        throw InstallerError("ERROR: Unable to initialize uninstaller object");
    other.setOperationReport(getErrorSummary());
    other.applicationDescriptions_ = applicationDescriptions_;
    other.initUninstallFromLog(log_);
    applyUninstallOverrides(other, name);
}

void Installer::saveOtherProduct(Installer& other, InstallerUI& ui, const char* name, const std::string& log)
{
    SavedProduct& saved = savedProducts_.emplace_back();
    saved.name = name;
    if (saved.open() && other.backupPreviousInstallation(ui, log, saved)) return;
    PConsole::print(log_, "ERROR: Failed to create uninstall backup of files");
    saved.removeFiles();
    savedProducts_.pop_back();
    earlierProductStays_ = true;
    throw InstallerError("ERROR: %s could not be saved, so it stays as it is. To replace it without "
                         "a way back, use -backup=0.",
                         name);
}

// Where the new files are put over the old ones, going back removes both.
void Installer::saveReplacedProduct(InstallerUI& ui)
{
    std::string name, log;
    ParsedActionLog older;
    const bool canGoBack = (modeFlags_ & initMakeBackup) != 0 &&
                           (!alias_.empty() || description_.findNext("RevertInstallation", -1) >= 0);
    if (!canGoBack || getProductFullname(name) != 0 || getInstallLogFile(log) != 0 ||
        readActionLog(log.c_str(), older) || !platform::examine(older.descriptionPath.view()))
        return;
    Installer other;
    other.setLog(log_, logLevel_);
    other.machineWide_ = machineWide_;
    readOtherProduct(other, name.c_str(), log);
    saveOtherProduct(other, ui, name.c_str(), log);
}

// What the running installer knows better than the one that installed the other product.
void Installer::applyUninstallOverrides(Installer& other, const char* application)
{
    const auto holds = [&](const DescriptionElement& element) {
        return variables_.evaluateCondition(element.get("Condition")) != 0;
    };
    for (int i = -1; (i = description_.findNext("UninstallOverrides", i)) >= 0;) {
        const DescriptionElement list(description_, i, log_);
        if (!holds(list)) continue;
        for (const DescriptionElement& child : list.children()) {
            const TUtils::CharStringArray applications = child.list("AppList");
            const auto isMeant = [&](const TUtils::CharString& name) {
                return TUtils::sameIgnoringCase(name.view(), application);
            };
            if (!holds(child) || !child.is("Variable") ||
                (application && child.get("AppList") && std::ranges::none_of(applications, isMeant)))
                continue;
            const char* source = child.get("From") ? child.get("From") : child.text();
            std::string value;
            switch (variables_.getValue(source, value)) {
            case VariableSource::none:
                PConsole::print(log_,
                                "WARNING: Trying to override uninstall variable with nonexisting variable "
                                "name %s",
                                source);
                break;
            case VariableSource::computed:
                PConsole::print(
                    log_, "WARNING: Trying to override uninstall variable with a predefined one %s", source);
                break;
            default:
                other.variables_.setValue(child.text(), value.c_str());
            }
        }
    }
}
