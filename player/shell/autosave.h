#pragma once

#include "player/document/state.h"

#include <string>
#include <vector>

// Keeps a composition that is about to go, if it has layers and changed since it was last saved or its file
// `is_gone`, in the user's "unsaved" folder, and returns the new file's path. 24 stay there: the newest ones,
// and those that were only looked at go before all others. `path` is the composition's file or empty. Throws
// when there is something to keep and that fails; then no older one is deleted either.
std::string autosave_unsaved_composition(jiv::state& document, const std::string& path, bool is_gone);

// The names of those that are in the folder, the newest first.
std::vector<std::string> unsaved_compositions(const std::string& folder);
