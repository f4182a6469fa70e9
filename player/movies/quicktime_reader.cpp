#include "player/movies/quicktime_reader.h"

#include "platform/system.h"
#include "player/image/image_record.h"
#include "player/movies/wave_record.h"

#include <algorithm>
#include <cmath>
#include <vector>

bool qt_context::ask(helper_request request, const helper_program::put_request& put,
                     const helper_program::take_answer& take)
{
    const std::lock_guard lock(mutex_);
    return program_.ask(request, put, take);
}

bool qt_context::read_info()
{
    bool found = false;
    const bool answered = ask(reader_info, {}, [&](io::binary_archive_reader& answer) {
        found = answer.read_bool();
        info_.width = static_cast<int>(answer.read_u32());
        info_.height = static_cast<int>(answer.read_u32());
        info_.duration = static_cast<std::int32_t>(answer.read_u32());
        info_.time_scale = static_cast<std::int32_t>(answer.read_u32());
        info_.frame_rate = answer.read_double();
        info_.codec = answer.read_u32();
    });
    return answered && found;
}

bool qt_context::read_frame(std::int32_t number, std::int32_t rate, img::image& out)
{
    const double frames_per_second = info_.frame_rate > 0 ? info_.frame_rate : std::max(rate, 1) / 100.0;
    const double time =
        std::ceil(static_cast<double>(number) * info_.time_scale / frames_per_second - 0.000001);
    bool found = false;
    const bool answered = ask(
        reader_frame,
        [&](io::binary_archive_writer& request) { request.write_u32(static_cast<std::uint32_t>(time)); },
        [&](io::binary_archive_reader& answer) {
            found = answer.read_bool();
            if (found) img::read_image(answer, out);
            if (found && out.frame < 0) out.frame = number;
        });
    return answered && found;
}

void qt_context::load_audio(const std::weak_ptr<wave_context>& clip, std::int64_t total)
{
    std::int64_t position = 0;
    bool more = true;
    while (more && position < total) {
        std::vector<unsigned char> block;
        more = ask(
                   reader_audio_data,
                   [&](io::binary_archive_writer& request) {
                       request.write_u32(static_cast<std::uint32_t>(position));
                   },
                   [&](io::binary_archive_reader& answer) {
                       more = answer.read_bool();
                       answer.read_array(block, answer.read_sequence_size());
                   }) &&
               more;
        if (!more || !wave_context_write_block(clip, position, block)) break;
        position += std::ssize(block);
        platform::sleep_ms(block.empty() ? 100 : 5); // frames have their turn
    }
    ask(reader_audio_end, {}, {});
}

std::shared_ptr<qt_context> start_movie_reader(const std::string& path, int& error)
{
    const auto movie = std::make_shared<qt_context>();
    error = movie->program_.start("qt_read.exe", path);
    if (error) return nullptr;
    try {
        if (movie->read_info()) return movie;
    } catch (const io::exception&) { // an answer that is too short
    }
    error = -102;
    return nullptr;
}

std::shared_ptr<wave_context> quicktime_load_audio(const std::shared_ptr<qt_context>& movie)
{
    bool found = false;
    wave_format format;
    std::uint32_t total = 0;
    try {
        movie->ask(reader_audio_format, {}, [&](io::binary_archive_reader& answer) {
            found = answer.read_bool();
            format = read_wave_format(answer);
            total = answer.read_u32();
        });
    } catch (const io::exception&) {
        found = false;
    }
    const auto clip = found ? make_wave_context_sized(format, total) : nullptr;
    if (clip)
        wave_context_start_load(
            clip, [=](const std::weak_ptr<wave_context>& target) { movie->load_audio(target, total); });
    return clip;
}
