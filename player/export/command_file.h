#pragma once

#include "player/document/state.h"

#include <string>
#include <string_view>

// The composition in the language of the command line, one word on each line. Running such a text builds it
// again, from the same files. Layers whose pictures no file holds, such as pasted ones, are left out.
void write_command_file(std::string& out, const jiv::state& state);

// What opens one layer and sets it up. Without a composition nothing is said of its alpha source, which is
// another layer; with one, all but that layer's number, which holds only once all of them are there.
void write_layer_options(std::string& out, const jiv::state* state, const track_info& layer);

// The layer's colour correction, also where it changes nothing: for another layer to take over.
void write_cc_options(std::string& out, const track_info& layer);
// Whether a word sets a layer's colours, as those do.
bool is_color_option(std::string_view word);
