#pragma once

#include "installer/description/trigger.h"
#include "installer/product/product.h"

#include <set>

// Runs what is due at one of these moments and whose condition holds. The interface may be null.
int evaluateTriggers(Product& product, int moments, const TUtils::GrowArray<TriggerRecord>& triggers,
                     InstallerUI* ui);
// The variables that triggers of these moments set, by themselves or by the actions that they run.
std::set<std::string> variablesSetBy(const Product& product, int moments,
                                     const TUtils::GrowArray<TriggerRecord>& triggers);
