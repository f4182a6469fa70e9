#pragma once

#include "installer/description/trigger.h"
#include "installer/product/product.h"

#include <set>

// Runs what is due at one of these moments and whose condition holds. The interface may be null.
int evaluateTriggers(Product& product, int moments, const TUtils::GrowArray<TriggerRecord>& triggers,
                     InstallerUI* ui);
// For a product whose own page CopyProgress doesn't come: which files are there, by its triggers for that.
// The others may ask what an earlier version had, and that one has gone.
void checkFilesBeforeCopying(Product& product);
// The variables that triggers of these moments set, by themselves or by the actions that they run.
std::set<std::string> variablesSetBy(const Product& product, int moments,
                                     const TUtils::GrowArray<TriggerRecord>& triggers);
