#include "player/media/source_opening.h"

#include "platform/file.h"
#include "platform/system.h"
#include "player/base/command_messages.h"
#include "player/base/paths.h"
#include "player/media/shared_image.h"
#include "player/movies/ffmpeg_context.h"
#include "player/movies/ffmpeg_save.h"
#include "player/movies/frame_rate.h"
#include "player/movies/movie_file.h"
#include "player/movies/qivf_source.h"
#include "player/movies/quicktime_reader.h"
#include "player/movies/wave_context.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr char shared_memory_prefix[] = "shm:/";
constexpr auto no_reader = static_cast<std::int32_t>(0xA0000001);

std::int32_t frames_per_100_seconds(double rate)
{
    return static_cast<std::int32_t>(std::lround(std::clamp(rate, 0.0, 1e6) * 100));
}

// A movie's frames play at its own rate, wherever that is known.
void set_rates(track_info& layer, double own, std::int32_t composition)
{
    layer.fpcs2 = frames_per_100_seconds(own);
    layer.fpcs = layer.fpcs2 ? layer.fpcs2 : composition;
}

void set_sound(track_info& layer, std::shared_ptr<wave_context> clip)
{
    layer.audio_clip = std::move(clip);
    if (layer.audio_clip) layer.audible = true;
}

bool open_movie_source(track_info& layer, const std::string& path, std::int32_t rate)
{
    int error = 0;
    const auto movie = ffmpeg_context::open(path, error);
    if (movie && movie->frame_count() > 0) {
        begin_source(layer, ti_source_type::ffmpeg, path, movie->frame_count());
        layer.ffmpeg_source = movie;
        layer.width = movie->width();
        layer.height = movie->height();
        set_rates(layer, movie->frame_rate(), rate);
        set_sound(layer, movie->load_audio());
        return true;
    }
    if (movie)
        report_open_error_text(path, "file has no frames");
    else if (error)
        report_open_error_code(path, error, ffmpeg_error_text(error));
    else
        report_open_error_text(path, "file has no moving pictures");
    return false;
}

bool open_qivf_source(track_info& layer, const std::string& path, std::int32_t rate)
{
    int result = 0;
    const auto movie = img::qivf_open(path, result);
    if (!movie) {
        report_open_error_code(path, result, img::qivf_result_text(result));
        return false;
    }
    const img::qivf_header& header = img::qivf_get_header(*movie);
    if (header.frame_count == 0) {
        report_open_error_text(path, "file has zero frames");
        return false;
    }
    begin_source(layer, ti_source_type::qivf, path, static_cast<std::int32_t>(header.frame_count));
    layer.qivf_source = movie;
    layer.width = static_cast<std::int32_t>(header.width);
    layer.height = static_cast<std::int32_t>(header.height);
    set_rates(layer, static_cast<double>(header.rate_num) / header.rate_den, rate);
    set_sound(layer, start_qivf_audio(path, movie));
    return true;
}

bool open_quicktime_source(track_info& layer, const std::string& path, std::int32_t rate)
{
    int error = 0;
    const auto movie = start_movie_reader(path, error);
    if (!movie) {
        report_open_error_code(path, error,
                               error == -102 ? "This is no QuickTime movie" : ffmpeg_error_text(error));
        return false;
    }
    const double own = movie->frame_rate() > 0 ? movie->frame_rate() : rate / 100.0;
    const double frames = static_cast<double>(movie->duration()) * own / std::max(movie->time_scale(), 1);
    begin_source(layer, ti_source_type::quicktime, path,
                 static_cast<std::int32_t>(std::clamp(std::round(frames), 1.0, 1e8)));
    layer.quicktime_source = movie;
    layer.width = movie->width();
    layer.height = movie->height();
    set_rates(layer, movie->frame_rate(), rate);
    set_sound(layer, quicktime_load_audio(movie));
    return true;
}

bool open_wave_source(track_info& layer, const std::string& path, std::int32_t rate)
{
    std::shared_ptr<wave_context> clip;
    try {
        clip = load_wave_file(path);
    } catch (const std::exception&) {
        report_current_exception(path);
        return false;
    }
    // Sound that was cut for these frames may lack a part of its last sample.
    const double frames =
        std::floor(wave_context_duration(*clip) * exact_frame_rate(rate).per_second() + 0.01);
    begin_source(layer, ti_source_type::wave, path, static_cast<std::int32_t>(std::clamp(frames, 1.0, 1e8)));
    set_rates(layer, 0, rate);
    set_sound(layer, std::move(clip));
    return true;
}

void set_shared_image(track_info& layer, std::shared_ptr<shmem_context> block)
{
    shmem_context::header header;
    if (!block->read_header(header)) return;
    layer.width = header.width;
    layer.height = header.height;
    layer.shmem_source = std::move(block);
}

