// Reads one QuickTime movie for the player, which asks for frames and sound.
//
//     qt_read.exe MOVIE

#include "platform/system.h"
#include "player/base/parallel.h"
#include "player/image/image_record.h"
#include "player/movies/ffmpeg_context.h"
#include "player/movies/helper_program.h"
#include "player/movies/wave_record.h"
#include "player/quicktime/requests.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <memory>

namespace {

// Times in the answers count these units: fine enough for every frame of a day.
constexpr std::int32_t time_scale = 24000;

class movie_server
{
  public:
    explicit movie_server(const char* path)
    {
        int error = 0;
        movie_ = ffmpeg_context::open(path, error);
        if (movie_ && movie_->frame_count() == 0) movie_.reset();
    }

    void answer(std::uint32_t code, io::binary_archive_reader& request, io::binary_archive_writer& to)
    {
        switch (code) {
        case reader_info:
            return put_info(to);
        case reader_frame:
            return put_frame(request.read_u32(), to);
        case reader_audio_format:
            return put_sound(to);
        case reader_audio_data:
            return put_samples(request.read_u32(), to);
        case reader_audio_end:
            sound_.reset();
            return;
        default:
            return to.write_bool(false);
        }
    }

  private:
    void put_info(io::binary_archive_writer& to) const
    {
        const double rate = movie_ ? movie_->frame_rate() : 0;
        const double duration = movie_ ? std::round(movie_->frame_count() * time_scale / rate) : 0;
        to.write_bool(movie_ != nullptr);
        to.write_u32(static_cast<std::uint32_t>(movie_ ? movie_->width() : 0));
        to.write_u32(static_cast<std::uint32_t>(movie_ ? movie_->height() : 0));
        to.write_u32(static_cast<std::uint32_t>(std::min(duration, 2147483647.0)));
        to.write_u32(time_scale);
        to.write_double(rate);
        to.write_u32(movie_ ? movie_->codec() : 0);
    }

    void put_frame(std::uint32_t time, io::binary_archive_writer& to)
    {
        // Times are rounded up, by less than a unit.
        const double frame = movie_ ? std::floor(time * movie_->frame_rate() / time_scale + 0.0001) : 0;
        img::image image;
        const bool found = movie_ && movie_->read_frame(static_cast<std::int32_t>(frame), image);
        to.write_bool(found);
        if (found) img::write_image_record(to, image);
    }

    void put_sound(io::binary_archive_writer& to)
    {
        if (movie_ && !sound_) sound_ = movie_->load_audio();
        to.write_bool(sound_ != nullptr);
        write_wave_format(to, sound_ ? wave_context_format(*sound_) : wave_format());
        to.write_u32(sound_ ? static_cast<std::uint32_t>(wave_context_samples(*sound_).size()) : 0);
    }

    void put_samples(std::uint32_t position, io::binary_archive_writer& to) const
    {
        constexpr std::size_t most = 4 << 20;
        std::span<const unsigned char> block;
        bool more = false;
        if (sound_) {
            const wave_context& sound = *sound_;
            const std::size_t loaded = wave_context_loaded_size(sound);
            more = position < wave_context_samples(sound).size();
            if (position < loaded)
                block = wave_context_samples(sound).subspan(position, std::min(loaded - position, most));
        }
        to.write_bool(more);
        to.write_sequence_size(std::ssize(block));
        to.write_bytes(block.data(), std::ssize(block));
    }

    std::shared_ptr<ffmpeg_context> movie_;
    std::shared_ptr<wave_context> sound_;
};

void run(const char* path)
{
    movie_server movie(path);
    std::uint32_t code = 0;
    std::vector<unsigned char> payload;
    while (requests::read_code(code) && code != reader_close && requests::read_payload(payload)) {
        io::memory_reader bytes(payload);
        io::binary_archive_reader request(bytes);
        if (!requests::answer([&](io::binary_archive_writer& to) { movie.answer(code, request, to); }))
            return;
    }
}

} // namespace

int main(int argc, char** argv)
{
    platform::prepare_process();
    if (argc != 2) return 1;
    const std::unique_ptr<TUtils::ThreadManager> threads(TUtils::createThreadManager());
    global_thread_manager = threads.get();
    run(argv[1]);
    if (!stop_wave_loaders()) std::_Exit(0);
    global_thread_manager = nullptr;
    return 0;
}
