#pragma once

#include "player/media/held_media.h"
#include "player/media/layer_record.h"

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace jiv {
class state;
}
struct frame_request;

// What a look at a layer's files has found.
struct newer_files {
    std::vector<std::string> names;     // a sequence's; empty when they weren't listed
    std::optional<layer_record> before; // once it shows another version: the layer with the last one
};

// What a layer needs to know of the composition that shows it.
struct composition_context {
    const jiv::state* state = nullptr; // for the variables of text layers
    double time = 0;
    std::int32_t fpcs = 2500;
    cache_resolution_type resolution = cache_resolution_type::full;
    bool caching_disabled = false;
    bool from_memory = false; // a frame that would have to be read is none: await_frame() brings it
};

// Replaces the variables in a layer's text. player/fields sets it; until then texts stay as they are.
inline std::u16string (*expand_text_variables_hook)(const std::u16string& text,
                                                    const composition_context& at) = nullptr;

// One layer of the composition: where its frames come from, when and where they show, and how they are
// graded.
//
// What it is stands in its record as plain data, with all that can be asked of that alone: time, sound, names
// and reading. After a change of `tf`, call refresh_processing().
// A copy is the same layer (it keeps the id): pictures, names and readers are shared with it, painted
// canvases too until one side paints.
//
// The operations are spread over files by concern: track_timing, track_names, track_geometry, track_frames
// ...
struct track_info : layer_record {
    held_media held;

    track_info();
    // The same layer without what it holds.
    explicit track_info(const layer_record& record) : layer_record(record) {}
    track_info(const track_info&) = default;
    track_info(track_info&&) noexcept = default;
    track_info& operator=(const track_info&) = default;
    track_info& operator=(track_info&&) noexcept = default;

    // --- The record (track_info.cpp)

    // A fresh id, as for a duplicate.
    void renew_id();
    // Ids given out from now on are above this one.
    static void reserve_id(std::int32_t id);
    void update_transfers();
    // Drops images and the folder watch; readers stay open, since copies read through them.
    void release_media();
    void clear_frame_states();
    void clear_direct_source();
    // Lets go of the pictures. Their memory serves the next ones unless a copy of the layer holds it.
    void invalidate_images();
    // The same for layers whose frames come out of the cache.
    void invalidate_source_images();

    // After a composition's reader has filled the members (track_validation.cpp): no number is beyond what
    // the rest of the program counts on, and what follows from the members is made anew.
    void finish_reading();

    // --- Settings that have consequences (track_settings.cpp). All others are assigned.

    void set_name(const std::string& new_name); // an empty one brings back the first
    void set_pixel_aspect(double value);
    void set_scale_x(std::int32_t percent) { scale_x = percent < 1 ? 1 : percent; }
    void set_scale_y(std::int32_t percent) { scale_y = percent < 1 ? 1 : percent; }
    bool update_uniform_scale() { return uniform_scale = scale_x == scale_y; }
    void set_width(std::int32_t pixels); // these are for layers whose size can be set
    void set_height(std::int32_t pixels);
    void set_dimensions(std::int32_t pixels_x, std::int32_t pixels_y)
    {
        set_width(pixels_x);
        set_height(pixels_y);
    }
    void toggle_difference_blend(); // other blend types stay
    void expect_alpha();            // before a key or another layer gives an opaque picture its first one
    void toggle_visible() { visible = !visible; }
    void set_image_channels(channel_view view);
    void set_disable_caching(bool disable);
    void toggle_disable_caching() { set_disable_caching(!disable_cache); }

    // Which layer of the file is shown. One that the file doesn't have changes nothing; -1 and an empty name
    // stand for the file's own picture.
    void select_image_layer(const img::layer& wanted);
    void select_image_layer_index(std::int32_t index);
    void select_image_layer_name(const std::string& wanted);

