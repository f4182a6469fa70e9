#pragma once

#include "player/base/geometry.h"
#include "player/base/shared_value.h"
#include "player/image/color.h"
#include "player/image/image.h"
#include "player/image/lookup_table.h"
#include "player/image/text_style.h"
#include "player/media/track_info.h"

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

class undo_action;

// The data of jiv::state, with the types that it needs. What may be read and written here, state.h tells.

namespace jiv {

using view_type = channel_view;

struct img_comparison {
    // Left and right, top and bottom, or four quarters.
    enum class state_t : std::int32_t { ab_horizontal, ab_vertical, abcd };
};

// What compositions keep.
struct composition_members {
    // The numbers stand in files.
    enum class back_color_type : std::int32_t {
        black,
        dark_grey,
        green,
        blue,
        magenta,
        white,
        transparent,
        custom
    };
    enum class safe_area_type_t : std::int32_t { none, blue, orange };
    enum class mask_type_t : std::int32_t { none, transparent, crop, crop_safe };
    enum class repeat_type : std::int32_t { none, ping_pong, loop };
    enum class counter_type_t : std::int32_t {
        frame,
        timecode,
        frame_from_name,
        embedded_frame,
        embedded_timecode,
        embedded_keycode,
        embedded_timecode2
    };
    enum class stereo_view_type : std::int32_t { anaglyph, interlaced, checkerboard, anaglyph_gm };
    enum class comparison_color_t : std::int32_t { white, green, orange };

    using size = track_info::size;
    using point = math::point2<std::int32_t>;
    using point_fp = math::point2<double>;

    // Where the metadata viewer stands: the position as fractions of the window, the size in pixels.
    struct metadata_viewer {
        bool visible = false;
        point_fp pos{0.1, 0.9};
        std::int32_t width = 512;
        std::int32_t height = 512;
    };

    view_type view_ = view_type::rgb;
    back_color_type back_color_ = back_color_type::black;
    lib::color back_custom_color_{255, 54, 58, 69};
    bool safe_area_active_ = false;
    safe_area_type_t safe_area_type_ = safe_area_type_t::blue;
    mask_type_t mask_type_ = mask_type_t::transparent;
    size mask_size_{960, 540};
    bool mask_transforms_enabled_ = false; // the mask follows zoom and pixel aspect
    bool grid_ = false;
    counter_type_t counter_type_ = counter_type_t::timecode;
    counter_type_t counter2_type_ = counter_type_t::frame;

    bool playing_ = false;
    bool forward_ = true;
    repeat_type repeat_ = repeat_type::loop;
    std::int32_t fpcs_ = 2500; // frames in 100 seconds
    bool can_drop_frames_ = false;
    std::int32_t frame_base_ = 0; // 0 or 1: the number of the first frame
    std::int32_t tm_n_ = 250;     // the timeline's length
    std::int32_t tm_f_ = 0;       // the work area; 0 <= tm_f < tm_l <= tm_n
    std::int32_t tm_l_ = 250;
    double tm_t_ = 0; // 0 to tm_n

    std::int32_t zoom_factor2_ = 100; // percent
    point_fp pan_position_;           // in image pixels
    bool aspect_enabled_ = false;
    double aspect_ = 1.0666667;
    cache_resolution_type resolution_ = cache_resolution_type::full;

    std::vector<track_info> tracks_;
    std::set<std::int32_t> selection_; // indices
    std::int32_t track_max_ = 0;       // rows shown
    std::int32_t prev_track_max_ = 0;  // comes back when the layer stack is opened again

    target_view_type target_view_ = target_view_type::left;
    stereo_view_type stereo_view_ = stereo_view_type::anaglyph;
    img_comparison::state_t comparison_state_ = img_comparison::state_t::ab_horizontal;
    comparison_color_t comparison_bar_clr_ = comparison_color_t::white;

    std::int32_t brush_size_ = 2;
    std::int32_t brush_softness_ = 0;
    std::int32_t brush_spacing_ = 5; // percent of the size
    lib::color brush_color_{255, 255, 255, 255};

