#include "installer/engine/installer.h"

// What the product says about itself.

int Installer::getProductFullname(std::string& text)
{
    return InstallExchangeInfo::getProductFullname(text);
}
int Installer::getProductTitle(std::string& text)
{
    return InstallExchangeInfo::getProductTitle(text);
}
int Installer::getMajorVersion(std::string& text)
{
    return InstallExchangeInfo::getMajorVersion(text);
}
int Installer::getVersionText(std::string& text)
{
    return InstallExchangeInfo::getVersionText(text);
}
int Installer::getWebsite(std::string& text)
{
    return InstallExchangeInfo::getWebsite(text);
}
int Installer::getSupportEmail(std::string& text)
{
    return InstallExchangeInfo::getSupportEmail(text);
}
int Installer::getInstallHelpURL(std::string& text)
{
    return InstallExchangeInfo::getInstallHelpURL(text);
}
int Installer::getInstallLogFile(std::string& text)
{
    return InstallExchangeInfo::getInstallLogFile(text);
}
int Installer::getInstallBackupFile(std::string& text)
{
    return InstallExchangeInfo::getInstallBackupFile(text);
}
int Installer::getUninstallCmd(std::string& text)
{
    return InstallExchangeInfo::getUninstallCmd(text);
}
int Installer::getUninstallXmlFile(std::string& text)
{
    return InstallExchangeInfo::getUninstallXmlFile(text);
}
int Installer::getTempFileName(std::string& text)
{
    return InstallExchangeInfo::getTempFileName(text);
}
int Installer::getFileSetDest(const char* alias, std::string& path)
{
    return InstallExchangeInfo::getFileSetDest(alias, path);
}
TUtils::CharString Installer::getAbortMessage(InstallerState state, int& skip)
{
    return InstallExchangeInfo::getAbortMessage(state, skip);
}
unsigned Installer::getDialogDependencies(const char* variable, DialogPosition page)
{
    return InstallExchangeInfo::getDialogDependencies(variable, page);
}
int Installer::setInstallerDir(const char* path)
{
    return InstallExchangeInfo::setInstallerDir(path);
}
int Installer::getInstallerDir(std::string& text)
{
    return InstallExchangeInfo::getInstallerDir(text);
}

TUtils::ErrorCode Installer::GetAliasData(const char* alias, FileBytes& data)
{
    return payload_->extractFile(alias, data);
}
