#pragma once

#include "player/document/state.h"

#include <string>

// The composition as a graph of Nuke's nodes: a Read for each layer with the nodes for its colours and its
// place, and the merges that stack them. Only pictures and movies in files have a Read; other layers are left
// out, and so are speed, fades, crops and keys.
//
// Frames keep the numbers in their names: with shot.1001.exr at the start, the script begins at 1001.
void write_nuke_script(std::string& out, const jiv::state& state);

// The nodes of the selected layers alone, for pasting into a script.
void write_nuke_layer_script(std::string& out, const jiv::state& state);

// A sequence as Nuke names it, "shot.%04d.exr", and the numbers in its first and last file; -1 where there is
// none.
struct nuke_frames {
    std::string pattern;
    int first = -1;
    int last = -1;
};
nuke_frames nuke_file_pattern(const track_info& layer);
