#pragma once

class InstallerUI;

// Shows the options; those for packers and uninstallers only with a detail above 1.
void printUsage(InstallerUI& ui, int detail);
