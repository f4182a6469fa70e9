#pragma once

#include <cstddef>
#include <span>
#include <string>

// A shell turns shot.*.exr into the names of all frames, and a file manager hands over all that were marked;
// the first one opens the whole sequence. Returns how many of the words behind a path name the others. One
// alone may well be meant as a layer of its own, and so may stills.
std::size_t count_other_frames(const std::string& path, std::span<const std::string> words);
