#pragma once

#include "player/movies/wave_context.h"

#include <memory>

struct AVFormatContext;
class movie_file;

// What has to be known of a movie's sound to make a clip for it.
struct movie_sound {
    int rate = 0;     // samples per second; 0: the movie has no sound
    double start = 0; // of the pictures, on the file's own clock
    double duration = 0;
};
// `pictures` is how many seconds there are of them.
movie_sound find_movie_sound(AVFormatContext& input, double start, double pictures);

// One channel, in step with the pictures. A thread of its own reads it, through a reader of its own.
std::shared_ptr<wave_context> load_movie_sound(std::shared_ptr<const movie_file> file,
                                               const movie_sound& sound);
