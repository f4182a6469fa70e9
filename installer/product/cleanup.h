#pragma once

#include "installer/product/product.h"

// What the description marks as Cleanup, in the log that all products share.

// Before the product's own log is complete: that one names them, too, so that they stay while it is
// installed.
void collectCleanupItems(Product& product);
// What an installed product has there. When a newer version comes, it is that one's.
CleanupLog listedItemsOf(Product& installed);
int updateCleanupLog(Product& product); // 0, or -1 when it is as it was
void revertCleanupLog(Product& product);
// Both leave out what other installed products need.
void showCleanupLog(Product& product, InstallerUI* ui);
int cleanupRemoval(Product& product, InstallerUI& ui); // 0 for success
