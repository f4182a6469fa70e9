#pragma once

#include "player/media/wave_context.h"

#include <span>
#include <string>

// Gives a QuickTime movie a sound track and leaves its pictures as they are. `compressed` makes the track
// smaller and loses a little. Returns 0 or an error code, and then the movie is as it was.
int ffmpeg_add_sound(const std::string& path, bool compressed, const wave_format& format,
                     std::span<const unsigned char> samples);
