#include "installer/description/description_element.h"
#include "installer/engine/dialog_condition.h"
#include "installer/engine/installer.h"
#include "installer/engine/installer_ui.h"
#include "installer/system/errors.h"
#include "platform/file.h"
#include "utility/integer_text.h"
#include "utility/path.h"

#include <algorithm>

// Earlier versions of the product, and older ones that it replaces: they are found before the dialogs start
// and go before the new files come.

DescriptionElement Installer::productElement() const
{
    return {description_, description_.findPath("ZantorGroupInstallation/Desc/ProductDesc"), log_};
}

void Installer::findEarlierInstallations()
{
    const int count = countPublisherApplications();
    PConsole::print(log_, "ZantorGroup installations found: %d", count);
    setControlVariable(ControlVariable::installationsCount, std::to_string(count).c_str());
    const std::string cleanupLog = CleanupLog::getPath();
    if (count > 0 && platform::examine(cleanupLog))
        setControlVariable(ControlVariable::cleanupLogFile, cleanupLog.c_str());
    PConsole::print(log_, "Checking for previous and legacy installations for this product");
    detectLegacyApplications();
    if (previousInstallationState_ == 0 && legacyCount_ == 0) return;
    setControlVariable(ControlVariable::shouldUninstall, "1");
    if (previousInstallationState_ == 0) return;
    PConsole::print(log_, "Initializing previous install's variable values from log");
    if (const auto error = initValuesFromLogWrapper())
        PConsole::print(log_, "ERROR: %s", error.toString().c_str());
}

void Installer::findEarlierLogs()
{
    detectPreviousInstallLogs();
    if (legacyCount_ > 0 || legacyLogCount_ > 0) setControlVariable(ControlVariable::legacyInstallation, "1");
    if (previousInstallationState_ != 0) {
        const std::string state = std::to_string(previousInstallationState_);
        setControlVariable(ControlVariable::previousInstallation, state.c_str());
    }
    // The defaults may have had a value for it.
    if (previousInstallationState_ != 0 || legacyCount_ > 0)
        setControlVariable(ControlVariable::shouldUninstall, "1");
    detectExternalLegacyApplications();
}

int Installer::detectLegacyApplications()
{
    if (legacyUninstalled_) return -1;
    if (isUninstaller()) return 0;
    previousInstallationState_ = 0;
    legacyCount_ = 0;
    for (const DescriptionElement& element : productElement().children()) {
        if (!element.is("LegacyApplication") || !*element.text() ||
            !isApplicationRegistered(element.text(), 0))
            continue;
        ++legacyCount_;
        PConsole::print(log_, "Found installed legacy app: \"%s\"", element.text());
    }
    std::string name;
    if (getProductFullname(name) != 0) return -1;
    if (isApplicationRegistered(name.c_str(), 0)) previousInstallationState_ = 1;
    if (legacyCount_ > 0) setControlVariable(ControlVariable::legacyInstallation, "1");
    if (previousInstallationState_ != 0) setControlVariable(ControlVariable::previousInstallation, "1");
    return previousInstallationState_;
}

bool Installer::detectPreviousInstallLogs()
{
    if (isUninstaller()) return false;
    earlierProducts_.clear();
    const auto addLog = [&](const std::string& name, std::string path) {
        TUtils::editText(path, TUtils::cleanPath);
        if (!platform::examine(path)) return false;
        earlierProducts_.push_back({name, path});
        return true;
    };
    std::string name, path;
    getProductFullname(name);
    if (previousInstallationState_ != 1) {
        if (getInstallLogFile(path) != 0) {
            PConsole::print(log_, "ERROR: Installation does not have specified uninstall log file!");
        } else if (addLog(name, path)) {
            previousInstallationState_ = 2;
            PConsole::print(log_,
                            "WARNING: Previous installation log detected with no previous installation in "
                            "registry (%s)",
                            path.c_str());
        }
    }
    legacyLogCount_ = 0;
    for (int i = -1; (i = description_.findNext("LegacyInstallLogFile", i)) >= 0;) {
        const DescriptionElement element(description_, i, log_);
        const char* application = element.get("AppName");
        if (!application)
            PConsole::print(log_, "WARNING: No Application name specified to a legacy application!");
        else if (variables_.expand(element.text(), path) && addLog(application, path))
            ++legacyLogCount_;
    }
    for (int i = -1; (i = description_.findNext("ManualUninstall", i)) >= 0;) {
        const DescriptionElement element(description_, i, log_);
        if (!*element.text() || variables_.evaluateCondition(element.get("Condition")) <= 0) continue;
        const char* application = element.get("AppName");
        ++legacyLogCount_;
        earlierProducts_.push_back({application ? application : "<unknown>", element.text(), true});
    }
    if (legacyLogCount_ > legacyCount_)
        PConsole::print(log_,
                        "WARNING: Count of legacy installation log files is more than detected from registry "
                        "(%d > %d)",
                        legacyLogCount_, legacyCount_);
    return previousInstallationState_ == 2;
}

// The registered products that an ExternalLegacyApplication names.
std::vector<std::string> Installer::findExternalApplications(const DescriptionElement& element, int& flags)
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
        findRegisteredApplications(&found, element.text(), element.get("Publisher"), flags);
        for (const TUtils::CharString& name : found)
            names.emplace_back(name.view());
    } else if (isApplicationRegistered(element.text(), flags)) {
        names.emplace_back(element.text());
    }
    return names;
}

