#include "player/movies/quicktime_writer.h"

#include "platform/path.h"
#include "player/image/image_record.h"
#include "player/movies/helper_program.h"
#include "player/movies/wave_record.h"

#include <cerrno>
#include <exception>

namespace {

class quicktime_writer final : public qt_save_context
{
  public:
    ~quicktime_writer() override { finish(); }

    int begin(const std::string& path, int width, int height, int rate, std::uint32_t codec, int quality)
    {
        if (const int error = program_.start("qt_write.exe", platform::absolute_path(path))) return error;
        return ask(writer_start, [&](io::binary_archive_writer& request) {
            for (const int value : {width, height, rate})
                request.write_u32(static_cast<std::uint32_t>(value));
            request.write_u32(codec);
            request.write_u32(static_cast<std::uint32_t>(quality));
        });
    }

    int write_frame(const img::image& frame) override
    {
        return ask(writer_frame,
                   [&](io::binary_archive_writer& request) { img::write_image_record(request, frame); });
    }

    int write_audio(bool compressed, const wave_format& format,
                    std::span<const unsigned char> samples) override
    {
        return ask(writer_audio, [&](io::binary_archive_writer& request) {
            request.write_bool(compressed);
            write_wave_record(request, format, samples);
        });
    }

    int finish() override
    {
        const int status = program_.finish(writer_close);
        if (status && !error_) error_ = status > 0 && status < 128 ? status : EIO;
        return error_;
    }

  private:
    int ask(helper_request request, const helper_program::put_request& put)
    {
        if (error_) return error_;
        int status = EPIPE;
        try {
            program_.ask(request, put, [&](io::binary_archive_reader& answer) {
                status = static_cast<std::int32_t>(answer.read_u32());
            });
        } catch (const std::bad_alloc&) {
            status = ENOMEM;
        } catch (const std::exception&) { // an answer that is too short
        }
        return error_ = status;
    }

    helper_program program_;
    int error_ = 0; // the first one
};

} // namespace

int qt_save_context::write_audio(bool compressed, const wave_context& clip)
{
    wave_context_wait(clip);
    return write_audio(compressed, wave_context_format(clip), wave_context_samples(clip));
}

int start_movie_writer(const std::string& path, int width, int height, int rate, std::uint32_t codec,
                       int quality, std::shared_ptr<qt_save_context>& context)
{
    auto writer = std::make_shared<quicktime_writer>();
    const int error = writer->begin(path, width, height, rate, codec, quality);
    context = error ? nullptr : std::move(writer);
    return error;
}
