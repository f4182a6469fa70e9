#pragma once

#include "installer/description/trigger.h"
#include "installer/product/product.h"

// Runs what is due at one of these moments and whose condition holds. The interface may be null.
int evaluateTriggers(Product& product, int moments, const TUtils::GrowArray<TriggerRecord>& triggers,
                     InstallerUI* ui);
