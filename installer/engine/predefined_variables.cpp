#include "installer/engine/installer.h"

bool Installer::getPredefinedVariable(const char*, std::string*)
{
    return false;
}
