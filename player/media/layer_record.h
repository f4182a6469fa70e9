#pragma once

#include "player/base/geometry.h"
#include "player/base/shared_value.h"
#include "player/formats/format.h"
#include "player/image/blend_types.h"
#include "player/image/image.h"
#include "player/image/text_style.h"
#include "player/image/transfer.h"
#include "player/media/cache_key.h"
#include "player/media/layer_types.h"

#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

class ffmpeg_context;
class qt_context;
class shmem_context;
class wave_context;
namespace img {
struct qivf_load_context;
}
struct awaited_frame;
struct composition_context;
struct file_look;
struct frame_request;

// What a layer learns of its files besides their pictures.
struct source_facts {
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::vector<img::layer> layers;
};

// What a layer is: all that a composition stores of it, under the same names, the readers behind it, and what
// follows from these alone.
//
// Threads that read frames for the layer get a copy of this and never see the pictures that the layer holds.
// What is added here is copied for each of them: it has to be small or shared.
struct layer_record {
    std::int32_t id = 0; // unique; a reference to layer 0 means none
    ti_source_type source_type = ti_source_type::none;
    ti_source_type source_type_at_open = ti_source_type::none; // what to try again after a failed open
    std::int32_t frames = 0;
    std::int32_t fpcs = 0;  // playback rate, frames per 100 seconds
    std::int32_t fpcs2 = 0; // the source's own
    std::string path;       // of a sequence: its folder, with the separator at the end
    std::string mask;
    std::string range;
    lib::shared_value<std::vector<std::string>> names; // a sequence's files inside `path`, one for each frame
    std::int32_t begin = 0;                            // timeline frame of source frame 0
    std::int16_t comparison_letter = -1;
    double retime = 1;   // timeline frames for each source frame
    double sbegin_f = 0; // in and out point as fractions of the length
    double send_f = 1;   // above 1 the layer repeats
    std::string name;
    math::point2<std::int32_t> pos;
    img::alpha_type alpha_type = img::alpha_type::pm;
    img::blend_type blend_type = img::blend_type::normal;
    bool visible = false;
    std::int32_t opacity = 100;
    bool invert_color = false;
    bool invert_alpha = false;

    std::int32_t alpha_source_id = 0;
    ::alpha_source_channel alpha_source_channel = ::alpha_source_channel::alpha;
    ::alpha_source_range alpha_source_range = ::alpha_source_range::none;
    bool alpha_source_invert = false;
    bool alpha_source_stretch = false;
    ::alpha_source_mode alpha_source_mode = ::alpha_source_mode::replace;
    ::alpha_source_channel alpha_source_channel2 = ::alpha_source_channel::alpha;

    img::transfer tf;
    bool auto_update = false; // show a frame anew when its file changes
    bool disable_cache = false;
    double aspect = 1;
    std::int32_t scale_x = 100;
    std::int32_t scale_y = 100;
    bool flip_x = false;
    bool flip_y = false;
    bool border = false;
    lib::color border_color{255, 59, 169, 161};
    bool crop = false;
    math::point2<std::int32_t> crop_xy; // the rectangle's centre
    math::point2<std::int32_t> crop_wh;

    // The panel edits the three channels (the two scales) together.
    bool lift_linked = true;
    bool gamma_linked = true;
    bool gain_linked = true;
    bool exposure_linked = true;
    bool brightness_linked = true;
    bool contrast_linked = true;
    bool hue_linked = true;
    bool saturation_linked = true;
    bool uniform_scale = true;

    std::int32_t width = 0; // of the source, in pixels
    std::int32_t height = 0;
    bool rtv_fields = false;
    bool rtv_alpha = false;
    r3d_decode_size rds = r3d_decode_size::half;
    r3d_color_settings rcs;
    std::string vdev;
    color_key ck_primary;
    color_key ck_secondary;
    std::int32_t fade_in = 0;
    std::int32_t fade_out = 0;
    std::int32_t blur_radius = 0;

    img::layer layer; // which layer of a file that holds several
    std::vector<img::layer> layers;
    std::string version;
    std::vector<std::string> versions;
    target_view_type target_view = target_view_type::both;
    bool safe_area = false;
    channel_view channels = channel_view::rgb;
    std::int32_t group_id = 0;
    bool audible = false;
    std::int32_t volume = 100;
    std::string default_name;
    std::u16string text;
    text_style text_attr;

    // Readers that stay open while any copy of the layer lives.
    std::shared_ptr<ffmpeg_context> ffmpeg_source;
    std::shared_ptr<qt_context> quicktime_source;
    std::shared_ptr<const img::qivf_load_context> qivf_source;
    std::shared_ptr<shmem_context> shmem_source;
    std::shared_ptr<wave_context> audio_clip;

    // Pictures that no file holds.
    std::shared_ptr<const img::image> clipboard_image;
    lib::shared_value<img::image> brush_image;
    std::map<std::int32_t, lib::shared_value<img::image>> brush_frames; // by source frame

    // What follows from `tf`; update_transfers() makes them.
    img::transfer transfer_no_cc;  // bypassed: what colour keys see
    img::transfer transfer_no_lut; // without table and colour space: what follows the keys

