#pragma once

#include "player/image/image.h"
#include "player/movies/wave_context.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

enum class movie_kind { qivf, quicktime, avi, ffmpeg };

struct movie_settings {
    movie_kind kind = movie_kind::qivf;
    std::string container;        // "mp4", "webm" or "wmv", for ffmpeg
    std::uint32_t codec = 0;      // for quicktime and avi
    int quality = 90;             // 0 to 100
    bool compressed_sound = true; // for quicktime
    int width = 0;
    int height = 0;
    int rate = 2500; // frames in 100 seconds
    bool has_sound = false;
};

// A movie that is being written, by one thread at a time. Its sound is 16-bit stereo at 48 kHz. Operations
// throw what goes wrong. Without finish() no movie takes the place of one that was there before.
class movie_output
{
  public:
    // Null when there can't be such a movie; `error` is its writer's code.
    static std::unique_ptr<movie_output> open(const std::string& path, const movie_settings& settings,
                                              int& error);
    static std::string error_text(movie_kind kind, int error);
    virtual ~movie_output() = default;

    // Some movies take the sound frame by frame, some after the last frame, and the others have none.
    enum class sound_kind { none, by_frame, at_end };
    virtual sound_kind takes_sound() const = 0;

    // An 8-bit frame of the movie's size, with blue, green and red.
    virtual void add_frame(const img::image& frame, std::vector<unsigned char> sound) = 0;
    virtual void add_sound(std::span<const unsigned char>) {}
    virtual void finish() = 0;
};
