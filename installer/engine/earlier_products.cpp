#include "installer/engine/earlier_products.h"

#include "installer/description/description_element.h"
#include "installer/description/dialog_record.h"
#include "installer/product/installed_product.h"
#include "installer/product/installer_ui.h"
#include "installer/product/run_files.h"
#include "installer/product/shared_place.h"
#include "installer/records/absent_changes.h"
#include "installer/records/own_records.h"
#include "installer/records/successor_notes.h"
#include "installer/system/dialog_condition.h"
#include "installer/system/errors.h"
#include "installer/system/uninstall_entries.h"
#include "platform/file.h"
#include "platform/path.h"
#include "utility/integer_text.h"
#include "utility/path.h"

#include <algorithm>

// Earlier versions of the product, and older ones that it replaces: they are found before the dialogs start
// and go before the new files come.

namespace {

// Empty when the step succeeds.
template <typename Step>
std::string failureOf(const Step& step)
{
    try {
        step();
        return {};
    } catch (const EarlierProductStays&) {
        throw;
    } catch (const GenericError& error) {
        return error.what();
    }
}

} // namespace

void EarlierProducts::findEarlierInstallations()
{
    const int count = product_.system.countPublisherApplications();
    PConsole::print(product_.settings.log, "ZantorGroup installations found: %d", count);
    product_.description.setControlVariable(ControlVariable::installationsCount,
                                            std::to_string(count).c_str());
    const std::string cleanupLog = CleanupLog::getPath();
    if (count > 0 && platform::examine(cleanupLog))
        product_.description.setControlVariable(ControlVariable::cleanupLogFile, cleanupLog.c_str());
    PConsole::print(product_.settings.log, "Checking for previous and legacy installations for this product");
    detectLegacyApplications();
    if (earlierVersion_ == EarlierVersion::none && legacyCount_ == 0) return;
    product_.description.setControlVariable(ControlVariable::shouldUninstall, "1");
    if (earlierVersion_ == EarlierVersion::none) return;
    PConsole::print(product_.settings.log, "Initializing previous install's variable values from log");
    if (const auto error = initValuesFromLogWrapper(product_))
        PConsole::print(product_.settings.log, "ERROR: %s", error.toString().c_str());
}

void EarlierProducts::findEarlierLogs()
{
    detectPreviousInstallLogs();
    if (legacyCount_ > 0 || legacyLogCount_ > 0)
        product_.description.setControlVariable(ControlVariable::legacyInstallation, "1");
    const bool hasEarlier = earlierVersion_ != EarlierVersion::none;
    if (hasEarlier) {
        const std::string number = std::to_string(static_cast<int>(earlierVersion_));
        product_.description.setControlVariable(ControlVariable::previousInstallation, number.c_str());
    }
    // The defaults may have had a value for it.
    if (hasEarlier || legacyCount_ > 0)
        product_.description.setControlVariable(ControlVariable::shouldUninstall, "1");
    detectExternalLegacyApplications();
    checkReplaced();
}

void EarlierProducts::detectLegacyApplications()
{
    if (legacyUninstalled_ || product_.isInstalled) return;
    earlierVersion_ = EarlierVersion::none;
    legacyCount_ = 0;
    for (const DescriptionElement& element : product_.description.aboutProduct()) {
        if (!element.is("LegacyApplication") || !*element.text() ||
            !product_.system.isApplicationRegistered(element.text(), 0))
            continue;
        ++legacyCount_;
        PConsole::print(product_.settings.log, "Found installed legacy app: \"%s\"", element.text());
    }
    std::string name;
    if (product_.description.getProductFullname(name) != 0) return;
    if (product_.system.isApplicationRegistered(name.c_str(), 0))
        earlierVersion_ = EarlierVersion::registered;
    if (legacyCount_ > 0) product_.description.setControlVariable(ControlVariable::legacyInstallation, "1");
    if (earlierVersion_ != EarlierVersion::none)
        product_.description.setControlVariable(ControlVariable::previousInstallation, "1");
}

