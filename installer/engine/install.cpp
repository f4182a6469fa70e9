#include "installer/engine/installer.h"

int Installer::install(InstallerUI&)
{
    installationFailed_ = true;
    return -1;
}

void Installer::cleanDirectoryVariables() {}
void Installer::releaseRunData() {}
void Installer::afterFileWritten(const char*, const FileRecord&) {}
bool Installer::copyFile(const char*, const char*)
{
    return false;
}
