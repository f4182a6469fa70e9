#pragma once

#include "player/document/state_members.h"
#include "player/image/timecode.h"

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <span>
#include <string>
#include <utility>
#include <vector>

namespace jiv {

// The composition, how it is shown, and the settings that outlive it. The interface thread alone uses it;
// exports work on a copy, which costs little since layers share their pictures.
//
// Read members through the functions of the same name: some follow other members or the window's mode. Write
// them through their setter; a member without one has no rule and is assigned.
//
// The operations are spread over files by concern: state_timeline, state_view, state_comparison ... All popup
// menus are in state_menus.cpp.
class state : public composition_members, public settings_members, public run_members
{
  public:
    enum class channel_type : std::int32_t { blue, green, red, alpha, luma };

    using box = track_info::box;

    static constexpr std::int32_t shortest_timeline = 10;

    state();

    // --- Layers and the selection (state.cpp). Layer 0 is on top.

    int layer_count() const { return static_cast<int>(tracks_.size()); }
    track_info& layer_at(int index) { return tracks_[index]; }
    const track_info& layer_at(int index) const { return tracks_[index]; }
    int layer_index_by_id(int id) const; // the layer count when there is none
    track_info* layer_by_id(int id);     // null when there is none
    const track_info* layer_by_id(int id) const;
    // The layer that lends its alpha to another one; the layer count when there is none.
    int alpha_source_of(const track_info& layer) const;

    const std::set<std::int32_t>& selection() const { return selection_; }
    bool has_selection() const { return !selection_.empty(); }
    bool is_selected(int index) const { return selection_.contains(index); }
    // "The selected layer" is the only one that is selected. With several there is none: the layer count, or
    // null.
    bool single_selection() const { return selection_.size() == 1; }
    int selected_layer_index() const;
    track_info* selected_layer();
    const track_info* selected_layer() const;

    void select_layer(int index); // alone; none when there is no such layer
    void set_selection(const std::vector<std::int32_t>& indices);
    void clear_selection();
    void toggle_layer_selected(int index);
    void extend_selection_to(int index);
    // Whether the selection has changed since this was last asked.
    bool take_selection_changed() { return std::exchange(selection_changed_, false); }

    // The same for keys and menus (state_selection.cpp).
    void layer_select_up(); // these two begin at the end when there is no selected layer
    void layer_select_down();
    void layer_select_all();
    bool can_select_group() const;
    void layer_select_group(); // all that share the selected layer's group
    void layer_assign_group(); // puts the selected layers, two at least, into a group of their own

    // What layers need to know of the composition, at the current position or at another time.
    composition_context context() const { return context_at(current_position()); }
    composition_context context_at(double time) const;

    int track_max() const { return track_max_; }
    void set_track_max(int rows, int previous = 0); // a `previous` above 0 comes back with the next opening
    void toggle_layer_stack();

    // --- The whole document (state_document.cpp)

    void clear_composition();
    // What a composition is read into: a copy that clear_composition() has been through. Until it takes the
    // document's place, that one stays as it is.
    state new_composition() const;
    // After a reader has filled the members (state_validation.cpp): no number is beyond what the rest of the
    // program counts on, and what follows from the members is made anew.
    void finish_reading();
    void finish_reading_settings();
    void note_layer_features() const; // for the usage report
    // Looks in the folder for the layers' files; without `force` only for those that are missing.
    void relink_all_layers(const std::string& folder, bool force);
    bool has_audible_audio() const;

    // The last edit can be taken back, and then made again. Its record is in undo_records.h and comes after
    // the change itself.
    void set_undo_action(std::shared_ptr<undo_action> action);
    bool can_undo() const;
    bool changed_since_undoable_edit() const { return work() != edited_work_; } // by edits without a record
    std::u16string undo_text() const;
    void undo();
    // Those that undoing would bring back. What moves layers moves them, too.
    std::span<track_info> deleted_layers();
    // All other records know where layers and strokes were.
    void forget_undoable_places();