    void set_text(const std::u16string& new_text);
    void set_text_style(const text_style& style);
    void set_text_font(const std::string& family) { change_text(text_attr.font, family); }
    void set_text_size(std::int32_t pixels) { change_text(text_attr.size, pixels < 6 ? 6 : pixels); }
    void set_text_bold(bool on) { change_text(text_attr.bold, on); }
    void set_text_italic(bool on) { change_text(text_attr.italic, on); }
    void set_text_color(lib::color color) { change_text(text_attr.color, color); }
    void set_text_outline_color(lib::color color) { change_text(text_attr.outline_color, color); }
    void set_text_shadow_color(lib::color color) { change_text(text_attr.shadow_color, color); }
    void set_text_align_x(std::int32_t align) { change_text(text_attr.align_x, align); }
    void set_text_align_y(std::int32_t align) { change_text(text_attr.align_y, align); }
    void set_has_text_back_color(bool on) { change_text(text_attr.has_back_color, on); }
    void set_text_back_color(lib::color color) { change_text(text_attr.back_color, color); }
    void set_text_back_cover_layer(bool on) { change_text(text_attr.back_cover_layer, on); }
    std::int32_t needed_text_height(const composition_context& at) const; // for all of its lines

    void set_r3d_color_space(std::int32_t value) { set_r3d_setting(&r3d_color_settings::color_space, value); }
    void set_r3d_flut(std::int32_t value) { set_r3d_setting(&r3d_color_settings::compensation, value); }
    void set_r3d_gamma_curve(std::int32_t value) { set_r3d_setting(&r3d_color_settings::gamma_curve, value); }
    void set_r3d_iso(std::int32_t value) { set_r3d_setting(&r3d_color_settings::iso, value); }
    void set_r3d_kelvin(std::int32_t value) { set_r3d_setting(&r3d_color_settings::kelvin, value); }
    void set_r3d_tint(std::int32_t value) { set_r3d_setting(&r3d_color_settings::tint, value); }
    void set_r3d_track(std::int32_t value) { set_r3d_setting(&r3d_color_settings::video_track, value); }

    // --- Colour correction (track_colors.cpp). Triples hold what users see, such as stops or percent. Single
    // channels are set as `tf` stores them: 0 blue, 1 green, 2 red, -1 all; update the link afterwards, which
    // tells whether the three are equal.

    // A setting that each channel has for itself: how it is stored, and what users see of it.
    struct color_setting {
        const char* name; // of its field
        int (img::transfer::*get)(int channel) const;
        void (img::transfer::*set)(int channel, int value);
        bool track_info::*linked;
        std::int32_t (*stored)(double shown);
        double (*shown)(int stored);

        double usual() const { return shown((img::transfer().*get)(0)); }
    };
    // All of them, in the order in which command files have them.
    static std::span<const color_setting* const> color_settings();
    split_cc_value color_values(const color_setting& setting) const;

    split_cc_value lift_rgb() const { return color_values(lift_setting); }
    split_cc_value inverse_gamma_rgb() const { return color_values(gamma_setting); }
    split_cc_value gain_rgb() const { return color_values(gain_setting); }
    split_cc_value exposure_rgb() const { return color_values(exposure_setting); }
    split_cc_value brightness_rgb() const { return color_values(brightness_setting); }
    split_cc_value contrast_rgb() const { return color_values(contrast_setting); }
    split_cc_value hue_rgb() const { return color_values(hue_setting); }
    split_cc_value saturation_rgb() const { return color_values(saturation_setting); }

    void set_lift_rgb(const split_cc_value& value) { set_color_values(lift_setting, value); }
    void set_gamma_rgb(const split_cc_value& value) { set_color_values(gamma_setting, value); }
    void set_gain_rgb(const split_cc_value& value) { set_color_values(gain_setting, value); }
    void set_exposure_rgb(const split_cc_value& value) { set_color_values(exposure_setting, value); }
    void set_brightness_rgb(const split_cc_value& value) { set_color_values(brightness_setting, value); }
    void set_contrast_rgb(const split_cc_value& value) { set_color_values(contrast_setting, value); }
    void set_hue_rgb(const split_cc_value& value) { set_color_values(hue_setting, value); }
    void set_saturation_rgb(const split_cc_value& value) { set_color_values(saturation_setting, value); }

