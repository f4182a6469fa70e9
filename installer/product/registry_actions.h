#pragma once

#include "installer/product/product.h"

// False when the registry can't be written. A single change that fails is only logged.
bool performRegistryActions(Product& product, InstallerUI* ui, const DescriptionElement& element);
