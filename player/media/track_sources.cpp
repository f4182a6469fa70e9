#include "player/base/command_messages.h"
#include "player/base/paths.h"
#include "player/media/frame_loaders.h"
#include "player/media/source_opening.h"
#include "player/media/track_info.h"
#include "player/movies/ffmpeg_context.h"

#include <algorithm>
#include <cmath>

namespace {

// Kinds whose source is a reader that has to be opened.
bool needs_opening(ti_source_type type)
{
    return is_reader_kind(type) || type == ti_source_type::wave || type == ti_source_type::shmem ||
           type == ti_source_type::video;
}

} // namespace

// Whether the frames are those of the composition, which an earlier player has counted in another way.
static bool is_counted_anew(const track_info& opened, const track_info& stored)
{
    const auto& movie = opened.ffmpeg_source;
    return movie && !stored.ffmpeg_source && movie->had_frame_count(stored.frames);
}

// How long the source was, in frames of now: earlier players took another rate for that of some movies, and
// their compositions hold it.
static std::int32_t stored_length(const track_info& opened, const track_info& stored)
{
    if (!is_counted_anew(opened, stored) || stored.fpcs2 <= 0 || stored.fpcs2 == opened.fpcs2)
        return stored.frames;
    const double length = static_cast<double>(stored.frames) * opened.fpcs2 / stored.fpcs2;
    // Hundredths of a frame a second are some frames after hours.
    const bool is_whole = std::abs(length - opened.frames) <= 1 + length / stored.fpcs2;
    return is_whole ? opened.frames : math::nearest(length);
}

// Nobody can have muted a layer that had no sound so far: the next source says whether it's heard.
static bool has_been_silent(track_info& layer)
{
    const bool is_open = layer.ffmpeg_source || layer.quicktime_source || layer.qivf_source ||
                         layer.shmem_source ||
                         (layer.source_type != ti_source_type::none && !needs_opening(layer.source_type));
    std::optional<bool>& has_sounded = layer.held.has_sounded;
    if (layer.has_audio())
        has_sounded = true;
    else if (is_open && !has_sounded)
        has_sounded = false;
    return has_sounded == false;
}

void track_info::open_source()
{
    if (source_type != ti_source_type::none) source_type_at_open = source_type;
    if (!needs_opening(source_type_at_open)) return;
    const bool was_silent = has_been_silent(*this);
    track_info opened = *this;
    if (!open_reader_source(opened, source_type_at_open, path, fpcs)) {
        note_failed_file();
        close_readers(); // or the old source would still be heard
        source_type = ti_source_type::none;
        return;
    }
    opened.begin = begin;
    opened.retime = retime;
    opened.sbegin_f = sbegin_f;
    opened.send_f = send_f;
    // The file may be another one than last time, or its frames were counted in another way.
    if (frames > 0 && opened.frames != frames) {
        const std::int32_t count = std::exchange(opened.frames, stored_length(opened, *this));
        // In the composition it takes the time that it took.
        if (opened.frames != frames) opened.retime *= static_cast<double>(frames) / opened.frames;
        opened.change_frames(count);
        // What earlier players didn't show would cover the next shot.
        if (is_counted_anew(opened, *this) && opened.out_point() > out_point())
            opened.set_out_point(out_point());
    }
    const size picture{std::exchange(opened.width, width), std::exchange(opened.height, height)};
    opened.set_source_size(picture.width, picture.height);
    opened.name = name;
    opened.alpha_type = alpha_type;
    opened.blend_type = blend_type;
    opened.visible = visible;
    if (!was_silent) opened.audible = audible;
    *this = std::move(opened);
}

ti_source_type track_info::stored_source_type() const
{
    const ti_source_type wanted = source_type_at_open;
    return source_type == ti_source_type::none && needs_opening(wanted) ? wanted : source_type;
}

