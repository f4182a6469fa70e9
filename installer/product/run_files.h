#pragma once

#include "installer/product/product.h"

// The actions of a description's element, such as PostInstall. 0 when all were done. The interface may be
// null.
int runFiles(Product& product, InstallerUI* ui, const char* tag);
int preUninstall(Product& product, InstallerUI& ui); // once in a run
