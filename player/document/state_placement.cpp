#include "player/document/undo_records.h"

#include <algorithm>
#include <iterator>

namespace jiv {

namespace {

// On the timeline; ends are the first frames after.
std::int32_t frame_of(const track_info& layer, state::layer_point which)
{
    switch (which) {
    case state::layer_point::end:
        return layer.timeline_end();
    case state::layer_point::in:
        return layer.timeline_in_point();
    case state::layer_point::out:
        return layer.timeline_out_point();
    default:
        return layer.begin;
    }
}

} // namespace

void state::go_to_layer_point(layer_point which)
{
    if (const track_info* const layer = selected_layer()) set_time(frame_of(*layer, which));
}

void state::align_selected_layers(layer_point which)
{
    if (selection_.empty()) return;
    const std::vector<std::int32_t> begins = selected_layer_begins();
    const std::int64_t now = math::truncated(tm_t_);
    for (const int index : selection_) {
        track_info& layer = layer_at(index);
        layer.begin = math::saturated(layer.begin + now - frame_of(layer, which));
    }
    set_undo_action(std::make_shared<undo_align_at_current>(*this, begins));
}

void state::shift_selected_layer(int frames)
{
    const track_info* const layer = selected_layer();
    if (!layer || frames == 0) return;
    shift_layer(selected_layer_index(), frames);
    set_undo_action(std::make_shared<undo_move_in_timeline>(layer->id, opposite(frames), 0));
}

bool state::can_position_after() const
{
    return selection_.size() > 1 || selected_layer_index() + 1 < layer_count();
}

// What lies over a film as a whole, which goes from `begin` to `end`, isn't one of its shots.
bool state::is_shot(const track_info& layer, int begin, int end)
{
    switch (layer.source_type) {
    case ti_source_type::adjustment:
    case ti_source_type::brush:
    case ti_source_type::brush_sequence:
        return false;
    case ti_source_type::text:
        return layer.timeline_in_point() > begin || layer.timeline_out_point() < end;
    default:
        return true;
    }
}

void state::layer_position_after()
{
    if (!can_position_after()) return;
    const std::vector<std::int32_t> begins = selected_layer_begins();
    const int length = tm_n_;
    const int end = tm_l_;
    if (single_selection()) {
        position_layer_after(selected_layer_index(), selected_layer_index() + 1);
    } else {
        std::vector<std::int32_t> shots;
        std::ranges::copy_if(selection_, std::back_inserter(shots),
                             [&](int index) { return is_shot(layer_at(index), 0, tm_n_); });
        if (shots.empty()) shots.assign(selection_.begin(), selection_.end());
        // The lowest one stays where it is.
        for (auto beneath = shots.rbegin(), layer = std::next(beneath); layer != shots.rend();
             beneath = layer++)
            position_layer_after(*layer, *beneath);
    }
    set_undo_action(std::make_shared<undo_position_after>(*this, begins, length, end));
}

void state::position_layer_after(int index, int other)
{
    track_info& layer = layer_at(index);
    layer.begin = math::saturated(std::int64_t{layer_at(other).timeline_out_point()} - layer.in_point());
    if (layer.timeline_end() > tm_n_) set_timeline_length(layer.timeline_end(), true);
    tm_l_ = std::max(tm_l_, layer.timeline_out_point());
}

void state::resize_selected_layer(int begin, int end)
{
    track_info* const layer = selected_layer();
    if (!layer || !layer->can_cover()) return;
    // Strokes are taken back by the number of their frame.
    if (layer->source_type == ti_source_type::brush_sequence && begin < layer->begin)
        forget_undoable_places();
    layer->cover(begin, end);
}

} // namespace jiv