void track_info::take_source(const track_info& other)
{
    if (this == &other) return;
    const bool was_r3d =
        is_r3d() || (source_type == ti_source_type::none && source_type_at_open == ti_source_type::r3d);
    if (has_been_silent(*this)) audible = other.audible;
    // Stills last as long as the movie they replace, and the other way round.
    if (frames == 1 && other.frames != 1) {
        const double pace = held.movie_retime.value_or(other.retime);
        const bool is_back = math::nearest(other.frames * pace) == length();
        if (!is_back) { // it hasn't stood in for this movie: the cuts aren't the movie's
            begin = timeline_in_point();
            sbegin_f = 0;
            send_f = 1;
        }
        retime = is_back ? pace : other.retime;
    } else if (frames > 1 && other.frames == 1) {
        held.movie_retime = retime;
        retime = length();
    } else {
        change_frames(other.frames);
    }

    frames = other.frames;
    fpcs = other.fpcs;
    fpcs2 = other.fpcs2;
    name = other.name;
    source_type = other.source_type;
    path = other.path;
    mask = other.mask;
    range = other.range;
    names = other.names;
    set_source_size(other.width, other.height);
    rtv_fields = other.rtv_fields;
    rtv_alpha = other.rtv_alpha;
    // How a camera's raw frames are developed belongs to the layer as long as it shows such frames.
    if (!(other.is_r3d() && was_r3d)) {
        rds = other.rds;
        rcs = other.rcs;
    }
    layer = other.layer;
    layers = other.layers;
    version = other.version;
    versions = other.versions;

    ffmpeg_source = other.ffmpeg_source;
    quicktime_source = other.quicktime_source;
    qivf_source = other.qivf_source;
    shmem_source = other.shmem_source;
    audio_clip = other.audio_clip;
    clipboard_image = other.clipboard_image;
    brush_image = other.brush_image;
    brush_frames = other.brush_frames;

    held.waveform_peaks.clear();
    source_changed();
    invalidate_images(); // the other layer's pictures have its own grading
    clear_direct_source();
    held.watcher.reset();
    held.frame_states.assign(other.held.frame_states.size(), frame_state_type::unknown);
}

// Whole shows move together with their compositions: as much of the old path as there is below the folder.
static std::string find_below(const std::string& folder, const std::string& old,
                              bool (&exists)(const std::string&))
{
    std::string found, below;
    for (std::string rest = old; !path_filename(rest).empty();
         rest = strip_trailing_separator(path_directory(rest))) {
        below = below.empty() ? path_filename(rest) : join_path(path_filename(rest), below);
        const std::string path = join_path(folder, below);
        if (exists(path)) found = path;
    }
    return found;
}

void track_info::relocate_source(const std::string& folder, bool force)
{
    const std::string old_path = path;
    if (source_type == ti_source_type::sequence) {
        if (!force && has_source_file(*this)) return;
        const std::string below = find_below(folder, strip_trailing_separator(path), is_directory);
        if (!names->empty() && is_regular_file(join_path(folder, names->front())))
            path = join_path(folder, {});
        else if (!below.empty())
            path = join_path(below, {});
    } else if (is_image_like(source_type) || source_type == ti_source_type::wave ||
               (source_type == ti_source_type::none && !path.starts_with("shm:/"))) {
        if (!force && has_source_file(*this)) return;
        const std::string beside = join_path(folder, path_filename(path));
        const std::string below = find_below(folder, path, is_regular_file);
        if (is_regular_file(beside))
            path = beside;
        else if (!below.empty())
            path = below;
    }
    if (path != old_path) {
        source_changed();
        clear_frame_states();
        find_versions();
    }
    if (source_type == ti_source_type::none) open_source();
}

bool track_info::embed_source()
{
    const std::string embedded_name = "[" + display_name() + "]";
    if (source_type == ti_source_type::image) {
        const auto picture = std::make_shared<img::image>();
        try {
            read_frame_file(*picture, frame_cache_key(0, cache_resolution_type::full, tf));
        } catch (const std::exception&) {
            report_current_exception(path);
            return false;
        }
        clipboard_image = picture;
        source_type = ti_source_type::clipboard_image;
        layer = {};
        layers.clear();
        version.clear();
        versions.clear();
        invalidate_images();
        clear_direct_source();
        clear_frame_states();
    } else if (source_type == ti_source_type::wave) {
        source_type = ti_source_type::embedded_audio; // its clip is in memory as it is
    } else {
        return false;
    }
    name = embedded_name;
    return true;
}

void track_info::detach_media()
{
    source_changed();
    release_media();
    close_readers();
    clear_frame_states();
}

void track_info::close_readers()
{
    if (has_audio()) held.has_sounded = true; // somebody may have muted it
    ffmpeg_source.reset();
    quicktime_source.reset();
    qivf_source.reset();
    shmem_source.reset();
    if (source_type != ti_source_type::embedded_audio) audio_clip.reset();
}
