#include "player/export/movie_output.h"

#include "player/base/version.h"
#include "player/export/qivf_save.h"
#include "player/movies/ffmpeg_save.h"
#include "player/movies/quicktime_writer.h"

#include <stdexcept>

namespace {

class qivf_output final : public movie_output
{
  public:
    qivf_output(const std::string& path, const movie_settings& s, int& error)
        : has_sound_(s.has_sound),
          movie_(path, s.width, s.height, s.quality, "Zantor Player " + std::string(version_text),
                 s.has_sound ? &output_wave_format : nullptr, s.rate, error)
    {
    }
    sound_kind takes_sound() const override { return has_sound_ ? sound_kind::by_frame : sound_kind::none; }
    void add_frame(const img::image& frame, std::vector<unsigned char> sound) override
    {
        check(movie_.add_frame(frame, std::move(sound)));
    }
    void finish() override { check(movie_.finish()); }

  private:
    static void check(int result)
    {
        if (result) throw std::runtime_error(img::qivf_result_text(result));
    }

    bool has_sound_;
    qivf_save_context2 movie_;
};

void check_ffmpeg(int error)
{
    if (error) throw std::runtime_error(ffmpeg_error_text(error));
}

class ffmpeg_output final : public movie_output
{
  public:
    ffmpeg_output(const std::string& path, const movie_settings& s, int& error)
        : movie_(ffmpeg_save_context::open(path, s.container, s.width, s.height, s.rate, s.quality, error))
    {
    }
    sound_kind takes_sound() const override { return sound_kind::none; }
    void add_frame(const img::image& frame, std::vector<unsigned char>) override
    {
        check_ffmpeg(movie_->write_frame(frame));
    }
    void finish() override { check_ffmpeg(movie_->close()); }

  private:
    std::shared_ptr<ffmpeg_save_context> movie_;
};

class quicktime_output final : public movie_output
{
  public:
    quicktime_output(const std::string& path, const movie_settings& s, int& error)
        : has_sound_(s.has_sound), compressed_(s.compressed_sound)
    {
        error = start_movie_writer(path, s.width, s.height, s.rate, s.codec, s.quality, movie_);
    }
    sound_kind takes_sound() const override { return has_sound_ ? sound_kind::at_end : sound_kind::none; }
    void add_frame(const img::image& frame, std::vector<unsigned char>) override
    {
        check_ffmpeg(movie_->write_frame(frame));
    }
    void add_sound(std::span<const unsigned char> samples) override
    {
        check_ffmpeg(movie_->write_audio(compressed_, output_wave_format, samples));
    }
    void finish() override { check_ffmpeg(movie_->finish()); }

  private:
    bool has_sound_;
    bool compressed_;
    std::shared_ptr<qt_save_context> movie_;
};

template <class Output>
std::unique_ptr<movie_output> open_as(const std::string& path, const movie_settings& settings, int& error)
{
    auto movie = std::make_unique<Output>(path, settings, error);
    if (error) return nullptr;
    return movie;
}

} // namespace

std::unique_ptr<movie_output> movie_output::open(const std::string& path, const movie_settings& settings,
                                                 int& error)
{
    switch (settings.kind) {
    case movie_kind::qivf:
        return open_as<qivf_output>(path, settings, error);
    case movie_kind::quicktime:
        return open_as<quicktime_output>(path, settings, error);
    case movie_kind::ffmpeg:
        return open_as<ffmpeg_output>(path, settings, error);
    case movie_kind::avi:
        break; // its writer belongs to another system
    }
    error = static_cast<int>(0xA0000001);
    return nullptr;
}

std::string movie_output::error_text(movie_kind kind, int error)
{
    switch (kind) {
    case movie_kind::qivf:
        return img::qivf_result_text(error);
    case movie_kind::avi:
        return "This system can't write AVI movies";
    case movie_kind::quicktime:
    case movie_kind::ffmpeg:
        break;
    }
    return ffmpeg_error_text(error);
}
