#include "installer/run/operations.h"

#include "installer/engine/installer_ui.h"

namespace {

constexpr struct {
    std::string_view dialog;
    Operation operation;
} operations[] = {
    {"Uninstall", Operation::uninstallPrevious},
    {"CopyProgress", Operation::install},
    {"RevertInstallation", Operation::revertInstallation},
    {"RevertUninstallation", Operation::revertUninstallation},
    {"InstallationCleanup", Operation::cleanup},
    {"EmbeddedInstall", Operation::embeddedInstall},
    {"MtllibDownload", Operation::downloadMaterialLibrary},
};

int installEmbedded(const DialogRecord& dialog, Installer& installer, InstallerUI& ui)
{
    if (dialog.installerAlias.empty()) {
        PConsole::alert(installer.log(),
                        "A \"EmbeddedInstall\" dialog without specified \"InstallerAlias\" attribute");
        return -1;
    }
    installer.cleanDirectoryVariables();
    const auto error = installer.installEmbedded(dialog.installerAlias.c_str(), ui);
    if (error) PConsole::print(installer.log(), "ERROR: %s", error.toString().c_str());
    return error.getCode();
}

int perform(Operation operation, const DialogRecord& dialog, Installer& installer, InstallerUI& ui)
{
    switch (operation) {
    case Operation::uninstallPrevious:
        return installer.uninstallPrevious(ui);
    case Operation::install:
        installer.cleanDirectoryVariables();
        return installer.isUninstaller() ? installer.uninstall(ui, false) : installer.install(ui);
    case Operation::revertInstallation:
        return installer.revertInstallation(ui);
    case Operation::revertUninstallation:
        return installer.revertUninstallation(ui);
    case Operation::cleanup:
        return installer.cleanupRemoval(ui);
    case Operation::embeddedInstall:
        return installEmbedded(dialog, installer, ui);
    case Operation::downloadMaterialLibrary:
        installer.downloadMaterialLibrary(ui); // its variable tells how it went
        return 0;
    }
    return 0;
}

} // namespace

std::optional<Operation> operationOf(std::string_view dialogName)
{
    for (const auto& entry : operations)
        if (entry.dialog == dialogName) return entry.operation;
    return std::nullopt;
}

int performOperation(Operation operation, const DialogRecord& dialog, Installer& installer, InstallerUI& ui)
{
    try {
        return perform(operation, dialog, installer, ui);
    } catch (const std::exception& error) {
        PConsole::print(installer.log(), "ERROR: %s", error.what());
        installer.getErrorSummary()->add(error.what());
        installer.setInstallationFailed();
        return -1;
    }
}
