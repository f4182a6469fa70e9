#include "installer/engine/installer.h"

int Installer::readXmlAndInit()
{
    return -1; // nothing reads the description yet
}
