#include "installer/engine/installer.h"

int Installer::evaluateTriggers(int moments, const TUtils::GrowArray<TriggerRecord>&, InstallerUI*)
{
    return moments;
}
