// Writes one QuickTime movie for the player, which sends its frames and its sound. The exit status is 0 when
// the file is complete, else the system's error number.
//
//     qt_write.exe MOVIE

#include "platform/system.h"
#include "player/base/parallel.h"
#include "player/image/image_record.h"
#include "player/movies/ffmpeg_add_sound.h"
#include "player/movies/ffmpeg_save.h"
#include "player/movies/helper_program.h"
#include "player/movies/wave_record.h"
#include "player/quicktime/requests.h"

#include <cerrno>
#include <cstdlib>
#include <exception>
#include <memory>
#include <string>

namespace {

struct movie_job {
    std::string path;
    std::shared_ptr<ffmpeg_save_context> movie;
    bool compressed = false;
    std::shared_ptr<wave_context> sound; // added when all frames are there

    int start(io::binary_archive_reader& request)
    {
        int values[3];
        for (int& value : values)
            value = static_cast<int>(request.read_u32());
        const std::uint32_t codec = request.read_u32();
        const int quality = static_cast<int>(request.read_u32());
        int error = 0;
        movie =
            ffmpeg_save_context::open_quicktime(path, codec, values[0], values[1], values[2], quality, error);
        return error;
    }

    int add_frame(io::binary_archive_reader& request) const
    {
        img::image frame;
        img::read_image(request, frame);
        return movie ? movie->write_frame(frame) : EINVAL;
    }

    int add_sound(io::binary_archive_reader& request)
    {
        compressed = request.read_bool();
        sound = read_wave_record(request);
        return sound ? 0 : EINVAL;
    }

    int serve(std::uint32_t code, io::binary_archive_reader& request)
    {
        switch (code) {
        case writer_start:
            return start(request);
        case writer_frame:
            return add_frame(request);
        case writer_audio:
            return add_sound(request);
        default:
            return EINVAL;
        }
    }

    int finish() const
    {
        if (!movie) return EINVAL;
        if (!sound) return movie->close();
        const sound_track track{compressed, wave_context_format(*sound), wave_context_samples(*sound)};
        return movie->close(&track);
    }
};

int run(movie_job& job)
{
    std::uint32_t code = 0;
    std::vector<unsigned char> payload;
    while (requests::read_code(code) && code != writer_close && requests::read_payload(payload)) {
        io::memory_reader bytes(payload);
        io::binary_archive_reader request(bytes);
        int status = EINVAL;
        try {
            status = job.serve(code, request);
        } catch (const std::exception&) { // a request that contradicts itself
        }
        const auto put = [&](io::binary_archive_writer& answer) {
            answer.write_u32(static_cast<std::uint32_t>(status));
        };
        if (!requests::answer(put)) return EPIPE;
    }
    // Without the last request the player has ended before its movie: the file of that name stays as it was.
    if (code != writer_close) return EPIPE;
    const int error = std::abs(job.finish()); // the movie's are negative, its library's own beyond all others
    return error < 128 ? error : EIO;
}

} // namespace

int main(int argc, char** argv)
{
    platform::prepare_process();
    if (argc != 2) return 1;
    const std::unique_ptr<TUtils::ThreadManager> threads(TUtils::createThreadManager());
    global_thread_manager = threads.get();
    movie_job job{.path = argv[1]};
    const int status = run(job);
    global_thread_manager = nullptr;
    return status;
}
