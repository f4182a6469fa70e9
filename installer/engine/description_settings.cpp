#include "installer/description/description_element.h"
#include "installer/engine/dialog_reader.h"
#include "installer/engine/installer.h"
#include "utility/integer_text.h"

// What the description says about the installer itself.

int Installer::readProductDescription()
{
    return description_.findNext("ProductDesc") < 0 ? -1 : 0;
}

TUtils::CharString Installer::getGlobalSetting(const char* key) const
{
    if (!key || !*key) return {};
    const int settings = description_.findPath("ZantorGroupInstallation/Installation/GlobalSettings");
    return settings < 0 ? nullptr : description_.text(description_.findChild(settings, key));
}

void Installer::readDiskSpaceInfo()
{
    const DescriptionElement info(description_, description_.findNext("DiskSpaceInfo"), log_);
    for (const DescriptionElement& child : info.children())
        if (child.is("Track")) diskSpace_.addTrackedVariable(child.text());
}

int Installer::readUIConfiguration()
{
    const DescriptionElement configuration(description_, description_.findNext("UIConfiguration"), log_);
    if (!configuration.exists()) return 0;
    if (const DescriptionElement style = configuration.child("DialogsStyle"); style.exists())
        uiConfiguration_.frameless = std::string_view(style.text()) == "Frameless";

    struct Version {
        const char* name;
        int UIConfiguration::*field;
    };
    constexpr Version versions[] = {
        {"DialogButtonsVersion", &UIConfiguration::dialogButtonsVersion},
        {"LinkButtonsVersion", &UIConfiguration::linkButtonsVersion},
        {"CheckBoxVersion", &UIConfiguration::checkBoxVersion},
        {"ProgressBarVersion", &UIConfiguration::progressBarVersion},
        {"RadioButtonVersion", &UIConfiguration::radioButtonVersion},
        {"DirectoryFieldVersion", &UIConfiguration::directoryFieldVersion},
        {"EditBoxFieldVersion", &UIConfiguration::editBoxFieldVersion},
    };
    for (const Version& version : versions) {
        const DescriptionElement element = configuration.child(version.name);
        if (!element.exists()) continue;
        std::int32_t number = 0;
        if (*element.text() && !TUtils::parseInt32Strict(&number, element.text()))
            PConsole::print(log_, "WARNING: Failed parsing value of %s (integer expected, got: %s)",
                            version.name, element.text());
        uiConfiguration_.*version.field = number;
    }
    return 0;
}

int Installer::readDialogs(bool uninstall)
{
    DialogReader reader(*this, description_);
    const int result = reader.readDialogs(dialogs_, uninstall);
    hasExitConfirmation_ = reader.readExitConfirmation(exitConfirmationDialog_);
    return result;
}

namespace {

struct ControlVariableEntry {
    ControlVariable role;
    const char* element;
    const char* neededBy; // the element without which nobody misses it; null: always needed
};

constexpr ControlVariableEntry controlVariables[] = {
    {ControlVariable::previousInstallation, "PreviousInstallation", nullptr},
    {ControlVariable::legacyInstallation, "LegacyInstallation", "LegacyApplication"},
    {ControlVariable::shouldUninstall, "ShouldUninstall", nullptr},
    {ControlVariable::customizeSettings, "CustomizeSettings", nullptr},
    {ControlVariable::progressDetails, "ProgressDetails", nullptr},
    {ControlVariable::installError, "InstallError", nullptr},
    {ControlVariable::uninstallError, "UninstallError", nullptr},
    {ControlVariable::dlgCondition, "DlgCondition", nullptr},
    {ControlVariable::externalLegacyInstallation, "ExternalLegacyInstallation", "ExternalLegacyApplication"},
    {ControlVariable::installationsCount, "InstallationsCount", "InstallationCleanup"},
    {ControlVariable::cleanupLogFile, "CleanupLogFile", "InstallationCleanup"},
    {ControlVariable::mtllibDldStatus, "MtllibDldStatus", "MtllibDownload"},
    {ControlVariable::mtllibDldDir, "MtllibDldDir", "MtllibDownload"},
};

} // namespace

int Installer::readControlVariables()
{
    const DescriptionElement list(description_, description_.findNext("InstallerControlVariables"), log_);
    if (!list.exists()) return 1;
    for (const ControlVariableEntry& entry : controlVariables) {
        const DescriptionElement element = list.child(entry.element);
        controlVariableNames_[static_cast<std::size_t>(entry.role)] = element.text();
        if (*element.text()) continue;
        if (element.exists())
            PConsole::print(log_,
                            "WARNING: Missing tag data for variable specifier in the installation template. "
                            "(tag %s)",
                            entry.element);
        else if (!entry.neededBy || description_.findNext(entry.neededBy) >= 0)
            PConsole::print(
                log_, "WARNING: Missing control variable specifier in the installation template. (tag %s)",
                entry.element);
    }
    return 0;
}

int Installer::initExcludedVariables()
{
    const auto exclude = [this](const char* name, int mask) {
        if (*name) excludedVariables_.push_back({name, mask});
    };
    constexpr int fromBoth = excludeFromLog | excludeFromAnswers;
    constexpr std::pair<ControlVariable, int> roles[] = {
        {ControlVariable::previousInstallation, excludeFromAnswers},
        {ControlVariable::legacyInstallation, excludeFromAnswers},
        {ControlVariable::progressDetails, fromBoth},
        {ControlVariable::installError, excludeFromAnswers},
        {ControlVariable::uninstallError, excludeFromAnswers},
        {ControlVariable::customizeSettings, fromBoth},
        {ControlVariable::dlgCondition, fromBoth},
        {ControlVariable::externalLegacyInstallation, excludeFromAnswers},
        {ControlVariable::installationsCount, fromBoth},
    };
    for (const auto& [role, mask] : roles)
        exclude(controlVariableName(role), mask);

    // Whether a field's text is valid: until it was looked at, it is.
    const auto excludeValidation = [&](const DialogRecord& dialog) {
        for (const DialogFieldRecord& field : dialog.fields) {
            const char* name = field.validationVariable.c_str();
            if (!*name) continue;
            exclude(name, fromBoth);
            variables_.setVariable(name, "1", "1", 0, nullptr);
        }
    };
    for (const DialogRecord& dialog : dialogs_) {
        excludeValidation(dialog);
        for (const DialogRecord& subDialog : dialog.subDialogs)
            excludeValidation(subDialog);
    }

    constexpr NamedValue places[] = {
        {"all", fromBoth}, {"log", excludeFromLog}, {"config", excludeFromAnswers}};
    const DescriptionElement list(description_, description_.findNext("InstallerExcludeVariables"), log_);
    for (const DescriptionElement& child : list.children()) {
        int mask = child.get("ExcludeFrom") ? 0 : fromBoth;
        for (const TUtils::CharString& word : child.list("ExcludeFrom"))
            mask |= valueOf(places, word.c_str());
        exclude(child.text(), mask);
    }
    return 0;
}

bool Installer::isVariableAllowed(const char* name, int excludeMask) const
{
    return name && std::ranges::none_of(excludedVariables_, [&](const ExcludedVariable& variable) {
               return (variable.mask & excludeMask) && variable.name.view() == name;
           });
}
