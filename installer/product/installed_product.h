#pragma once

#include "installer/product/product.h"

// A product as its action log tells of it.

TUtils::ErrorCode parseInstallationLog(Product& product, const char* path);
TUtils::ErrorCode initValuesFromLogFile(Product& product);
// The values of the installed version, of which the product is a newer one.
TUtils::ErrorCode initValuesFromLogWrapper(Product& product);
// One that was installed for its user alone has its variables and its entry in the user's store.
void findStore(Product& product);
void initUninstallFromLog(Product& product, PConsole* console); // throws InstallerError
