#pragma once

#include "installer/product/product.h"

// A product as its action log tells of it.

TUtils::ErrorCode parseInstallationLog(Product& product, const char* path);
TUtils::ErrorCode initValuesFromLogFile(Product& product);
// That of a product that is in the list, or of its update that was cut off before it came there; empty for
// another product. There may only be an unfinished one, which readableLog() names.
std::string findLastLog(Product& product, const std::string& name);
std::string readableLog(const std::string& log);
// The values of the installed version, of which the product is a newer one.
TUtils::ErrorCode initValuesFromLogWrapper(Product& product);
// The log of the version that this one is put over; empty when there is none. Where it isn't in its place,
// the product's entry names it, unless that is the entry of another copy, which has a description of its own.
std::string findOlderLog(Product& product);
// One that was installed for its user alone has its variables and its entry in the user's store.
void findStore(Product& product);
void initUninstallFromLog(Product& product, PConsole* console); // throws InstallerError
