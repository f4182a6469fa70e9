#pragma once

#include "player/image/image.h"

#include <cstdint>
#include <memory>
#include <string>

struct sound_track;

// Writes the frames of a movie in order.
//
// Operations return 0 or an error code, which ffmpeg_error_text() explains. After a failure nothing more is
// written, and every later call returns it again, so that testing close() is enough.
class ffmpeg_save_context
{
  public:
    // Null when that fails, and `error` says why. `format` is "mp4", "webm" or "wmv"; MP4 wants an even width
    // and height. `rate` is in frames per 100 seconds, `quality` from 0 to 100.
    static std::shared_ptr<ffmpeg_save_context> open(const std::string& path, const std::string& format,
                                                     int width, int height, int rate, int quality,
                                                     int& error);
    // A QuickTime movie. The codec has four letters, the first one in the highest byte; four blanks stand for
    // the usual one.
    static std::shared_ptr<ffmpeg_save_context> open_quicktime(const std::string& path, std::uint32_t codec,
                                                               int width, int height, int rate, int quality,
                                                               int& error);
    virtual ~ffmpeg_save_context() = default;

    // 8-bit images with blue, green and red. One column or row more than the movie has is left out; any other
    // size is an error.
    virtual int write_frame(const img::image& frame) = 0;

    // Only now does the movie replace a file of its name. Without it nothing is left of what was written. A
    // QuickTime movie may get a sound.
    virtual int close(const sound_track* sound = nullptr) = 0;
};

std::string ffmpeg_error_text(int error);