    void set_lift_channel(int channel, int stored) { set_color_channel(lift_setting, channel, stored); }
    void set_gamma_channel(int channel, int stored) { set_color_channel(gamma_setting, channel, stored); }
    void set_gain_channel(int channel, int stored) { set_color_channel(gain_setting, channel, stored); }
    void set_exposure_channel(int channel, int stored)
    {
        set_color_channel(exposure_setting, channel, stored);
    }
    void set_brightness_channel(int channel, int stored)
    {
        set_color_channel(brightness_setting, channel, stored);
    }
    void set_contrast_channel(int channel, int stored)
    {
        set_color_channel(contrast_setting, channel, stored);
    }
    void set_hue_channel(int channel, int stored) { set_color_channel(hue_setting, channel, stored); }
    void set_saturation_channel(int channel, int stored)
    {
        set_color_channel(saturation_setting, channel, stored);
    }

    bool update_lift_linked() { return update_linked(lift_setting); }
    bool update_gamma_linked() { return update_linked(gamma_setting); }

    void set_color_space(img::transfer::color_space_type space);
    void set_disable_cc(bool disable);
    void toggle_disable_cc() { set_disable_cc(!tf.disable_cc()); }
    void set_soft_clip(std::int32_t value);
    void set_temperature(std::int32_t kelvin);
    void set_lookup_table(const std::string& table_name, const img::lookup_table& table);
    void clear_lookup_table();
    // After `tf` was assigned.
    void refresh_processing();

    // --- Painting (track_brush.cpp)

    bool can_be_painted() const;
    bool is_brush_at(double time) const;
    bool has_brush_image_at(double time) const;
    // The canvas to paint on, made when there is none yet; null for other layers. Call note_painted_rows()
    // after painting.
    img::image* brush_image_at(double time);
    void note_painted_rows(std::int32_t top, std::int32_t bottom);
    void note_shown_painting();          // as it is now
    void erase_brush_frame(double time); // of a sequence
    // Lasts from one time to another: with the only picture, or with as many empty frames as a painted
    // sequence needs. Other layers can't.
    bool can_cover() const;
    void cover(std::int32_t first, std::int32_t end);
    // The canvas of a source frame, shared with the layer until the user paints; empty where a sequence has
    // none.
    lib::shared_value<img::image> painting(std::int32_t source_frame) const;
    void set_painting(std::int32_t source_frame, const lib::shared_value<img::image>& canvas);

    // --- Pictures (track_frames.cpp; track_generated.cpp has those that layers make themselves)

    // A source frame as the layer shows it: graded, keyed, with the channels chosen. At a smaller cache
    // resolution it is smaller too. Null when there is none; what fails has been reported. The picture holds
    // until the layer is asked for another frame or changes.
    const img::image* load_frame(std::int32_t source_frame, const composition_context& at);
    const img::image_fp* load_frame_fp(std::int32_t source_frame, const composition_context& at);
    // A source frame as its file has it, for callers that only ask for its size, its alpha or its faults.
    const img::image* load_decoded_frame(std::int32_t source_frame, const composition_context& at);
    // The first two for the frame under a position of the timeline.
    const img::image* frame_image_at(const composition_context& at);
    const img::image_fp* frame_image_fp_at(const composition_context& at);
    // The frame as it was decoded, for callers that apply `tf` themselves, a few rows at a time. Null too for
    // a layer whose picture takes more than that: the functions above have all of them.
    const img::image* decoded_frame_at(const composition_context& at);

    // --- What the current frame's file says (track_attributes.cpp). These read no pixels that are in memory
    // already.

