#pragma once

#include "installer/records/action_log.h"

// The records of folders that a product has made and that are still there.
std::vector<std::string> foldersLeftOf(const ParsedActionLog& old);

// An old version's log goes before its successor has one. Until then these notes lie where an installation
// that was cut off leaves its log, and the next one reads them: the user's answers, what it has left for a
// cleanup, and the folders that are still the product's.

void writeSuccessorNotes(const std::string& log, const ParsedActionLog& old);
void dropSuccessorNotes(const std::string& log); // the old version comes back
// False for the log of an installation that was cut off.
bool readSuccessorNotes(const std::string& log, ParsedActionLog& notes);
// For a successor in another place, once its own log has all that they tell. Empty folders go, too.
void removeSuccessorNotes(const std::string& log);
