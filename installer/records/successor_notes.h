#pragma once

#include "installer/records/action_log.h"

// An old version's log goes before its successor has one. Until then these notes lie where an installation
// that was cut off leaves its log, and the next one reads them: the user's answers, what it has left for a
// cleanup, and the folders that are still the product's.

void writeSuccessorNotes(const std::string& log, const ParsedActionLog& old);
// For a successor in another place: returns what was left for a cleanup. Empty folders go, too, so that it
// makes, and later removes, those it needs. Nothing happens to the log of an installation that was cut off.
std::vector<std::string> removeSuccessorNotes(const std::string& log);