    bool pp_visible_ = true;
    point_fp pp_pos_{1, 1}; // fractions of the window
    std::int32_t pp_tab_ = 0;
    bool infobar_visible_ = true;
    bool timeline_visible_ = true;
    bool pv_tooltip_enabled_ = true;
    metadata_viewer metadata_;
    metadata_viewer fs_metadata_;

    std::map<std::string, img::lookup_table> lookup_table_map_;
    std::map<std::string, std::string> vars_;
};

// What only the settings file keeps.
struct settings_members {
    enum class ext_device_type : std::int32_t {
        decklink = 1,
        firewire,
        vtoaster,
        bluefish,
        secondary,
        tertiary,
        aja_dshow
    };
    enum class ext_alpha_type : std::int32_t { none, internal, external };

    std::int32_t workspace_mode_ = 0; // 0 classic, 1 player
    composition_members::back_color_type default_back_color_ = composition_members::back_color_type::black;
    lib::color default_back_custom_color_{255, 54, 58, 69};
    std::int32_t default_cfps_ = 2500;
    std::int32_t default_frame_base_ = 0;
    img::alpha_type default_alpha_type_ = img::alpha_type::pm;
    std::map<std::pair<std::int32_t, std::int32_t>, double> default_aspect_; // by image size
    text_style default_text_attr_;
    std::int32_t video_quality_ = 90;
    bool vsync_ = false;
    ext_device_type ext_device_ = ext_device_type::decklink;
    ext_alpha_type ext_alpha_ = ext_alpha_type::none;
    std::int32_t volume_ = 100;
    std::int32_t memory_preset_ = 3;
    bool automatic_preload_ = true;
    bool parallel_preload_ = true;
    bool disable_caching_ = false;
    bool switch_views_ = false;
    bool continue_playback_after_drag_ = false;
    std::uint32_t creation_timestamp_ = 0;
};

// What people have made of a composition, without the moment, the view, the selection and how it plays.
struct work_hash {
    std::uint64_t film = 0;
    std::vector<std::uint64_t> layers;
    bool operator==(const work_hash&) const = default;
};

// What ends with the run.
struct run_members {
    static constexpr int comparison_slot_count = 4;

    std::string path_; // of the file it was opened from or last saved to; empty when there is none

    std::vector<std::int32_t> waiting_layers_; // by id, to be preloaded when all are open
    bool from_memory_ = false; // set while the window is painted: nothing that it shows reads a file then
    bool comparison_enabled_ = false;
    std::array<std::int32_t, comparison_slot_count> comparison_slots_{-1, -1, -1, -1};
    math::point2<std::int32_t> comparison_split_;     // where the wipes stand, in image pixels
    math::rect<std::int32_t> vertical_wipe_bar_rect_; // on screen, as last drawn
    math::rect<std::int32_t> horizontal_wipe_bar_rect_;
    lib::shared_value<std::array<img::image, 16>> brush_tips_; // none until somebody paints
    std::shared_ptr<undo_action> undo_slot_;
    work_hash edited_work_; // as the edit left it, or its undoing
    std::uint64_t saved_composition_hash_ = 0;
    work_hash opened_work_;
    std::int32_t strokes_ = 0;           // that were painted, cleared or taken back
    bool playback_infobar_ = false;      // whether the workspace for playback shows it
    bool timeline_length_fixed_ = false; // the first layer doesn't change it
    bool was_full_screen_ = false;       // at the last fit_zoom
    math::point2<double> windowed_pan_;  // before the full screen
    int windowed_zoom_ = 100;
    bool zoom_is_stored_ = false; // a composition's, which nobody has changed since it was opened
    bool pan_is_stored_ = false;
    // For a panel that holds values of the selected layers; it has to take them anew after it was hidden,
    // too. Ours asks the document at each paint, so that tests alone read this.
    bool selection_changed_ = true;
};

} // namespace jiv
