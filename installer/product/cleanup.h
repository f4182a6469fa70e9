#pragma once

#include "installer/product/product.h"

// What the description marks as Cleanup, in the log that all products share.

int updateCleanupLog(Product& product); // 0, or -1 when it is as it was
void showCleanupLog(InstallerUI* ui);
int cleanupRemoval(Product& product, InstallerUI& ui); // 0 for success