    // Null when there is no frame or the layer makes its pictures itself.
    std::shared_ptr<const img::frame_source> frame_attributes(const composition_context& at) const;
    std::int32_t embedded_frame_number(const composition_context& at) const; // -1: none
    std::map<std::string, std::string> frame_metadata(const composition_context& at) const;
    img::timecode frame_timecode(const composition_context& at) const;
    img::timecode frame_timecode2(const composition_context& at) const;
    img::keycode frame_keycode(const composition_context& at) const;
    // Whether the layer's picture has no alpha channel, or one that hides nothing. False without a picture.
    bool has_opaque_source() const;
    std::int32_t image_width(const composition_context& at) const;
    std::int32_t image_height(const composition_context& at) const;
    // The whole size, also while frames are cached smaller; half the width for two views side by side.
    std::int32_t source_width() const;
    std::int32_t source_height() const;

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
    // For a source that has got other frames (track_timing.cpp): `count` in all, of which so many stand
    // before the one that was the first; below 0 when that and others are gone. Each frame stays at its time.
    // So do points that cut the source; others follow its ends.
    void change_frames(std::int32_t count, std::int64_t ahead = 0);
    // Shows what another layer shows. Place, grading and time stay, and so do cuts, as with change_frames();
    // only a still and a film take each other's length.
    void take_source(const track_info& other);
    // Looks in a folder for the layer's files and takes them from there. Without `force` only when they are
    // missing. A source that had failed to open is tried again.
    void relocate_source(const std::string& folder, bool force);
    // Takes the file's picture or sound into the composition. False when the file can't be read.
    bool embed_source();
    // Closes readers and drops every picture that can be made again, for a deleted layer that undo keeps.
    void detach_media();
    // The kind to write into a composition: a movie that can't be opened now may be back tomorrow.
    ti_source_type stored_source_type() const;

    // --- Versions of the source (track_versions.cpp; source_versions.h tells what a version is)

    void find_versions();
    // One of `versions`, by value: those are listed anew meanwhile. False when nothing changed. Size and
    // frames of the new files come as with look_for_files().
    bool set_version(std::string wanted);
    void next_version(); // these two go round
    void previous_version();
    // Shows the next or previous image file of the folder instead. An alpha channel that the layer would
    // ignore gets the default type.
    void step_image(bool backwards, const composition_context& at, img::alpha_type default_alpha_type);

    // --- Frames ahead of time (track_preload.cpp)

    // Queues the timeline frames first .. end - 1 for the preload threads. `parallel` lets all of them work
    // on this layer at once.
    // Frames last used before `makes_go`, on frame_use_time(), make room for these.
    void request_preload(bool caching_off, std::int32_t first, std::int32_t end, bool parallel,
                         std::uint64_t makes_go = 0) const;
    void cancel_preload() const;
    // Keeps the frame at a time in the cache for longer. Loads nothing.
    void touch_cached_frame(double time, cache_resolution_type resolution) const;
    // Whether a preload thread could still do something for the frame at a time.
    bool needs_preload(double time, cache_resolution_type resolution) const;

    // --- Frames for the window, which never waits for a disk (track_waiting.cpp)

    // What has to be in memory for load_frame_fp() to show the frame. If that hasn't arrived yet,
    // start_reading() it. Null when the layer shows the frame already, or there is none. Asking also
    // has the layer look from time to time whether the file that it shows has changed.
    std::shared_ptr<awaited_frame> await_frame(std::int32_t source_frame, const composition_context& at);
    void start_reading(const std::shared_ptr<awaited_frame>& frame) const;
    // Once it has arrived, before it's shown.
    void take_awaited_frame(const awaited_frame& frame);
    // To be called when frames get other names or keys: what is on its way is of no use any more.
    void source_changed();
    // Why a frame that was asked for can't be shown, as the command line says it; empty for others.
    std::string frame_fault(std::int32_t source_frame) const;

    // --- Whether frames are in memory, and when to read them again (track_cache.cpp)

    frame_state_type frame_state(std::int32_t source_frame, cache_resolution_type resolution);
    // The same for the whole layer. `unknown` says that each frame has a state of its own.
    frame_state_type cache_state(cache_resolution_type resolution);
    // The cache has dropped a frame of this name or got one: ask it again.
    void forget_cached_frame(const std::string& name);