    const std::map<std::string, img::lookup_table>& lookup_tables() const { return lookup_table_map_; }
    void set_lookup_table(const std::string& name, const img::lookup_table& table);
    void merge_lookup_tables(const std::map<std::string, img::lookup_table>& tables);
    void remove_lookup_table(const std::string& name) { lookup_table_map_.erase(name); }
    // Leaves the tables that some layer uses.
    void prune_lookup_table_map(std::map<std::string, img::lookup_table>& map) const;
    void prune_own_lookup_tables() { prune_lookup_table_map(lookup_table_map_); }

    // What new compositions and layers begin with.
    void set_default_back_color(back_color_type type, lib::color color);
    void set_default_cfps(int value) { default_cfps_ = value < 1 ? 1 : value; }
    void set_default_frame_base(int value) { default_frame_base_ = value != 0; }
    void set_default_aspect(int width, int height, double aspect); // 1 forgets the size
    void prune_default_aspect();
    void set_default_text_attr(const text_style& style) { default_text_attr_ = style; }

    // --- Whether the composition differs from what was last saved or opened (state_hash.cpp)

    std::uint64_t composition_hash() const;
    bool composition_changed() const { return composition_hash() != saved_composition_hash_; }
    void remember_composition_hash()
    {
        saved_composition_hash_ = composition_hash();
        opened_work_ = work();
    }
    work_hash work() const;
    bool is_only_looked_at() const { return work() == opened_work_; }

    // --- Time and the work area (state_timeline.cpp). Ends name the first frame after.

    double time() const { return tm_t_; }
    double current_position() const; // always on a frame that exists
    int timeline_length() const { return tm_n_; }
    int work_area_begin() const { return tm_f_; }
    int work_area_end() const { return tm_l_; }
    int fpcs() const { return fpcs_; }
    int frame_base() const { return frame_base_; }

    void set_time(double time);                         // stops playback
    int set_time_from_timecode(img::timecode timecode); // the frame; below 0 when the code is none
    // `keep` says that the length follows the layers. Otherwise the first layer leaves it as it is.
    void set_timeline_length(int frames, bool keep);
    void set_work_area_begin(int frame);
    void set_work_area_end(int frame);
    void work_area_begin_to_previous_in_point();
    void work_area_end_to_next_out_point();
    void work_area_to_selection();
    // How many leading frames can go, at most `frames`; and without them.
    int limit_trim(int frames) const;
    void shift_frames(int frames);
    static int limit_timeline_length(int frames)
    {
        return frames < shortest_timeline ? shortest_timeline : frames;
    }

    void set_fpcs(int value) { fpcs_ = value < 1 ? 1 : value; }
    void fps_step_up();
    void fps_step_down();
    void set_frame_base(int value) { frame_base_ = value != 0; }

    counter_type_t counter_type() const { return counter_type_; }
    counter_type_t counter2_type() const { return counter2_type_; }
    std::string counter_text() const { return counter_text_of(counter_type_); }
    std::string counter2_text() const { return counter_text_of(counter2_type_); }
    img::timecode current_timecode() const;
    std::string timecode_text(int frame, int rate = 0) const; // a rate of 0 is the composition's

    // --- Playback (state_playback.cpp; state_clock.cpp has the clock itself)

    bool playing() const { return playing_; }
    bool forward() const { return forward_; }
    bool playing_forward() const { return playing_ && forward_; }
    bool playing_backward() const { return playing_ && !forward_; }
    repeat_type repeat_mode() const { return repeat_; }
    bool can_drop_frames() const { return can_drop_frames_; }
    bool continue_playback_after_drag() const { return continue_playback_after_drag_; }
    int volume() const;
    void set_volume(int percent);

    // Each stops when that was what it did.
    void toggle_play_forward();
    void toggle_play_backward();
    void toggle_pause();
    void reverse_playback_direction();
    void go_to_work_area_begin();
    void last_frame();
    void next_frame();
    void prev_frame();
    void toggle_repeat();
    bool toggle_can_drop_frames() { return can_drop_frames_ = !can_drop_frames_; }

