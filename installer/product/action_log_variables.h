#pragma once

#include "installer/product/product.h"

// The values of an installation in its action log. They return when it is repeated or uninstalled.

void writeActionLogVariables(Product& product, PConsole& console);
void rewriteActionLogVariables(Product& product); // throws InstallerError