void EarlierProducts::detectPreviousInstallLogs()
{
    if (product_.isInstalled) return;
    earlierProducts_.clear();
    const auto addLog = [&](const std::string& name, std::string path) {
        TUtils::editText(path, TUtils::cleanPath);
        if (!isOwnRecord(path)) return false;
        earlierProducts_.push_back({name, path});
        return true;
    };
    std::string name, path;
    product_.description.getProductFullname(name);
    if (earlierVersion_ != EarlierVersion::registered) {
        if (product_.description.getInstallLogFile(path) != 0) {
            PConsole::print(product_.settings.log,
                            "ERROR: Installation does not have specified uninstall log file!");
        } else if (addLog(name, path)) {
            earlierVersion_ = EarlierVersion::logOnly;
            PConsole::print(product_.settings.log,
                            "WARNING: Previous installation log detected with no previous installation in "
                            "registry (%s)",
                            path.c_str());
        }
    }
    legacyLogCount_ = 0;
    for (const DescriptionElement& element : product_.description.all("LegacyInstallLogFile")) {
        const char* application = element.get("AppName");
        if (!application)
            PConsole::print(product_.settings.log,
                            "WARNING: No Application name specified to a legacy application!");
        else if (product_.description.variables.expand(element.text(), path) && addLog(application, path))
            ++legacyLogCount_;
    }
    for (const DescriptionElement& element : product_.description.all("ManualUninstall")) {
        if (!*element.text() ||
            product_.description.variables.evaluateCondition(element.get("Condition")) <= 0)
            continue;
        const char* application = element.get("AppName");
        ++legacyLogCount_;
        earlierProducts_.push_back({application ? application : "<unknown>", element.text(), true});
    }
    if (legacyLogCount_ > legacyCount_)
        PConsole::print(product_.settings.log,
                        "WARNING: Count of legacy installation log files is more than detected from registry "
                        "(%d > %d)",
                        legacyLogCount_, legacyCount_);
}

// The registered products that an ExternalLegacyApplication names.
std::vector<std::string> EarlierProducts::findExternalApplications(const DescriptionElement& element,
                                                                   int& flags)
{
    flags = 2;
    bool isPart = false;
    for (const TUtils::CharString& word : element.list("Details")) {
        if (word.view() == "x86") flags |= 1;
        if (word.view() == "substring") isPart = true;
    }
    std::vector<std::string> names;
    if (isPart) {
        TUtils::CharStringArray found;
        product_.system.findRegisteredApplications(&found, element.text(), element.get("Publisher"), flags);
        for (const TUtils::CharString& name : found)
            names.emplace_back(name.view());
    } else if (product_.system.isApplicationRegistered(element.text(), flags)) {
        names.emplace_back(element.text());
    }
    return names;
}

void EarlierProducts::detectExternalLegacyApplications()
{
    int count = 0, flags = 0;
    for (const DescriptionElement& element : product_.description.aboutProduct())
        if (element.is("ExternalLegacyApplication") && *element.text())
            count += static_cast<int>(findExternalApplications(element, flags).size());
    if (count == 0) return;
    if (*product_.description.controlVariableName(ControlVariable::externalLegacyInstallation)) {
        product_.description.setControlVariable(ControlVariable::externalLegacyInstallation, "1");
        PConsole::print(product_.settings.log, "Found %d external legacy installations.", count);
    } else {
        PConsole::print(
            product_.settings.log,
            "WARNING: External legacy installation variable is not specified and installations were "
            "found!");
    }
}

DlgConditionRef EarlierProducts::uninstallExternalLegacy(const DialogRecord& dialog, InstallerUI& ui)
{
    auto condition = std::make_shared<ExternalInstallationCondition>();
    if (!objectionToPlace(product_, ui).empty()) return condition; // nothing will take their place
    for (const DescriptionElement& element :
         DescriptionElement(product_.description.tree, dialog.node, product_.settings.log).children()) {
        if (!element.is("ExternalLegacyApplication") || !*element.text() ||
            !product_.description.holds(element))
            continue;
        const char* arguments = element.get("Arguments");
        std::string expanded;
        if (product_.description.variables.expand(arguments, expanded) && !expanded.empty())
            arguments = expanded.c_str();
        int flags = 0;
        for (const std::string& name : findExternalApplications(element, flags)) {
            condition->applications.push_back({name, flags});
            ui.appendLogText(("Uninstalling \"" + name + "\" ...").c_str(), true);
            product_.system.uninstallApplication(name.c_str(), flags, &ui, arguments);
        }
    }
    return condition;
}

