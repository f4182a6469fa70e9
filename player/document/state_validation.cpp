#include "player/document/state.h"

#include <algorithm>
#include <cmath>

namespace jiv {

namespace {

// Well beyond what anybody edits; sums of such numbers still fit where they are made.
constexpr std::int32_t longest_composition = 100'000'000; // frames
constexpr std::int32_t widest = 65536;                    // pixels

double limited(double value, double least, double most, double otherwise)
{
    return std::isfinite(value) ? std::clamp(value, least, most) : otherwise;
}

void limit(state::metadata_viewer& viewer)
{
    viewer.pos = {limited(viewer.pos.x, 0, 1, 0), limited(viewer.pos.y, 0, 1, 0)};
    viewer.width = std::clamp(viewer.width, 1, widest);
    viewer.height = std::clamp(viewer.height, 1, widest);
}

} // namespace

// Each layer needs an id of its own, and whoever refers to a layer has to find it under its new one.
void state::finish_reading_layers()
{
    std::map<std::int32_t, std::int32_t> ids; // by the one that the file has
    for (track_info& layer : tracks_) {
        const std::int32_t stored = layer.id;
        const std::int16_t letter = layer.comparison_letter;
        layer.finish_reading();
        if (ids.contains(stored)) layer.renew_id();
        ids.emplace(stored, layer.id);
        layer.comparison_letter = letter;
    }
    for (track_info& layer : tracks_) {
        const auto source = ids.find(layer.alpha_source_id);
        if (layer.alpha_source_id != 0 && source != ids.end()) layer.alpha_source_id = source->second;
    }
}

void state::finish_reading()
{
    finish_reading_layers();
    rebuild_comparison_slots();

    set_fpcs(fpcs_);
    set_frame_base(frame_base_);
    tm_n_ = std::min(limit_timeline_length(tm_n_), longest_composition);
    set_work_area_begin(tm_f_);
    set_work_area_end(tm_l_);
    tm_t_ = limited(tm_t_, 0, tm_n_, 0);
    timeline_length_fixed_ = false;

    zoom_factor2_ = std::max(zoom_factor2_, 1);
    pan_position_ = {limited(pan_position_.x, -1e6, 1e6, 0), limited(pan_position_.y, -1e6, 1e6, 0)};
    zoom_is_stored_ = pan_is_stored_ = true;
    set_selection({selection_.begin(), selection_.end()});
    track_max_ = std::max(track_max_, 0);
    prev_track_max_ = std::max(prev_track_max_, 0);
    limit_tools();
    undo_slot_.reset();
}

void state::finish_reading_settings()
{
    set_default_cfps(default_cfps_);
    set_fpcs(default_cfps_);
    set_default_frame_base(default_frame_base_);
    set_frame_base(default_frame_base_);
    prune_default_aspect();
    set_volume(volume_);
    set_memory_preset(memory_preset_);
    video_quality_ = std::clamp(video_quality_, 1, 100);
    default_text_attr_.size = std::clamp(default_text_attr_.size, 6, 4096);
    limit_tools();
}

// What both kinds of files hold.
void state::limit_tools()
{
    if (!set_mask_size(mask_size_.width, mask_size_.height)) mask_size_ = {960, 540};
    aspect_ = limited(aspect_, 0.001, 1000, 1);
    rebuild_brush_tips();
    set_brush_size(brush_size_);
    set_brush_softness(brush_softness_);
    set_brush_spacing(brush_spacing_);
    pp_pos_ = {limited(pp_pos_.x, 0, 1, 1), limited(pp_pos_.y, 0, 1, 1)};
    pp_tab_ = std::max(pp_tab_, 0);
    limit(metadata_);
    limit(fs_metadata_);
}

} // namespace jiv
