#include "installer/description/description_element.h"
#include "installer/engine/installer.h"
#include "installer/engine/installer_ui.h"

#include <algorithm>

// Complete installations of other products inside this one's payload, each with an engine of its own.

using TUtils::ErrorCode;

ErrorCode Installer::initEmbeddedInstallations()
{
    constexpr const char* here = "Installer::initEmbeddedInstallations";
    for (int i = -1; (i = description_.findNext("InstallationBinary", i)) >= 0;) {
        const DescriptionElement element(description_, i, log_);
        const char* alias = element.get("Alias");
        if (!*element.text())
            return ErrorCode::make(
                here, -1,
                "A tag \"InstallationBinary\" has unspecified file name of the installation binary");
        if (!alias || !*alias)
            return ErrorCode::make(here, -1,
                                   "A tag \"InstallationBinary\" has unspecified alias of installation");
        bool elevated = machineWide_;
        if (const char* condition = element.get("WithElevatedPrivileges"); condition && *condition)
            elevated = variables_.evaluateCondition(condition) != 0;
        if (elevated && !machineWide_)
            return ErrorCode::make(here, -1,
                                   "An embedded installation could not be with elevated privileges if the "
                                   "host installer is without privileges");
        if (!payload_->containsInstallation(alias))
            return ErrorCode::make(
                here, -1,
                "Embedded installation with alias \"%s\" does not exist in the provided binary image file",
                alias);
        std::string_view data;
        InstallationRecord record;
        if (auto error = payload_->extractInstallationFile(alias, data, record))
            return ErrorCode::wrap(
                std::move(error), here, -1,
                "Error occurred during extraction of information about embedded installation");
        if (auto error = createEmbeddedInstaller(record, elevated))
            return ErrorCode::wrap(std::move(error), here, -1,
                                   "Error occurred during initialization of embedded installation \"%s\"",
                                   alias);
    }
    return {};
}

// It is kept only when it is whole.
ErrorCode Installer::createEmbeddedInstaller(const InstallationRecord& record, bool elevated)
{
    auto embedded = std::make_unique<Installer>();
    embedded->alias_ = record.alias;
    embedded->setLog(log_, logLevel_);
    embedded->windowed_ = windowed_;
    embedded->ignoreErrors_ = ignoreErrors_;
    embedded->machineWide_ = elevated;
    const char* alias = record.alias.c_str();
    if (auto error = embedded->variables_.init(alias, embedded.get(), log_)) return error;
    if (auto error = embedded->init(payloadPath_.c_str(), record.offset, modeFlags_ & initMakeBackup,
                                    PayloadKind::archive))
        return error;
    if (auto error = embedded->loadRemainingPayload()) return error;
    if (auto error = embedded->readEmbeddedDescription()) return error;
    if (const auto error = variables_.addEmbeddedVariableManager(&embedded->variables_))
        PConsole::print(log_, "%s", error.toString().c_str());
    embedded_.push_back(std::move(embedded));
    return {};
}

ErrorCode Installer::readEmbeddedDescription()
{
    constexpr const char* here = "Installer::commonInitEmbeddedInstaller";
    const auto step = [&](const char* text) { PConsole::print(log_, "%s: %s", alias_.c_str(), text); };
    step("Start initializing installer");
    step("Getting product description");
    if (readProductDescription() != 0)
        return ErrorCode::make(here, -1, "Problem with getting product description");
    step("Getting file sets");
    if (readFileSets() != 0) return ErrorCode::make(here, -1, "Problem with getting file infos");
    step("Getting control variables names");
    if (readControlVariables() != 0)
        PConsole::print(log_,
                        "WARNING: %s: There are no control variable names provided in the installation xml!",
                        alias_.c_str());
    initExcludedVariables();
    step("Initializing default values");
    if (initDefaultValues() != 0)
        return ErrorCode::make(here, -1,
                               "Problem with parsing XML Default values (This may indicate wrong "
                               "configuration file format)");
    step("End initializing embedded installer");
    return {};
}

int Installer::embeddedIndexOf(const char* alias) const
{
    const std::string_view name = alias ? alias : "";
    const auto found = std::ranges::find_if(
        embedded_, [&](const auto& installer) { return installer->alias_.view() == name; });
    return found == embedded_.end() ? -1 : static_cast<int>(found - embedded_.begin());
}

ErrorCode Installer::installEmbedded(const char* alias, InstallerUI& ui)
{
    constexpr const char* here = "Installer::installEmbedded";
    const int index = embeddedIndexOf(alias);
    const auto install = [&]() -> ErrorCode {
        if (index < 0)
            return ErrorCode::make(here, -1, "Could not find embedded installer with alias \"%s\"", alias);
        Installer& embedded = *embedded_[static_cast<std::size_t>(index)];
        embedded.setOperationReport(getErrorSummary());
        if (embedded.install(ui) != 0) {
            // The version that was there comes back. No page of ours could do that.
            if (!embedded.savedProducts_.empty()) embedded.revertInstallation(ui);
            embedded.removeSavedProducts();
            return ErrorCode::make(here, -1, "Problem with installing \"%s\"", alias);
        }
        if (auto error = embedded.registerApplication())
            return ErrorCode::wrap(std::move(error), here, -1, "Could not register application \"%s\"",
                                   alias);
        if (embedded.createConfigFile(&ui) != 0)
            return ErrorCode::make(here, -1, "Problem with post install step of installation \"%s\"", alias);
        if (embedded.installationFailed()) setInstallationFailed();
        embedded.releaseRunData();
        return {};
    };
    ErrorCode error = install();
    if (error) {
        getErrorSummary()->add(error.newest()->message);
        setInstallationFailed();
    }
    return error;
}
