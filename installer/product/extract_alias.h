#pragma once

#include "installer/product/product.h"

// A file of the payload, under the name that it had when it was packed. Returns its path. Throws
// InstallerError.
std::string extractAlias(Product& product, const char* alias, const char* folder, bool expandVariables,
                         bool stripExtension, std::uint32_t mode);
