#pragma once

#include "player/image/image.h"
#include "player/movies/wave_context.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>

// Writes a QuickTime movie through a program of its own, qt_write.exe. One thread at a time.
//
// Operations return 0 or an error code, which ffmpeg_error_text() explains. After a failure every later call
// returns it again, so that testing finish() is enough.
class qt_save_context
{
  public:
    virtual ~qt_save_context() = default; // finishes the movie, too

    virtual int write_frame(const img::image& frame) = 0;

    // After the last frame, the whole sound at once. `compressed` makes it smaller and loses a little.
    virtual int write_audio(bool compressed, const wave_format& format,
                            std::span<const unsigned char> samples) = 0;
    int write_audio(bool compressed, const wave_context& clip);

    // Waits until the file is complete.
    virtual int finish() = 0;
};

// `rate` is in frames per 100 seconds, `codec` four letters such as 'jpeg' with the first one in the highest
// byte, `quality` from 0 to 100. The context is null unless 0 is returned.
int start_movie_writer(const std::string& path, int width, int height, int rate, std::uint32_t codec,
                       int quality, std::shared_ptr<qt_save_context>& context);
