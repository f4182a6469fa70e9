#include "installer/engine/installer.h"

TUtils::ErrorCode Installer::parseInstallationLog(const char*)
{
    return TUtils::ErrorCode::make("Installer::parseInstallationLog", -1,
                                   "Products can't be uninstalled yet");
}

TUtils::ErrorCode Installer::initValuesFromLogFile()
{
    return {};
}

bool Installer::readLogVariable(const char*, const char*, std::string&)
{
    return false;
}
