#pragma once

#include "installer/engine/description_element.h"
#include "installer/engine/trigger.h"

#include <optional>

// These log what is wrong with the element and answer nothing then.
std::optional<TriggerRecord> readDialogTrigger(const DescriptionElement& element, const char* dialog,
                                               PConsole* log);
// A rule of the default values, which only know a few kinds.
std::optional<TriggerRecord> readDefaultsTrigger(const DescriptionElement& element, PConsole* log);
