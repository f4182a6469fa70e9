#pragma once

#include "player/movies/wave_context.h"

#include <span>
#include <string>

// The sound of a whole movie. `compressed` makes its track smaller and loses a little.
struct sound_track {
    bool compressed = false;
    wave_format format;
    std::span<const unsigned char> samples;
};

// Makes a QuickTime movie of the pictures of another one, as they are, and a sound. Returns 0 or an error
// code; then a file that was at `path` is still there.
int ffmpeg_add_sound(const std::string& pictures, const sound_track& sound, const std::string& path);
