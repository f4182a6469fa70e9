#include "installer/engine/installer.h"

// What this engine can't do yet fails, so that nothing claims a success.

void Installer::showSplashScreen(InstallerUI&) {}

int Installer::createConfigFile(InstallerUI*)
{
    return 0;
}
int Installer::preUninstall(InstallerUI&)
{
    return 0;
}
