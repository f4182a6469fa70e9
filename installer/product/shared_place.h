#pragma once

#include "installer/product/product.h"

// Why the product isn't installed where others can change what root runs of it. Empty if nobody can, or if
// the user insists. Who is there is asked once for each such place.
std::string objectionToPlace(Product& product, InstallerUI& ui);
