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
#include <string_view>
#include <vector>

namespace jiv {
class state;
}
class ffmpeg_context;
class qt_context;
class shmem_context;
class wave_context;
class folder_watch;
struct qivf_load_context;

// What a layer needs to know of the composition that shows it.
struct composition_context {
    const jiv::state* state = nullptr; // for the variables of text layers
    double time = 0;
    std::int32_t fpcs = 2500;
    cache_resolution_type resolution = cache_resolution_type::full;
    bool caching_disabled = false;
};

// Replaces the variables in a layer's text. Set by those who know the fields; until then texts stay as they
// are.
inline std::u16string (*expand_text_variables_hook)(const std::u16string& text,
                                                    const composition_context& at) = nullptr;

// What a held picture shows. Any other wish means another picture.
struct shown_source {
    std::string name; // as frame_source_name gives it
    std::int32_t frame = -1;
    cache_resolution_type resolution = cache_resolution_type::full;
    friend bool operator==(const shown_source&, const shown_source&) = default;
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
    shown_source current_source;
    std::int64_t last_check_time = 0;  // when its file was last looked at, on platform::clock_ms
    std::int32_t image_generation = 0; // grows with every load
    std::shared_ptr<img::image> spare_image;
    std::shared_ptr<const img::image_fp> current_image_fp; // never the cache's
    shown_source current_source_fp;
    std::int64_t last_check_time_fp = 0;
    std::int32_t image_fp_generation = 0; // the image_generation that current_image_fp was made from
    std::shared_ptr<img::image_fp> spare_image_fp;
    std::u16string rendered_text;
    std::int32_t failed_frame = -1; // the last one that couldn't be read, and when
    std::int64_t failed_time = 0;

    std::vector<frame_state_type> frame_states; // one for each source frame
    std::vector<std::int16_t> waveform_peaks;   // -1: not computed
    double waveform_loaded = -1;
    std::shared_ptr<folder_watch> watcher;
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

    // --- Pictures (track_frames.cpp, track_frames_fp.cpp)

    // A source frame as the layer shows it: graded, keyed, with the channels chosen. At a smaller cache
    // resolution it is smaller too. Null when there is none; what fails has been reported. The picture holds
    // until the layer is asked for another one or changes.
    const img::image* load_frame(std::int32_t source_frame, const composition_context& at);
    const img::image_fp* load_frame_fp(std::int32_t source_frame, const composition_context& at);
    // The same for the frame under a position of the timeline.
    const img::image* frame_image_at(const composition_context& at);
    const img::image_fp* frame_image_fp_at(const composition_context& at);

    // --- What the current frame's file says (track_attributes.cpp). These read no pixels that are in memory
    // already.

    // Null when there is no frame or the layer makes its pictures itself.
    std::shared_ptr<const img::frame_source> frame_attributes(const composition_context& at) const;
    std::int32_t embedded_frame_number(const composition_context& at) const; // -1: none
    std::map<std::string, std::string> frame_metadata(const composition_context& at) const;
    img::timecode frame_timecode(const composition_context& at) const;
    img::timecode frame_timecode2(const composition_context& at) const;
    img::keycode frame_keycode(const composition_context& at) const;
    std::int32_t image_width(const composition_context& at) const;
    std::int32_t image_height(const composition_context& at) const;
    // The size of the picture that the layer holds, in pixels of its source; half the width for two views
    // side by side.
    std::int32_t source_width(cache_resolution_type resolution, bool caching_off) const;
    std::int32_t source_height(cache_resolution_type resolution, bool caching_off) const;

    struct encoding {
        bool is_log = false;
        bool is_integer = true;
        friend bool operator==(const encoding&, const encoding&) = default;
    };
    encoding source_encoding() const; // a guess by the kind of file

    // --- Sources (track_sources.cpp; source_opening.h has the openers)

    // Opens a movie or a sound again, for example after a composition was read; other kinds need no opening.
    // Time, place and name of the layer stay. On failure its kind is none until a later call succeeds.
    void open_source();
    // Shows what another layer shows, for about as long as before. Place, grading and time stay.
    void take_source(const track_info& other);
    // Looks in a folder for the layer's files and takes them from there. Without `force` only when they are
    // missing. A source that had failed to open is tried again.
    void relocate_source(const std::string& folder, bool force);
    // Closes readers and drops every picture that can be made again, for a deleted layer that undo keeps.
    void detach_media();

    // --- Versions of the source (track_versions.cpp; source_versions.h tells what a version is)

    void find_versions();
    bool set_version(const std::string& wanted); // one of `versions`; false when nothing changed
    void next_version();                         // these two go round
    void previous_version();
    // Shows the next or previous image file of the folder instead. An alpha channel that the layer would
    // ignore gets the default type.
    void step_image(bool backwards, const composition_context& at, img::alpha_type default_alpha_type);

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
    // Keeps the frame at a time in the cache for longer. Loads nothing.
    void touch_cached_frame(double time, cache_resolution_type resolution) const;

    // --- Whether frames are in memory, and when to read them again (track_cache.cpp)

    frame_state_type frame_state(std::int32_t source_frame, cache_resolution_type resolution);
    // The same for the whole layer. `unknown` says that each frame has a state of its own.
    frame_state_type cache_state(cache_resolution_type resolution);
    // The cache has dropped a frame of this name or got one: ask it again.
    void forget_cached_frame(const std::string& name);

    void reload_frame_file(double time);
    void reload_files(); // those that have changed
    // Forgets all that was made from the layer's source.
    void invalidate_all();

    // Watches a sequence's folder for new files, or stops that. Sequences opened with a list of frames have
    // none.
    void toggle_directory_watch();
    void stop_directory_watch() { watcher.reset(); }
    bool directory_changed(); // once for every change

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

  private:
    struct picture_facts {
        std::shared_ptr<const img::frame_source> source;
        std::int32_t width = 0;
        std::int32_t height = 0;
    };
    picture_facts current_picture(const composition_context& at) const;

    bool has_color_keys() const { return ck_primary.enabled || ck_secondary.enabled; }
    // Keys see the colours as they come; the grading follows them.
    const img::transfer& load_transfer() const { return has_color_keys() ? transfer_no_cc : tf; }
    bool reads_directly(const composition_context& at) const { return at.caching_disabled || disable_cache; }
    shown_source wanted_source(std::int32_t source_frame, const composition_context& at) const;
    static bool file_is_newer(const img::frame_source& held);
    bool file_has_changed(const img::frame_source& held, std::int64_t& last_check) const;
    bool failed_lately(std::int32_t source_frame) const;
    void note_result(std::int32_t source_frame, bool found);
    // The decoded frame, read past the cache; null when that fails.
    std::shared_ptr<const img::image> read_directly(std::int32_t source_frame);

    void list_image_layers();

    void load_stored_frame(std::int32_t source_frame, const composition_context& at);
    void show_image(const img::image& decoded);
    void show_adjustment();
    void render_brush_frame(std::int32_t source_frame);
    void render_text_frame(const composition_context& at);
    void apply_color_keys();
    std::shared_ptr<img::image> take_spare_image();

    void load_stored_frame_fp(std::int32_t source_frame, const composition_context& at);
    void show_image_fp(const img::image& decoded);
    void show_adjustment_fp();
    void convert_current_image();
    void apply_color_keys_fp();
    std::shared_ptr<img::image_fp> take_spare_image_fp();
};

// The number at the end of a file's name, with its zeros and without the extension; empty when there is none.
std::string trailing_digits(std::string_view path);
