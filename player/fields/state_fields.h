#pragma once

#include "player/document/state.h"

#include <string>
#include <vector>

// The fields of the composition, such as "zoom" or "fps".

// False when there is no such field that can be read.
bool get_state_field_text(const jiv::state& state, const std::string& name, std::string& text);
// False when there is no such field that can be set, or it doesn't take the value. A text that isn't a value
// of the field's type is reported here and gives true.
bool set_state_field_text(jiv::state& state, const std::string& name, const std::string& text);
// Those that can be read, in order.
std::vector<std::string> list_state_field_names();