    void reload_frame_file(double time);
    void reload_forgotten_file(const std::string& forgotten); // if the layer shows it
    // Has files read again that have changed. In a window a thread finds out which, and take_files() has to
    // be called until then.
    void reload_files();
    void look_for_files(); // the same, and lists a sequence's folder
    // The same for a layer that has got other files. `before` is the layer with the last ones.
    void look_at_other_files(const layer_record& before);
    bool has_news() const; // for take_files() and take_newer_movie()
    // Once after files were looked for or a watched folder has changed.
    std::optional<newer_files> take_files();
    // Without a window, nobody waits for the first picture to tell the size of a composition's layer.
    void learn_stored_size();
    // A movie that was exported anew, once after it was looked for; one that was written over is looked for
    // by this. Frames keep their places as far as there still are any.
    bool take_newer_movie();
    // Forgets all that was made from the layer's source.
    void invalidate_all();

    // Watches a sequence's folder for new files, or stops that. Sequences opened with a list of frames have
    // none.
    void toggle_directory_watch();
    void stop_directory_watch() { held.watcher.reset(); }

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
    size scaled_size(double zoom_x, double zoom_y) const;
    factors scale_factors(double zoom_x, double zoom_y) const;
    box crop_rect() const; // relative to the layer's centre
    box bounds() const;

    void note_usage() const; // for the usage report (track_usage.cpp)

  private:
    void start_files_look(files_look_type type);
    void take_facts(const source_facts& facts);
    void set_source_size(std::int32_t pixels_x, std::int32_t pixels_y);
    struct picture_facts {
        std::shared_ptr<const img::frame_source> source;
        std::int32_t width = 0; // of the whole picture
        std::int32_t height = 0;
    };
    static picture_facts facts_of(const std::shared_ptr<const img::image>& picture);
    picture_facts current_picture(const composition_context& at) const;

    static const color_setting lift_setting, gamma_setting, gain_setting, exposure_setting,
        brightness_setting, contrast_setting, hue_setting, saturation_setting;
    void set_color_values(const color_setting& setting, const split_cc_value& value);
    void set_color_channel(const color_setting& setting, int channel, std::int32_t stored);
    bool update_linked(const color_setting& setting);
    void set_r3d_setting(std::int32_t r3d_color_settings::*setting, std::int32_t value);
    void text_changed();
    template <class T>
    void change_text(T& attribute, const T& value)
    {
        attribute = value;
        text_changed();
    }

    bool reads_directly(const composition_context& at) const { return at.caching_disabled || disable_cache; }
    shown_source wanted_source(std::int32_t source_frame, const composition_context& at) const;
    static bool file_is_newer(const img::frame_source& held);
    bool is_file_check_due();
    bool failed_lately(std::int32_t source_frame) const;
    void note_result(std::int32_t source_frame, const img::frame_source* picture) const;
    void describe_frame(frame_request& frame, std::int32_t source_frame, const composition_context& at) const;
    void look_for_newer_frame(std::int32_t source_frame, const composition_context& at);
    void take_newer_frame();
    void hold_direct_source(const frame_request& frame);
    // Has it read, and returns it once it has arrived.
    std::shared_ptr<const img::image> ask_for_frame(std::int32_t source_frame,
                                                    const composition_context& at) const;
    cache_key direct_key(std::int32_t source_frame) const;
    // The decoded frame, read past the cache; null when that fails.
    std::shared_ptr<const img::image> read_directly(std::int32_t source_frame, bool from_memory = false);

    void reload_image();
    void close_readers();
    void list_image_layers();

    void hold_decoded_frame(std::int32_t source_frame, const composition_context& at);
    void learn_size(std::int32_t source_frame);
    void drop_images();
    void give_up(std::int32_t source_frame);
    void show_image(const img::image& decoded);
    void show_image_fp(const img::image& decoded);
    void apply_color_keys(img::image& picture) const;
    void apply_color_keys(img::image_fp& picture) const;
    void show_adjustment();
    void render_brush_frame(std::int32_t source_frame);
    void render_text_frame(const composition_context& at);
};

// Transparent, with its origin in the middle.
img::image blank_canvas(std::int32_t width, std::int32_t height);

// The number at the end of a file's name, with its zeros and without the extension; empty when there is none.
std::string trailing_digits(std::string_view path);

// Of a level from 0 to 32767. Silence is -96.
double level_to_db(int peak);