// The older products that this one replaces, and its own earlier version.
std::vector<std::string> EarlierProducts::registeredVersions()
{
    std::vector<std::string> names;
    for (const DescriptionElement& element : product_.description.aboutProduct())
        if (element.is("LegacyApplication") && product_.description.holds(element))
            names.emplace_back(element.text());
    std::string own;
    if (product_.description.getProductFullname(own) == 0) names.push_back(own);
    std::erase_if(names, [&](const std::string& name) {
        return !product_.system.isApplicationRegistered(name.c_str(), 0);
    });
    return names;
}

// The registry may name a log that its folder's owner has exchanged since. And where a disk is away, the new
// files would lie below it, and the old ones on it for ever.
void EarlierProducts::checkReplaced()
{
    if (product_.isInstalled) return;
    for (const std::string& name : registeredVersions()) {
        std::string log;
        if (!product_.system.getApplicationInstallLog(name.c_str(), log)) continue;
        const std::string objection = objectionToRecords(log);
        if (!objection.empty()) throw EarlierProductStays(name + " can't be replaced: " + objection);
        ParsedActionLog records;
        if (readActionLog(log.c_str(), records)) continue;
        if (const auto changes = takeAbsentChanges(records); !changes.empty())
            throw EarlierProductStays(
                name + " can't be replaced: it has changed files in " + changes[0].disk +
                ", and no disk is mounted there. Mount it, or remove " + name + " first.");
    }
}

void EarlierProducts::refuseSharedPlace(InstallerUI& ui)
{
    const std::string objection = objectionToPlace(product_, ui);
    if (!objection.empty()) throw EarlierProductStays(objection);
}

// The log at this product's place may be that of another one, which somebody still uses. When no folder was
// chosen, it is taken for an earlier version with another name.
void EarlierProducts::clearFolderOfNeighbour(InstallerUI& ui)
{
    std::string own, log;
    if (product_.isInstalled || product_.description.getProductFullname(own) != 0 ||
        product_.description.getInstallLogFile(log) != 0)
        return;
    const std::vector<std::string> entries = product_.system.findApplicationsOfLog(log);
    if (entries.empty() || std::ranges::count(entries, own) || log == product_.usualLog) return;
    const std::string& name = entries.front();
    if (isReplaced(name, log)) return;
    if (!ui.agrees((name + " is installed in this folder. Remove it?").c_str()))
        throw EarlierProductStays(name +
                                  " is installed in this folder. Uninstall it or choose another folder.");
    uninstallIntegrated(ui, name, log, false);
    product_.system.unregisterApplication(name.c_str());
}

// Where the new files are put over those of another name, its entry would uninstall the new product.
void EarlierProducts::removeReplacedEntry()
{
    std::string own, log;
    if (product_.description.getProductFullname(own) != 0 || product_.description.getInstallLogFile(log) != 0)
        return;
    removeOtherEntries(product_.system.findApplicationsOfLog(log), own);
}

// True when the description names the other product or its log.
bool EarlierProducts::isReplaced(const std::string& name, const std::string& log)
{
    for (const DescriptionElement& element : product_.description.aboutProduct())
        if (element.is("LegacyApplication") && name == element.text()) return true;
    for (const DescriptionElement& element : product_.description.all("LegacyInstallLogFile")) {
        std::string path;
        if (product_.description.variables.expand(element.text(), path) && TUtils::plainPath(path) == log)
            return true;
    }
    return false;
}

// What fails doesn't keep the others here. The first failure is told in the end.
void EarlierProducts::uninstallPreviousAndLegacy(InstallerUI& ui)
{
    std::string wish, own, log, failure;
    product_.description.variables.getValue(
        product_.description.controlVariableName(ControlVariable::shouldUninstall), wish);
    // An uninstaller still has the old answer.
    if (product_.isInstalled || TUtils::parseInt(wish.c_str()) == 0) {
        legacyUninstalled_ = true;
        // What was for everybody and is for its user alone now, say, has its variables elsewhere.
        if (!product_.isInstalled && product_.description.getProductFullname(own) == 0 &&
            product_.description.getInstallLogFile(log) == 0 &&
            isInstalledForAll(own, log) == !product_.settings.machineWide)
            uninstallIntegrated(ui, own, log, true);
        return;
    }
    if (product_.description.getProductFullname(own) != 0)
        throw InstallerError("ERROR: Could not obtain Application name");
    const auto attempt = [&](const auto& step) {
        const std::string text = failureOf(step);
        if (failure.empty()) failure = text;
    };
    refuseSharedPlace(ui);
    checkReplaced();
    attempt([&] { clearFolderOfNeighbour(ui); });
    for (const std::string& name : registeredVersions()) {
        attempt([&] { uninstallRegisteredVersion(ui, name); });
        if (name != own) product_.system.unregisterApplication(name.c_str());
    }
    if (earlierVersion_ == EarlierVersion::logOnly || legacyCount_ < legacyLogCount_)
        for (const EarlierProduct& product : earlierProducts_)
            attempt([&] { uninstallByLog(ui, product); });
    legacyUninstalled_ = true;
    if (failure.empty()) return;
    product_.description.setControlVariable(ControlVariable::uninstallError, "1");
    throw InstallerError("%s", failure.c_str());
}