    // Moves the time on, at every heartbeat. `held` while a drag or an edit field has the user's attention.
    void advance_playback(double elapsed_seconds, bool held);

    // --- Sound (state_sound.cpp): 16-bit stereo at 48 kHz

    // Whether somebody hears the composition just now: then time can't wait for pictures.
    bool plays_sound() const;
    // What will be heard from this moment on if playing goes on: silence if it doesn't.
    void mix_sound_ahead(std::span<std::int16_t> out) const;
    // The sound of one frame, without the global volume, for QIVF movies. False when there is no memory.
    // `wait` for what is still loading.
    bool mix_audio_frame(int frame, std::vector<unsigned char>& out, bool wait) const;
    // That of the frames first .. end - 1 for all other files; null when there is no memory.
    std::shared_ptr<wave_context> audio_clip_for_range(int first, int end, bool wait) const;

    // --- Frames in memory (state_preload.cpp)

    bool automatic_preload() const { return automatic_preload_; }
    bool parallel_preload() const { return parallel_preload_; }
    bool caching_disabled() const { return disable_caching_; }
    cache_resolution_type cache_resolution() const { return resolution_; }
    int memory_preset() const { return memory_preset_; }

    // Frames that playing needs soon stay in memory longer, and while the composition plays, those that are
    // missing are read.
    void request_preload();
    void preload_frame(int frame); // keeps one of them and reads nothing
    void preload_all_layers();     // their part of the work area
    // What settings ask for when a layer is opened; it may wait for opening_together to end.
    void preload_opened_layer(const track_info& layer);
    void preload_opened_layers(); // those that have waited
    void stop_preload();
    void refresh_preload(); // visible layers from the current frame on, in place of what was used long ago
    void set_disable_caching(bool off);
    void toggle_disable_caching() { set_disable_caching(!disable_caching_); }
    void set_cache_resolution(cache_resolution_type resolution);
    void cycle_cache_resolution();
    bool set_memory_preset(int preset); // false when there is none of this number

    // --- Zoom, pan and the mask (state_view.cpp)

    double zoom() const { return zoom_factor2_ / 100.0; }
    double zoom_x() const { return zoom() * aspect(); } // pixels needn't be square
    double aspect() const { return aspect_enabled_ ? aspect_ : 1.0; }
    bool aspect_enabled() const { return aspect_enabled_; }
    point_fp pan_position() const { return pan_position_; }
    point pan() const { return {math::nearest(pan_position_.x), math::nearest(pan_position_.y)}; }

    void set_zoom(double factor);
    void set_zoom_percent(int percent);
    void set_zoom_x(double factor);
    void zoom_in_step();
    void zoom_out_step();
    void reset_zoom() { set_zoom_percent(100); }
    void set_pan(point position) { set_pan_position({double(position.x), double(position.y)}); }
    void set_pan_position(point_fp position);
    void reset_pan() { set_pan_position({}); }
    // Fits all visible layers into a view, or goes back to 100 percent when that is no news.
    void fit_zoom(int view_width, int view_height);
    double fitting_zoom(int view_width, int view_height) const; // without a pan
    void set_aspect(double value); // 1 switches the correction off and keeps the old value

    point image_to_view(point image) const;
    point screen_to_image_scale(point view) const; // of a distance

    size mask_size() const { return mask_size_; }
    size effective_mask_size() const;
    size view_image_size() const;
    bool mask_transforms_enabled() const { return mask_transforms_enabled_; }
    // False, and nothing changes, when the mask would be too small or too large.
    bool set_mask_size(int width, int height);
    bool set_mask_width(int width); // these two take the effective size
    bool set_mask_height(int height);
    void mask_size_from_selected_layer();

    bool safe_area_active() const { return safe_area_active_; } // switches the mask too
    safe_area_type_t safe_area() const;
    mask_type_t mask_type() const;
    void set_safe_area(safe_area_type_t kind);
    void set_mask_type(mask_type_t kind);
    void toggle_mask();
    bool grid() const { return grid_; }
    bool toggle_grid() { return grid_ = !grid_; }

    // --- Channels, background and stereo (state_colors.cpp)

