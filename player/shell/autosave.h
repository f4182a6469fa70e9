#pragma once

#include "player/document/state.h"

#include <string>
#include <vector>

// Keeps a composition that is about to go, if it has layers and changed since it was last saved, in the
// user's "unsaved" folder; the 24 newest stay there. `path` is the composition's file or empty. Throws when
// there is something to keep and that fails; then no older one is deleted either.
void autosave_unsaved_composition(jiv::state& document, const std::string& path);

// The names of those that are in the folder, the newest first.
std::vector<std::string> unsaved_compositions(const std::string& folder);