bool open_shared_memory_source(track_info& layer, const std::string& path, std::int32_t rate)
{
    if (!path.starts_with(shared_memory_prefix)) return false;
    const std::string name = path.substr(std::size(shared_memory_prefix) - 1);
    auto block = open_shared_image(name);
    shmem_context::header header;
    if (!block || !block->read_header(header)) {
        report_open_error(path);
        return false;
    }
    begin_source(layer, ti_source_type::shmem, path, 1);
    layer.name = name;
    layer.fpcs = rate;
    set_shared_image(layer, std::move(block));
    const bool is_new = layer.source_type_at_open != ti_source_type::shmem; // else somebody may have chosen
    if (is_new && (header.color_space == 1 || header.color_space == 2))
        layer.set_color_space(static_cast<img::transfer::color_space_type>(header.color_space));
    return true;
}

// Kinds that nothing here can read, with the codes that users know from elsewhere.
bool refuse(ti_source_type kind, const std::string& path)
{
    const std::int32_t code = kind == ti_source_type::rtv                                      ? -1
                              : kind == ti_source_type::ph_cine || kind == ti_source_type::r3d ? 0
                                                                                               : no_reader;
    report_open_error_code(path, code, "This system can't read such movies");
    return false;
}

} // namespace

bool open_reader_source(track_info& layer, ti_source_type kind, const std::string& path, std::int32_t rate)
{
    if (kind != ti_source_type::shmem && !platform::examine(path)) {
        report_open_error_text(path, "No such file or directory");
        return false;
    }
    if (kind != ti_source_type::shmem && is_special_file(path)) {
        report_open_error_text(path, special_file_text);
        return false;
    }
    switch (kind) {
    case ti_source_type::ffmpeg:
        return open_movie_source(layer, path, rate);
    case ti_source_type::qivf:
        return open_qivf_source(layer, path, rate);
    case ti_source_type::quicktime:
        return open_quicktime_source(layer, path, rate);
    case ti_source_type::wave:
        return open_wave_source(layer, path, rate);
    case ti_source_type::shmem:
        return open_shared_memory_source(layer, path, rate);
    default:
        return refuse(kind, path);
    }
}

// Until nothing has been written for a moment.
static bool comes_to_rest(const std::string& path, const std::function<bool()>& is_wanted)
{
    constexpr int moment = 2000;
    const auto stamp = [&] {
        const auto info = platform::examine_anew(path);
        return info ? info->stamp() : 0;
    };
    for (std::uint64_t before = stamp(); is_wanted();) {
        platform::sleep_ms(moment);
        const std::uint64_t now = stamp();
        if (now != 0 && now == before) return true;
        before = now;
    }
    return false;
}

std::shared_ptr<track_info> open_newer_movie(const layer_record& layer,
                                             const std::function<bool()>& is_wanted)
{
    const auto info = platform::examine_anew(layer.path);
    if (!info || info->stamp() == layer.movie_stamp()) return nullptr;
    const bool is_whole = !layer.ffmpeg_source || layer.ffmpeg_source->file().holds_what_it_held();
    if (!is_whole && !comes_to_rest(layer.path, is_wanted)) return nullptr;
    const command_messages_kept silent;
    auto movie = std::make_shared<track_info>();
    return open_reader_source(*movie, layer.source_type, layer.path, layer.fpcs) ? movie : nullptr;
}

bool open_stored_shared_memory(track_info& layer, std::span<const unsigned char> block)
{
    layer.source_type_at_open = layer.source_type;
    const std::size_t name = std::size(shared_memory_prefix) - 1;
    if (layer.path.starts_with(shared_memory_prefix))
        if (auto source = create_shared_image(layer.path.substr(name), block)) {
            set_shared_image(layer, std::move(source));
            return true;
        }
    layer.source_type = ti_source_type::none;
    return false;
}

void begin_source(track_info& layer, ti_source_type kind, const std::string& path, std::int32_t frames)
{
    layer.source_type = kind;
    layer.path = path;
    layer.name = path_filename(path);
    layer.frames = frames;
    layer.held.frame_states.assign(static_cast<std::size_t>(std::max(frames, 0)), frame_state_type::unknown);
    layer.held.waveform_peaks.clear();
    layer.begin = 0;
    layer.retime = 1;
    layer.sbegin_f = 0;
    layer.send_f = 1;
    layer.alpha_type = img::alpha_type::pm;
    layer.blend_type = img::blend_type::normal;
    layer.visible = true;
    layer.find_versions();
}

bool has_source_file(const layer_record& layer)
{
    if (layer.source_type != ti_source_type::sequence) return is_regular_file(layer.path);
    return std::ranges::any_of(*layer.names,
                               [&](const std::string& file) { return is_regular_file(layer.path + file); });
}