    view_type view() const { return view_; }
    bool channel_shown(channel_type channel) const;
    void solo_channel(channel_type channel);
    void toggle_channel(channel_type channel);
    void select_channel(channel_type channel); // what a click does

    back_color_type background_type() const { return back_color_; }
    lib::color back_color() const;
    bool back_color_transparent() const { return back_color_ == back_color_type::transparent; }
    void set_back_color_value(lib::color color);
    bool toggle_back_color_transparent();

    stereo_view_type stereo_view() const { return stereo_view_; }
    target_view_type target_view() const { return target_view_; }
    bool switch_stereo_views() const { return switch_views_; }
    bool toggle_switch_stereo_views() { return switch_views_ = !switch_views_; }

    // --- Menus in which some of these settings are chosen (state_menus.cpp)

    void show_cache_resolution_menu();
    void show_mask_menu();
    void show_channel_menu();
    void show_back_color_menu();

    // --- A/B comparison (state_comparison.cpp). Slots hold layer ids; 0 is A.

    bool comparison_enabled() const { return comparison_enabled_; }
    bool toggle_comparison() { return comparison_enabled_ = !comparison_enabled_; }
    bool comparison_shown() const;
    int comparison_count() const;        // slots that hold a layer
    int comparison_slots_in_use() const; // those of them that the layout shows
    img_comparison::state_t comparison_state() const { return comparison_state_; }
    void set_comparison_state(img_comparison::state_t layout, bool switch_on);
    bool comparison_is_horizontal() const
    {
        return comparison_state_ == img_comparison::state_t::ab_horizontal;
    }
    bool comparison_is_vertical() const { return comparison_state_ == img_comparison::state_t::ab_vertical; }
    bool comparison_is_quad() const { return comparison_state_ == img_comparison::state_t::abcd; }
    point comparison_split() const { return comparison_split_; }
    point comparison_split_in_view() const;
    comparison_color_t comparison_bar_clr() const { return comparison_bar_clr_; }
    lib::color comparison_bar_color() const;

    // Slot -1 takes the layer out of its slot, or puts it into the first free one.
    void assign_comparison_slot(int layer_id, int slot);
    void clear_comparison_slots(bool all); // else those of the selected layers
    // After layers were read or deleted: the slots follow the letters that the layers carry.
    void rebuild_comparison_slots();
    size comparison_image_size() const;     // as wide and as high as the largest ones
    track_info* comparison_layer(int slot); // null for an empty slot
    const track_info* comparison_layer(int slot) const;
    int comparison_slot(int n) const;           // the n-th that holds a layer, or -1
    char comparison_letter(int layer_id) const; // a blank for a layer in no slot
    enum class bar_hit { vertical_wipe, horizontal_wipe, both, none };
    bar_hit comparison_bar_hit(point view) const;

    // --- Panels (state_panels.cpp). In full-screen mode they are hidden whatever the members say, setters do
    // nothing and return false, and the metadata viewer has a second place. The workspace for playback has no
    // property panel and an info bar of its own: files keep how the classic one looks.

    bool pp_visible() const;
    bool infobar_visible() const;
    bool timeline_visible() const;
    bool pv_tooltip_enabled() const;
    bool set_pp_visible(bool on);
    bool set_infobar_visible(bool on);
    bool set_timeline_visible(bool on);
    bool set_pv_tooltip_enabled(bool on);
    bool toggle_pp_visible() { return set_pp_visible(!pp_visible_); }
    bool toggle_infobar_visible() { return set_infobar_visible(!infobar_visible()); }
    bool toggle_timeline() { return set_timeline_visible(!timeline_visible_); }
    bool toggle_pv_pixel_info() { return set_pv_tooltip_enabled(!pv_tooltip_enabled_); }
    point_fp pp_position() const { return pp_pos_; }
    bool set_pp_position(double x, double y);
    int pp_tab() const { return pp_tab_; }

