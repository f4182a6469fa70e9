#pragma once

#include <string>

// Files that become layers, and enter the list of recent ones when that succeeds; else they count as failed.
// Paths are absolute.

bool open_or_add_layer_by_path(const std::string& path, bool still, bool after_selected, bool other_view);
// What to tell it:
constexpr bool as_still = true, with_its_sequence = false;
constexpr bool at_the_beginning = false; // not after the selected layer
constexpr bool one_view = false;         // without the other eye's picture

bool replace_selected_layer_and_remember(const std::string& path, bool still);
// The selected layers take files of the same names from another folder. Those that it lacks are reported.
void replace_selected_layers_folder(const std::string& folder);
// Adds an entry of that list again; "1" is the newest. False when there is none.
bool add_recent_layer(const std::string& number);
