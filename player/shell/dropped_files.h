#pragma once

#include <string>
#include <vector>

// Opens files that were dropped on the window: each becomes a layer, all frames of a sequence one together,
// a single composition is opened, and a single command file is run. The switches are the keys held: open
// sequences as single images; show a single file in the selected layer; begin where the selected layer ends.
void open_dropped_paths(const std::vector<std::string>& paths, bool still, bool replace, bool after_selected);