void EarlierProducts::uninstallRegisteredVersion(InstallerUI& ui, const std::string& name)
{
    std::string own;
    const bool isThisProduct = product_.description.getProductFullname(own) == 0 && own == name;
    const std::string log = findLastLog(product_, name);
    if (log.empty()) throw InstallerError("ERROR: Obtaining actionlog filename for \"%s\"", name.c_str());
    if (isThisProduct && !platform::examine(log) && hasUnfinishedLog(log))
        product_.records.hasChangedEntry = true; // it is gone, and the new one goes on there
    else
        uninstallIntegrated(ui, name, log, isThisProduct);
}

void EarlierProducts::uninstallByLog(InstallerUI& ui, const EarlierProduct& product)
{
    if (product.isManual) {
        PConsole::print(product_.settings.log, "Manual uninstallation with label: %s", product.name.c_str());
        if (runFiles(product_, &ui, product.source.c_str()) != 0)
            throw InstallerError("%s could not be removed completely.", product.name.c_str());
    } else if (platform::examine(product.source)) {
        PConsole::print(product_.settings.log,
                        "WARNING: Uninstalling previous installation using fallback logic : %s (%s)",
                        product.name.c_str(), product.source.c_str());
        std::string own;
        product_.description.getProductFullname(own);
        uninstallIntegrated(ui, product.name, product.source, product.name == own);
    }
}

int EarlierProducts::uninstallPrevious(InstallerUI& ui)
{
    if (isHandedOver_) return 0; // it would find the new version, or an older one that came back
    try {
        uninstallPreviousAndLegacy(ui);
        return 0;
    } catch (const GenericError& error) {
        PConsole::print(product_.settings.log, "%s", error.what());
        ui.appendLogText(error.what(), true);
        product_.settings.report->add(error.what());
        product_.description.setControlVariable(ControlVariable::uninstallError, "1");
        return 1;
    }
}

void EarlierProducts::leaveOldPlace()
{
    std::string name, log, old = notedLog_;
    const bool isRegistered = old.empty() && product_.description.getProductFullname(name) == 0 &&
                              product_.system.getApplicationInstallLog(name.c_str(), old);
    if (isRegistered && platform::examine(old)) return; // else an update was cut off between the two versions
    if (old.empty() || product_.description.getInstallLogFile(log) != 0 || platform::is_same_place(log, old))
        return;
    // What the old version has left for a cleanup is the new one's.
    ParsedActionLog notes;
    if (!readSuccessorNotes(old, notes)) return;
    product_.notedLog = old;
    for (const LogLine& line : notes[ActionKind::cleanup])
        product_.cleanupItems.addLine(line.record());
}

bool EarlierProducts::makeRoom(InstallerUI& ui)
{
    SavedProduct::removeRemains(product_.system.findInstallLogs());
    const auto attempt = [&](const auto& step) {
        const std::string failure = failureOf(step);
        if (!failure.empty()) PConsole::print(product_.settings.log, "%s", failure.c_str());
    };
    try {
        refuseSharedPlace(ui);
        checkReplaced();
        attempt([&] { clearFolderOfNeighbour(ui); });
        if (!legacyUninstalled_) attempt([&] { uninstallPreviousAndLegacy(ui); });
        if (savedProducts_.empty()) attempt([&] { saveReplacedProduct(ui); });
        removeReplacedEntry();
        return true;
    } catch (const EarlierProductStays& error) {
        if (isEarlierProductMissing_) restoreSavedProducts(&ui); // others that had gone before
        PConsole::print(product_.settings.log, "%s", error.what());
        product_.settings.report->add(error.what());
        ui.appendLogText(error.what(), true);
        ui.setStatusText("There were errors during the installation.");
        product_.description.setControlVariable(ControlVariable::installError, "1");
        product_.failed = true;
        return false;
    }
}
