#pragma once

#include "installer/records/action_log.h"
#include "installer/system/setting_change.h"

// Of environment variables, INI files and the registry's values.
SettingChange::Kind settingKindOf(ActionKind kind);
// An installation that is repeated finds its own settings. True when the record only says that, and the log
// names them already.
bool isLoggedAlready(const ParsedActionLog& log, ActionKind kind, std::string_view record);
