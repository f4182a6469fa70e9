#pragma once

#include "player/document/state.h"

#include <string>

// After a file was saved: layers that show it read it anew, whatever path leads them there.
void forget_replaced_file(const jiv::state& document, const std::string& path);
