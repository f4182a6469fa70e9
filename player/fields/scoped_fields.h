#pragma once

#include "player/document/state.h"

#include <string>
#include <vector>

// Every field there is, as scope:field.
//
//   global:zoom       the composition
//   env:HOME          the environment
//   var:shot          the composition's variables
//   selected:name     the selected layer
//   2..4:opacity      layers by a selection expression; a list has a value for each
//
// False when there is no such field, or it doesn't take the value. What else goes wrong is reported here and
// gives true.
bool field_text_by_scope(const jiv::state& state, const std::string& name, std::string& text);
bool set_field_by_scope(jiv::state& state, const std::string& name, const std::string& value);

// Whether "name=value" gives layers a file, as "2:lookup_table=film.cube" does. The scope may be missing.
bool field_takes_file(const std::string& name, const std::string& value);

// Those that can be read now.
std::vector<std::string> list_field_scopes(const jiv::state& state);
std::vector<std::string> list_fields_in_scope(const jiv::state& state, const std::string& scope);

// One layer's. An index without a layer is reported about `subject`: nothing can be read there, and setting
// is done with.
bool layer_field_text(const jiv::state& state, int index, const std::string& field, std::string& text,
                      const std::string& subject);
bool set_layer_field_by_index(jiv::state& state, int index, const std::string& field,
                              const std::string& value, const std::string& subject);
