#include "installer/engine/installer.h"

// What this engine can't do yet fails, so that nothing claims a success.

using TUtils::ErrorCode;

void Installer::showSplashScreen(InstallerUI&) {}

ErrorCode Installer::initEmbeddedInstallations()
{
    if (description_.findNext("InstallationBinary") < 0) return {};
    return ErrorCode::make("Installer::initEmbeddedInstallations", -1,
                           "Embedded installations can't be read yet");
}

ErrorCode Installer::installEmbedded(const char* alias, InstallerUI&)
{
    return ErrorCode::make("Installer::installEmbedded", -1,
                           "Could not find embedded installer with alias \"%s\"", alias);
}

int Installer::uninstallPrevious(InstallerUI&)
{
    return -1;
}
int Installer::revertInstallation(InstallerUI&)
{
    return -1;
}
int Installer::revertUninstallation(InstallerUI&)
{
    return -1;
}
int Installer::cleanupRemoval(InstallerUI&)
{
    return -1;
}
int Installer::downloadMaterialLibrary(InstallerUI&)
{
    return -1;
}
int Installer::createConfigFile(InstallerUI*)
{
    return 0;
}
int Installer::preUninstall(InstallerUI&)
{
    return 0;
}
