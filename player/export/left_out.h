#pragma once

#include "player/document/state.h"

#include <string>

// What an exported composition lacks, for its user to read: `layer "Text 1"; speed and crop of "a.png"`.
// Empty when it has everything.

std::string left_out_of_nuke_script(const jiv::state& state);
std::string left_out_of_after_effects_script(const jiv::state& state);
std::string left_out_of_command_file(const jiv::state& state);

// The layer as other programs play it, which hear nothing of its speed: in and out point are at the same
// frames of the source.
track_info at_source_speed(const track_info& layer);