    bool metadata_visible() const { return metadata().visible; }
    point_fp metadata_pos() const { return metadata().pos; }
    int metadata_width() const { return metadata().width; }
    int metadata_height() const { return metadata().height; }
    void set_metadata_visible(bool on);
    void toggle_metadata_visible() { set_metadata_visible(!metadata_visible()); }
    void set_metadata_pos(double x, double y);
    void set_metadata_width(int pixels);
    void set_metadata_height(int pixels);

    int workspace_mode() const { return workspace_mode_; }
    bool vsync() const { return vsync_; }
    bool toggle_vsync() { return vsync_ = !vsync_; }
    bool ext_output_enabled() const { return false; } // there is no external output

    // --- The brush, and painting with it on the selected layer (state_brush.cpp)

    int brush_size() const { return brush_size_; }
    int brush_softness() const { return brush_softness_; }
    int brush_spacing() const { return brush_spacing_; }
    lib::color brush_color() const { return brush_color_; } // its alpha is the opacity
    int brush_opacity() const;                              // percent
    void set_brush_size(int pixels);
    void set_brush_softness(int percent);
    void set_brush_spacing(int percent);
    void set_brush_color(lib::color color) { brush_color_ = color; }
    void set_brush_opacity(int percent);
    const img::image& brush_stamp() { return brush_tip(1, 1); } // to show how the brush looks

    bool can_paint_selected_layer() const;
    bool selected_layer_has_painting() const;            // at the current frame
    void begin_brush_stroke();                           // for undo; then paint as often as the stroke needs
    void paint_brush_at(double x, double y, bool erase); // a point of the composition
    void paint_brush_at_view_point(double x, double y, bool erase);
    void clear_brush_frame(); // can be undone

    // --- Adding layers from files (state_sequences.cpp). New layers go on top and are selected. False when
    // nothing was added; these have reported what went wrong.

    // A frame's path stands for its sequence unless `single_image` is set. `place_after_selected` lets the
    // layer begin where the selected one ends, and `pair_stereo` looks for the other eye's picture too.
    bool open_file_as_layer(const std::string& path, bool single_image, bool place_after_selected,
                            bool pair_stereo);
    bool open_file_or_sequence(const std::string& path, const std::string& frame_list); // such as "1-20/2"
    bool add_sequence_layer(const std::string& path);
    bool open_layer_source(const std::string& path, bool single_image, track_info& layer); // adds nothing
    bool replace_selected_layer(const std::string& path, bool single_image); // it shows the file from now on
    // Finds frames that have come or gone. In a window that takes until rescan_sequences() brings them,
    // as it does for watched folders: true when there were any.
    void rescan_sequence_layer(int index);
    bool rescan_sequences();
    // For a stored film that has just been opened: its movie may have got another length meanwhile.
    void follow_stored_film(const layer_record& stored, track_info& film);
    // Between two words of a command line: without a window, nobody comes back to what layers have to learn
    // of their files.
    void finish_looks();
    // In a window, the alpha of files is what users have chosen for new layers. Scripts rely on
    // premultiplied.
    bool add_file_layer(track_info layer);
    void choose_open_alphas(); // of files that came before the window

    // --- Adding other layers, and the stack (state_layers.cpp)

    bool add_adjustment_layer(int width, int height, int length);
    bool add_brush_layer(int width, int height, int length);
    bool add_brush_sequence_layer(int width, int height, int length);
    bool add_text_layer(int width, int height, int length);
    bool add_adjustment_layer(); // these three cover the selected layer, or the mask
    bool add_brush_layer();
    bool add_brush_sequence_layer();
    bool add_text_layer(const std::u16string& text);
    bool add_image_layer(std::shared_ptr<const img::image> image); // a pasted one
    // What all additions end with: the first layer brings its length and rate, the others only make the
    // timeline longer.
    bool add_layer(track_info layer, bool apply_default_aspect);
    void insert_layer_at(int index, track_info layer);
    void swap_layers(int a, int b); // without a caller: move_layer_in_stack() is what users do

    bool pair_stereo_layer(); // adds the other eye of the selected layer
    bool can_split_image_layers() const;
    void split_image_layers(); // into one layer for each of the file's
    bool can_embed_selected_layer() const;
    void embed_selected_layer();
    bool selected_layer_is_image_like() const;

