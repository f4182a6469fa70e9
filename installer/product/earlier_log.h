#pragma once

#include "installer/product/product.h"

// Earlier installers didn't log which values they wrote. The description that they have left still says it:
// this adds it to the installed log, so that other products can tell whose value they have found.
void completeEarlierLog(Product& installed, const std::string& log);
