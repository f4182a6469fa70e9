#pragma once

#include "installer/product/product.h"
#include "installer/system/dialog_condition.h"

struct DialogRecord;

// The conditions of check pages.

DlgConditionRef testUsb(Product& product, const DialogRecord& dialog);
// Also ends programs that the page names.
DlgConditionRef terminateApps(Product& product, const DialogRecord& dialog, InstallerUI& ui);