    void copy_reference_geometry(track_info& layer) const; // size and place of what a new layer covers
    size new_layer_size() const;
    box extents() const; // of all visible layers
    void trim_leading_frames();
    void fit_timeline_to_layers();

    void release_layer_media();
    void file_changed(const std::string& path);
    void file_forgotten(const std::string& path);
    void clear_all_frame_states();
    void find_all_versions();
    void reload_current_frames(); // and all files that have changed

    // --- Moving layers without a trace (state_moves.cpp): drags do it at each step, and undo. Indices
    // without a layer do nothing.

    std::set<std::int32_t> selected_layer_ids() const;
    std::vector<std::int32_t> selected_layer_begins() const;
    void set_selected_begins(const std::vector<std::int32_t>& begins); // in the order of the layers
    void move_layer(int index, point offset);                          // on the canvas
    void move_selected_layers(point offset);
    void shift_layer(int index, int frames); // in time
    void shift_selected_layers(int frames);
    void move_layer_in_stack(int index, int rows); // selects it; nothing when there are too few rows

    // --- Editing the selected layers. Without any that it could work on, an edit does nothing.

    // How and where they show (state_edits.cpp). The last of these edits can be undone.
    void set_selected_alpha_type(img::alpha_type type);
    void set_selected_blend_type(img::blend_type type);
    void nudge_selected_layers(point offset);
    void place_selected_layer(point pos);              // this and the next one: a single layer
    void move_selected_layer_by_half(point direction); // of its size; 1, 0 is to the right

    // When they show (state_placement.cpp). Aligning, shifting and placing end to end can be undone.
    enum class layer_point { begin, end, in, out };
    void go_to_layer_point(layer_point which);
    void align_selected_layers(layer_point which); // at the current frame
    void shift_selected_layer(int frames);         // a single one
    bool can_position_after() const;
    void layer_position_after();                    // each begins where the next selected one beneath ends
    void resize_selected_layer(int begin, int end); // a single picture, or a painted sequence

    // How many there are (state_copies.cpp). Deleting the selected ones can be undone.
    void layer_duplicate();
    bool can_duplicate_and_split() const { return layer_to_split() < layer_count(); }
    void layer_duplicate_and_split(); // at the current frame: the selected layer, or the only one that shows
    void layer_delete_selected();
    void layer_delete_all();

  private:
    void mix_layers(double time, int volume, std::span<std::int16_t> out, bool wait) const;
    metadata_viewer& metadata();
    const metadata_viewer& metadata() const;
    std::string counter_text_of(counter_type_t type) const;
    void begin_composition();
    void forget_layers();
    void clamp_to_timeline();
    void finish_reading_layers();
    void limit_tools();
    bool add_covering_layer(track_info (*make)(int width, int height, int length));
    const track_info* reference_layer(int index) const;
    void show_more_rows(int rows);
    int still_length() const;
    void rebuild_brush_tips() { brush_tips_.reset(); }
    const img::image& brush_tip(int phase_x, int phase_y);
    void enter_comparison(const track_info& layer);
    int layer_to_split() const;
    void copy_layer(int from, int to);
    void position_layer_after(int index, int other);
    static bool is_shot(const track_info& layer, int begin, int end);
    void play(bool forward);
    void move_play_head(double step);
    void keep_frames_ahead();
    int frame_ahead(int distance) const;
    int preload_distance() const;
    bool needs_preload(int frame) const;
    void load_frames_ahead();
    void preload_layer(const track_info& layer) const;
    bool take_files(int index);
    // These say what films with other frames do to everything else (moved_frames.cpp). `places` as from
    // take_sequence_files(), and `is_growth` while it's still the same version.
    void follow_film(const layer_record& before, track_info& film, std::vector<std::int32_t> places,
                     bool is_growth);
    void keep_marked_pictures(const track_info& film, std::vector<std::string>& names);
};

// The one document of the process. It begins with the first call, which comes after shell services are set.
state& document();

} // namespace jiv
