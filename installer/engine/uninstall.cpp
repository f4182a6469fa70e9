#include "installer/engine/installer.h"

int Installer::uninstall(InstallerUI&, bool)
{
    installationFailed_ = true;
    return -1;
}
