#pragma once

#include "installer/product/product.h"

// A text in the description of another installed product.
TUtils::ErrorCode getAppXMLData(Product& product, const char* application, const char* path,
                                std::string& text);
