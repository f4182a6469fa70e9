#pragma once

#include <string>

// Where a saved frame goes. `pattern` is the path that its user gave: "shot_0100.exr", "shot.####.exr"
// and "shot.%04d.exr" have a number, every other name gets one. Frame `last` decides how long all names of a
// save are. `start` is the number of frame 0 where the pattern leaves it open.
std::string sequence_frame_name(const std::string& pattern, int frame, int last, int start);
