#pragma once

#include "player/image/image.h"
#include "player/movies/wave_context.h"

#include <cstdint>
#include <memory>
#include <string>

class movie_file;

// A movie file that stays open. Any thread may ask for any frame; threads that ask for frames near each other
// share what is decoded.
//
// Frames lie at even distances, at the movie's own rate. Where its pictures don't, each frame shows the
// picture that is on screen at its time.
class ffmpeg_context
{
  public:
    // Null when that fails. `error` is the library's then, and 0 for a file without moving pictures.
    static std::shared_ptr<ffmpeg_context> open(const std::string& path, int& error);
    virtual ~ffmpeg_context() = default;

    virtual const movie_file& file() const = 0;
    virtual std::int32_t frame_count() const = 0;
    // Whether earlier players took this for it, and their compositions hold it.
    virtual bool had_frame_count(std::int32_t count) const = 0;
    virtual double frame_rate() const = 0;
    virtual int width() const = 0;
    virtual int height() const = 0;
    virtual std::uint32_t codec() const = 0; // four letters, the first one in the highest byte; 0: none

    // As 8-bit blue, green and red. False when there is nothing to show. Throws when the file ends before.
    virtual bool read_frame(std::int32_t number, img::image& out) = 0;

    // The sound, one channel of it; null when there is none. It goes on loading in the background.
    virtual std::shared_ptr<wave_context> load_audio() const = 0;
};
