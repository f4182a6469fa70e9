#pragma once

#include "installer/product/product.h"

// A successor, which is the same product, finds notes. For another try the uninstaller and its records stay
// where something couldn't be taken back.
enum class AfterUninstall { nothing, successor, anotherTry };

// Takes back what the product's action log says. 0 for success.
int uninstall(Product& product, InstallerUI& ui, bool backupMade,
              AfterUninstall next = AfterUninstall::nothing);
void undoSilently(Product& product); // what its log says, without its description
