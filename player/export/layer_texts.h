#pragma once

#include "player/document/state.h"

#include <string>

// The selected layers as texts for the clipboard; empty without any.

std::string layer_as_command_text(const jiv::state& state);
std::string layer_as_nuke_text(const jiv::state& state);
