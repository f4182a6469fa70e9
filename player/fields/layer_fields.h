#pragma once

#include "player/document/state.h"

#include <string>
#include <vector>

// The fields of layers, such as "opacity" or "begin". The composition is the one that holds the layer.

// False when there is no such field that can be read.
bool get_layer_field_text(const jiv::state& state, const track_info& layer, const std::string& name,
                          std::string& text);
// False when there is no such field that can be set, or the layer doesn't take the value. A text that isn't a
// value of the field's type is reported here and gives true.
bool set_layer_field_text(jiv::state& state, track_info& layer, const std::string& name,
                          const std::string& text);
// Those that can be read, in order.
std::vector<std::string> list_layer_field_names();
// Whether it can be read; some can only be set.
bool is_layer_field(const std::string& name);
bool is_settable_layer_field(const std::string& name);

// Fills a table from a file, or throws. Set by those who know such files.
extern void (*import_lookup_table_hook)(const std::string& path, img::lookup_table& table);
// Writes one, or throws. Null until somebody knows how.
inline void (*export_lookup_table_hook)(const std::string& path, const img::lookup_table& table) = nullptr;