    // --- Kinds (layer_record.cpp)

    bool has_audio() const { return audio_clip != nullptr; }
    bool has_video() const;
    bool is_brush_or_text() const;
    bool has_settable_size() const;
    bool has_single_frame_source() const { return is_single_image(source_type); }
    bool is_r3d() const { return source_type == ti_source_type::r3d; }
    bool has_color_keys() const { return ck_primary.enabled || ck_secondary.enabled; }

    // Files with pictures, live or pasted ones; not what the layer paints or writes itself.
    bool is_image_source() const;

    // --- Time (track_timing.cpp). Points count from `begin`, out points name the first frame after.

    std::int32_t length() const; // of one cycle, in timeline frames; at least 1
    std::int32_t in_point() const;
    std::int32_t out_point() const;
    std::int32_t timeline_in_point() const;
    std::int32_t timeline_out_point() const;
    std::int32_t loop_count() const;
    std::int32_t timeline_end() const; // of the last cycle
    // The source position shown at a time; -1 outside the layer.
    double source_frame_at(double time) const;
    std::int32_t source_frame_index_at(double time) const;
    std::int32_t current_source_frame(const composition_context& at) const;
    double to_timeline(std::int32_t source_frame) const { return begin + source_frame * retime; }

    void set_retime_factor(double factor);
    // These return the resulting out point.
    std::int32_t set_in_point(double frame);
    std::int32_t set_timeline_in_point(double frame);
    std::int32_t set_out_point(double frame);
    std::int32_t set_timeline_out_point(double frame);
    std::int32_t set_in_out_points(double in, double out);
    void reset_in_point() { sbegin_f = 0; }
    void snap_out_point_to_cycles();
    void set_loop_count(std::int32_t cycles);
    void set_length(std::int32_t length_in_frames); // of a layer that shows one picture

    // A value with the layer's fades applied; 0 outside the layer.
    std::int32_t faded_value(double time, std::int32_t value) const;
    std::int32_t opacity_at(double time) const { return faded_value(time, opacity); }
    std::int32_t volume_at(double time) const { return faded_value(time, volume); }

    // --- Sound (track_audio.cpp)

    // What the layer sounds like from a time of the composition on, as 16-bit stereo at 48 kHz; beyond its
    // sound there is silence. False, and nothing written, for a layer without any. `fpcs` is the
    // composition's rate, and `speed` 1 unless time passes faster or slower. With `wait` it waits for what is
    // still loading, as saving has to.
    bool read_audio(double time, std::int32_t composition_fpcs, double speed, std::span<std::int16_t> samples,
                    bool wait) const;
    // The highest of some samples at a source position, as 0 to 32767: for drawing waveforms.
    int peak_level_at(double source_position) const;
    double audio_load_progress() const; // 1: all of it is there

    // --- Names of frames (track_names.cpp)

    // A file's path, or that of a reader's movie with the frame's marker; empty for other kinds.
    std::string frame_source_name(std::int32_t source_frame) const;
    std::vector<std::string> frame_source_names() const; // of all frames
    // What the layer shows where a user asks for a file: the first one of a sequence.
    std::string source_file() const;
    // The file behind the picture at a time.
    std::string frame_path(double time, bool hide_shared_memory) const;
    // What to call the frame at a time when it is saved, without an extension.
    std::string frame_export_stem(double time) const;
    // The digits at the end of the current file's name; empty for movies.
    std::string file_frame_number(const composition_context& at) const;
    // The name with the chosen layer of the file, and with all that the track area shows.
    std::string display_name() const;
    std::u16string label_at(double time) const;

    // --- Reading (track_reading.cpp). Any thread may ask.

    // Reads a whole frame, past the cache; false when the layer's reader has none. Throws as the file's
    // format does.
    bool read_frame(std::int32_t source_frame, const cache_key& key, img::image& out) const;
    // Tells the movie that is open from others that the path led to, or leads to now; 0 for other layers.
    std::uint64_t movie_stamp() const;
    // What the frame cache files a source frame under, as `colors` shows it.
    cache_key frame_cache_key(std::int32_t source_frame, cache_resolution_type resolution,
                              const img::transfer& colors) const;
    bool can_preload() const;
    // Brings one source frame into the cache; what the preload threads do.
    std::shared_ptr<const img::image> preload_frame(std::int32_t source_frame,
                                                    cache_resolution_type resolution) const;
    // The size and the image layers of the first file that can be read; a size of 0 when there is none. What
    // fails isn't reported before it is shown.
    source_facts read_facts() const;
    // The chosen image layer among those of other files, where it may have another number; null without it.
    const img::layer* chosen_among(const std::vector<img::layer>& others) const;
    // What they do with requests.
    void read_request(frame_request& frame, bool check_stale = false) const;
    void read_if_newer(file_look& look) const;
    // False after the layer got another source: the window doesn't need the frame any more.
    bool still_shows(const awaited_frame& frame) const;

  protected:
    // Keys see the colours as they come; the grading follows them.
    const img::transfer& load_transfer() const { return has_color_keys() ? transfer_no_cc : tf; }
    // False when that fails, which has been reported.
    bool decode(std::int32_t source_frame, const cache_key& key, img::image& out) const;
};
