#pragma once

#include "installer/product/product.h"

// What was cut off while it changed the records of products ends, and files that an installation had replaced
// until then come back. Returns why some don't, by the logs of their installations.
std::map<std::string, std::string> settleUnfinished(SystemOperations& system, PConsole* console);
// The same for the files of one installation, by its log and its backup. What others have found since is
// theirs to bring back. Done, too, when there is nothing to restore. While others need them, the records
// stay.
enum class Restored { done, failed, needed };
Restored restoreUnfinished(SystemOperations& system, const std::string& log, const std::string& backup,
                           PConsole* console, std::string& failure);
