#pragma once

#include "installer/product/product.h"

// Takes back what the product's action log says. 0 for success. A successor, which is the same product, finds
// its notes.
int uninstall(Product& product, InstallerUI& ui, bool backupMade, bool hasSuccessor = false);
std::vector<std::string> filesOfUninstallWildcards(Product& product, InstallerUI& ui);
