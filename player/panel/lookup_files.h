#pragma once

#include "player/document/state.h"

#include <string>

// Lookup tables on their way from files to layers and back. What fails is reported.

// Reads a table into the document's map and gives it to the selected layer. For a configuration of
// OpenColorIO its user chooses first what to take from it.
void import_lookup_table_file(jiv::state& document, const std::string& path);
// Writes what the selected layer does to colours: its table alone, or the colour correction too.
void export_lookup_table_file(jiv::state& document, bool with_cc);
// The configuration that the system names, or nothing.
std::string ocio_configuration();

// Takes a table of the document's map; no name takes none.
void set_selected_layer_lookup(jiv::state& document, const std::string& name);
