#pragma once

#include "installer/product/product.h"

// Takes back what the product's action log says. 0 for success.
int uninstall(Product& product, InstallerUI& ui, bool backupMade);
std::vector<std::string> filesOfUninstallWildcards(Product& product, InstallerUI& ui);
