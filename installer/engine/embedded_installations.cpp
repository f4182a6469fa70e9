#include "installer/engine/installer.h"
#include "installer/product/installer_ui.h"
#include "installer/product/open_product.h"
#include "installer/product/unfinished_runs.h"

#include <algorithm>

// Complete installations of other products inside this one's payload.

using TUtils::ErrorCode;

namespace {

ErrorCode readDescription(Installation& installation)
{
    Product& product = installation.product;
    constexpr const char* here = "Installer::commonInitEmbeddedInstaller";
    const char* alias = product.alias.c_str();
    const auto step = [&](const char* text) { PConsole::print(product.settings.log, "%s: %s", alias, text); };
    step("Start initializing installer");
    step("Getting product description");
    if (product.description.readProductDescription() != 0)
        return ErrorCode::make(here, -1, "Problem with getting product description");
    step("Getting file sets");
    if (product.files.readFileSets() != 0)
        return ErrorCode::make(here, -1, "Problem with getting file infos");
    step("Getting control variables names");
    if (product.description.readControlVariables() != 0)
        PConsole::print(product.settings.log,
                        "WARNING: %s: There are no control variable names provided in the installation xml!",
                        alias);
    product.description.initExcludedVariables();
    step("Initializing default values");
    try {
        settleUnfinished(product.system, product.settings.log);
        if (installation.initValues() != 0)
            return ErrorCode::make(here, -1,
                                   "Problem with parsing XML Default values (This may indicate wrong "
                                   "configuration file format)");
    } catch (const EarlierProductStays& error) {
        PConsole::print(product.settings.log, "%s: %s", alias, error.what()); // it's told when its turn comes
    }
    step("End initializing embedded installer");
    return {};
}

} // namespace

ErrorCode Installer::initEmbeddedInstallations()
{
    constexpr const char* here = "Installer::initEmbeddedInstallations";
    for (const DescriptionElement& element : about().all("InstallationBinary")) {
        const char* alias = element.get("Alias");
        if (!*element.text())
            return ErrorCode::make(
                here, -1,
                "A tag \"InstallationBinary\" has unspecified file name of the installation binary");
        if (!alias || !*alias)
            return ErrorCode::make(here, -1,
                                   "A tag \"InstallationBinary\" has unspecified alias of installation");
        bool elevated = settings().machineWide;
        if (const char* condition = element.get("WithElevatedPrivileges"); condition && *condition)
            elevated = about().holds(element, "WithElevatedPrivileges");
        if (elevated && !settings().machineWide)
            return ErrorCode::make(here, -1,
                                   "An embedded installation could not be with elevated privileges if the "
                                   "host installer is without privileges");
        if (!product().payload.archive().containsInstallation(alias))
            return ErrorCode::make(
                here, -1,
                "Embedded installation with alias \"%s\" does not exist in the provided binary image file",
                alias);
        std::string_view data;
        InstallationRecord record;
        if (auto error = product().payload.archive().extractInstallationFile(alias, data, record))
            return ErrorCode::wrap(
                std::move(error), here, -1,
                "Error occurred during extraction of information about embedded installation");
        if (auto error = addEmbedded(record, elevated))
            return ErrorCode::wrap(std::move(error), here, -1,
                                   "Error occurred during initialization of embedded installation \"%s\"",
                                   alias);
    }
    return {};
}

// It is kept only when it is whole.
ErrorCode Installer::addEmbedded(const InstallationRecord& record, bool elevated)
{
    RunSettings inside = settings();
    inside.machineWide = elevated;
    auto embedded = std::make_unique<Installation>(inside);
    Product& other = embedded->product;
    other.alias = record.alias;
    other.commandLine = product().commandLine;
    const char* alias = record.alias.c_str();
    if (auto error = other.description.variables.init(alias, &other, log())) return error;
    if (auto error = openProduct(other, product().payload.path().c_str(), record.offset,
                                 product().savesEarlier ? initMakeBackup : 0, PayloadKind::archive))
        return error;
    if (auto error = other.payload.loadRemaining()) return error;
    if (auto error = readDescription(*embedded)) return error;
    if (const auto error = about().variables.addEmbeddedVariableManager(&other.description.variables))
        PConsole::print(log(), "%s", error.toString().c_str());
    product().payload.addInstallation(alias, other.payload);
    embedded_.push_back(std::move(embedded));
    return {};
}

ErrorCode Installer::installEmbedded(const char* alias, InstallerUI& ui)
{
    constexpr const char* here = "Installer::installEmbedded";
    const auto found = std::ranges::find_if(embedded_, [&](const auto& installation) {
        return installation->product.alias.view() == std::string_view(alias ? alias : "");
    });
    const auto install = [&]() -> ErrorCode {
        if (found == embedded_.end())
            return ErrorCode::make(here, -1, "Could not find embedded installer with alias \"%s\"", alias);
        Installation& embedded = **found;
        // Without a failure its errors are ignored.
        if (embedded.install(ui) != 0 && embedded.product.failed)
            return ErrorCode::make(here, -1, "Problem with installing \"%s\"", alias);
        if (auto error = embedded.registerApplication())
            return ErrorCode::wrap(std::move(error), here, -1, "Could not register application \"%s\"",
                                   alias);
        embedded.postInstall(&ui);
        if (embedded.product.failed) setInstallationFailed();
        return {};
    };
    product().sharedFiles.findChanges();
    ErrorCode error;
    try {
        error = install();
    } catch (const std::exception& failure) {
        error = ErrorCode::make(here, -1, "Problem with installing \"%s\": %s", alias, failure.what());
    }
    if (error) {
        getErrorSummary()->add(error.newest()->message);
        setInstallationFailed();
    }
    if (found == embedded_.end()) return error;
    if (error) {
        // What was there before comes back. No page of ours could do that.
        (*found)->revertInstallation(ui);
        (*found)->product.description.setControlVariable(ControlVariable::installError, "1");
    }
    product().sharedFiles.note();
    (*found)->releaseRunData();
    return error;
}