int Installer::detectExternalLegacyApplications()
{
    int count = 0, flags = 0;
    for (const DescriptionElement& element : productElement().children())
        if (element.is("ExternalLegacyApplication") && *element.text())
            count += static_cast<int>(findExternalApplications(element, flags).size());
    if (count == 0) return 0;
    if (*controlVariableName(ControlVariable::externalLegacyInstallation)) {
        setControlVariable(ControlVariable::externalLegacyInstallation, "1");
        PConsole::print(log_, "Found %d external legacy installations.", count);
    } else {
        PConsole::print(
            log_, "WARNING: External legacy installation variable is not specified and installations were "
                  "found!");
    }
    return count;
}

DlgConditionRef Installer::uninstallExternalLegacy(const DialogRecord& dialog, InstallerUI& ui)
{
    auto condition = std::make_shared<ExternalInstallationCondition>();
    for (const DescriptionElement& element : DescriptionElement(description_, dialog.node, log_).children()) {
        if (!element.is("ExternalLegacyApplication") || !*element.text() ||
            variables_.evaluateCondition(element.get("Condition")) == 0)
            continue;
        const char* arguments = element.get("Arguments");
        std::string expanded;
        if (variables_.expand(arguments, expanded) && !expanded.empty()) arguments = expanded.c_str();
        int flags = 0;
        for (const std::string& name : findExternalApplications(element, flags)) {
            condition->applications.push_back({name, flags});
            ui.appendLogText(("Uninstalling \"" + name + "\" ...").c_str(), true);
            uninstallApplication(name.c_str(), flags, &ui, arguments);
        }
    }
    return condition;
}

int Installer::uninstallPreviousAndLegacy(InstallerUI& ui)
{
    legacyUninstalled_ = true;
    if (isUninstaller()) return 0; // the old answer to whether it should is still there
    std::string wish, own;
    variables_.getValue(controlVariableName(ControlVariable::shouldUninstall), wish);
    if (TUtils::parseInt(wish.c_str()) == 0) return 0;
    if (getProductFullname(own) != 0) throw InstallerError("ERROR: Could not obtain Application name");

    int result = 0;
    std::string failure;
    const auto uninstallOne = [&](const std::string& name, const char* log) {
        try {
            if (uninstallIntegrated(&ui, name.c_str(), log, name == own) != 0) result = 1;
        } catch (const GenericError& error) {
            if (earlierProductStays_) throw;
            if (failure.empty()) failure = error.what(); // the others go all the same
            result = 1;
        }
    };
    for (const DescriptionElement& element : productElement().children()) {
        const char* name = element.text();
        if (!element.is("LegacyApplication") || !*name ||
            variables_.evaluateCondition(element.get("Condition")) == 0 || !isApplicationRegistered(name, 0))
            continue;
        uninstallOne(name, nullptr);
        unregisterApplication(name);
    }
    std::string ownLog;
    const bool isCutOff = getApplicationInstallLog(own.c_str(), ownLog) && !platform::examine(ownLog) &&
                          hasUnfinishedLog(ownLog); // then it is gone, and the new one goes on there
    if (isCutOff) runRecords_.hasChangedEntry = true;
    if (!isCutOff && isApplicationRegistered(own.c_str(), 0)) uninstallOne(own, nullptr);

    const bool hasMoreLogs = previousInstallationState_ == 2 || legacyCount_ < legacyLogCount_;
    for (const EarlierProduct& product : earlierProducts_) {
        if (!hasMoreLogs) break;
        if (product.isManual) {
            PConsole::print(log_, "Manual uninstallation with label: %s", product.name.c_str());
            if (runFiles(&ui, product.source.c_str()) != 0) result = 1;
        } else if (platform::examine(product.source)) {
            PConsole::print(log_,
                            "WARNING: Uninstalling previous installation using fallback logic : %s (%s)",
                            product.name.c_str(), product.source.c_str());
            uninstallOne(product.name, product.source.c_str());
        }
    }
    if (result != 0) setControlVariable(ControlVariable::uninstallError, "1");
    if (!failure.empty()) throw InstallerError("%s", failure.c_str());
    return result;
}

int Installer::uninstallPrevious(InstallerUI& ui)
{
    int result = 0;
    try {
        result = uninstallPreviousAndLegacy(ui);
    } catch (const GenericError& error) {
        PConsole::print(log_, "%s", error.what());
        ui.appendLogText(error.what(), true);
        getErrorSummary()->add(error.what());
        result = 1;
    }
    if (result != 0) setControlVariable(ControlVariable::uninstallError, "1");
    return result;
}

// A backup that failed stops the installation before anything is lost. Other failures don't: what is left of
// an earlier product may be its entry in the registry alone.
bool Installer::makeRoom(InstallerUI& ui)
{
    SavedProduct::removeRemains();
    std::string failure = "The installed version could not be saved and stays as it is.";
    try {
        if (!legacyUninstalled_) uninstallPreviousAndLegacy(ui);
    } catch (const GenericError& error) {
        failure = error.what();
        PConsole::print(log_, "%s", error.what());
    }
    try {
        if (!earlierProductStays_ && savedProducts_.empty()) saveReplacedProduct(ui);
    } catch (const GenericError& error) {
        failure = error.what();
        PConsole::print(log_, "%s", error.what());
    }
    if (!earlierProductStays_) return true;
    if (isEarlierProductMissing_) restoreSavedProducts(&ui); // others that had gone before
    getErrorSummary()->add(failure.c_str());
    ui.appendLogText(failure.c_str(), true);
    ui.setStatusText("There were errors during the installation.");
    setControlVariable(ControlVariable::installError, "1");
    setInstallationFailed();
    return false;
}
