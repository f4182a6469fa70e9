#pragma once

#include "player/base/geometry.h"
#include "player/base/shared_value.h"
#include "player/formats/format.h"
#include "player/image/blend_types.h"
#include "player/image/image.h"
#include "player/image/image_fp.h"
#include "player/image/text_style.h"
#include "player/image/transfer.h"
#include "player/media/cache_key.h"
#include "player/media/layer_types.h"

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

namespace jiv {
class state;
}
class ffmpeg_context;
class qt_context;
class shmem_context;
class wave_context;
class directory_watcher;
struct qivf_load_context;

// What a layer needs to know of the composition that shows it.
struct composition_context {
    const jiv::state* state = nullptr; // for the variables of text layers
    double time = 0;
    std::int32_t fpcs = 2500;
    cache_resolution_type resolution = cache_resolution_type::full;
    bool caching_disabled = false;
};

// One layer of the composition: where its frames come from, when and where they show, and how they are
// graded.
//
// The members are plain data under the names by which compositions store them; whoever changes `tf` calls
// update_transfers() afterwards. A copy is the same layer (it keeps the id): pictures, names and readers are
// shared with it, painted canvases too until one side paints.
//
// The operations are spread over files by concern: track_timing, track_names, track_geometry, track_frames
// ...
struct track_info {
    std::int32_t id; // unique; a reference to layer 0 means none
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
    std::int64_t directshow_frame_step = 0;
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
    std::shared_ptr<qivf_load_context> qivf_source;
    std::shared_ptr<shmem_context> shmem_source;
    std::shared_ptr<wave_context> audio_clip;

    // Pictures that no file holds.
    std::shared_ptr<const img::image> clipboard_image;
    lib::shared_value<img::image> brush_image;
    std::map<std::int32_t, lib::shared_value<img::image>> brush_frames; // by source frame

    // What follows is the state of a run and never stored.

    img::transfer transfer_no_cc;  // `tf` bypassed: what colour keys see
    img::transfer transfer_no_lut; // `tf` without table and colour space: what follows the keys

    // The picture last asked for. A picture that comes straight from the cache is shared with it and must not
    // be changed, nor reused for another frame.
    std::shared_ptr<const img::image> current_image;
    bool current_is_cached = false;
    std::int64_t last_check_time = 0;
    std::int32_t image_generation = 0; // grows with every load
    std::shared_ptr<img::image> spare_image;
    std::shared_ptr<const img::image_fp> current_image_fp; // never the cache's
    std::int64_t last_check_time_fp = 0;
    std::int32_t image_fp_generation = 0; // the image_generation that current_image_fp was made from
    std::shared_ptr<img::image_fp> spare_image_fp;
    std::u16string rendered_text;

    std::vector<frame_state_type> frame_states; // one for each source frame
    std::vector<std::int16_t> waveform_peaks;   // -1: not computed
    double waveform_loaded = -1;
    std::shared_ptr<directory_watcher> watcher;
    std::shared_ptr<img::image> direct_source_image; // decoded without the cache
    cache_key direct_source_key;

    track_info();
    track_info(const track_info&) = default;
    track_info(track_info&&) noexcept = default;
    track_info& operator=(const track_info&) = default;
    track_info& operator=(track_info&&) noexcept = default;

    // --- The record (track_info.cpp)

    // A fresh id, as for a duplicate.
    void take_new_id();
    // Ids given out from now on are above this one.
    static void reserve_id(std::int32_t id);
    void update_transfers();
    // Drops images and the folder watch; readers stay open, since copies read through them.
    void release_media();
    void clear_frame_states();
    void clear_direct_source();
    // Lets go of the picture; its memory serves the next load when nobody else can see it.
    void invalidate_image();
    void invalidate_image_fp();
    void invalidate_images();
    // The same for layers whose frames come out of the cache.
    void invalidate_source_images();

    bool has_audio() const { return audio_clip != nullptr; }
    bool has_video() const;
    bool is_brush_or_text() const;
    bool has_settable_size() const;
    bool has_single_frame_source() const { return is_single_image(source_type); }
    bool is_r3d() const { return source_type == ti_source_type::r3d; }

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

    // --- Names of frames (track_names.cpp)

    // A file's path, or that of a reader's movie with the frame's marker; empty for other kinds.
    std::string frame_source_name(std::int32_t source_frame) const;

    // --- Reading (track_reading.cpp)

    // Reads a frame through the layer's reader; false when that has none. Any thread may ask.
    bool read_source_frame(std::int32_t source_frame, img::image& out) const;

    // --- Frames ahead of time (track_preload.cpp)

    // What the frame cache files a source frame under, as `colors` shows it.
    cache_key frame_cache_key(std::int32_t source_frame, cache_resolution_type resolution,
                              const img::transfer& colors) const;
    // Queues the timeline frames first .. end - 1 for the preload threads. `parallel` lets all of them work
    // on this layer at once.
    void request_preload(bool caching_off, std::int32_t first, std::int32_t end, bool parallel) const;
    void cancel_preload() const;
    // Brings one source frame into the cache; what the preload threads do.
    void preload_frame(std::int32_t source_frame, cache_resolution_type resolution) const;

    // --- Place (track_geometry.cpp)

    struct size {
        std::int32_t width = 0;
        std::int32_t height = 0;
        friend bool operator==(const size&, const size&) = default;
    };
    struct factors { // image pixels to view pixels: nx / dx and ny / dy
        std::int64_t nx = 1000;
        std::int64_t dx = 1000;
        std::int64_t ny = 1000;
        std::int64_t dy = 1000;
    };
    struct box { // right and bottom are exclusive
        std::int32_t left = 0;
        std::int32_t top = 0;
        std::int32_t right = 0;
        std::int32_t bottom = 0;
        friend bool operator==(const box&, const box&) = default;
    };
    size scaled_size(double zoom_x, double zoom_y, cache_resolution_type resolution, bool caching_off) const;
    factors scale_factors(double zoom_x, double zoom_y, cache_resolution_type resolution,
                          bool caching_off) const;
    box crop_rect() const; // relative to the layer's centre
    box bounds(cache_resolution_type resolution, bool caching_off) const;
};
