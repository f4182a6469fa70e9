#pragma once

#include "installer/product/product.h"

struct SettingChange;

// Who deletes a product's folder by hand deletes its log, and leaves what it has changed elsewhere. Where the
// log is lost, a value that this run finds as it writes it is the product's own. Others that have come later,
// and the record of this change, then say what they would if the log was there.
void claimLostChange(Product& product, SettingChange& change);
