#pragma once

#include "player/image/image.h"
#include "player/movies/helper_program.h"
#include "player/movies/wave_context.h"

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>

// A QuickTime movie, read through a program of its own, qt_read.exe. Any thread may ask for frames; one after
// the other is served.
class qt_context
{
  public:
    qt_context() = default;
    ~qt_context() { program_.leave(reader_close); }
    qt_context(const qt_context&) = delete;
    qt_context& operator=(const qt_context&) = delete;

    int width() const { return info_.width; }
    int height() const { return info_.height; }
    std::int32_t duration() const { return info_.duration; } // in units of the time scale
    std::int32_t time_scale() const { return info_.time_scale; }
    double frame_rate() const { return info_.frame_rate; }
    std::uint32_t codec() const { return info_.codec; } // four letters, the first in the highest byte

    // `rate` is in frames per 100 seconds, for movies that don't tell theirs.
    bool read_frame(std::int32_t number, std::int32_t rate, img::image& out);

  private:
    friend std::shared_ptr<qt_context> start_movie_reader(const std::string& path, int& error);
    friend std::shared_ptr<wave_context> quicktime_load_audio(const std::shared_ptr<qt_context>& movie);
    bool read_info();
    void load_audio(const std::weak_ptr<wave_context>& clip, std::int64_t total);
    bool ask(helper_request request, const helper_program::put_request& put,
             const helper_program::take_answer& take);

    struct {
        int width = 0;
        int height = 0;
        std::int32_t duration = 0;
        std::int32_t time_scale = 0;
        double frame_rate = 0;
        std::uint32_t codec = 0;
    } info_;
    std::mutex mutex_;
    helper_program program_;
};

// Null when that fails, and `error` says why: -102 for a file that isn't such a movie.
std::shared_ptr<qt_context> start_movie_reader(const std::string& path, int& error);
// Goes on loading in the background. Null for a movie without sound.
std::shared_ptr<wave_context> quicktime_load_audio(const std::shared_ptr<qt_context>& movie);
