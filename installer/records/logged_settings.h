#pragma once

#include "installer/records/action_log.h"

// An installation that is repeated finds its own settings. True when the record only says that, and the log
// names them already.
bool isLoggedAlready(const ParsedActionLog& log, const LogLine& line);
