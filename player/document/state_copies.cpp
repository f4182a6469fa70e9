#include "player/document/undo_records.h"

#include "player/media/frame_cache.h"

#include <algorithm>

namespace jiv {

// The copy is a layer of its own; the selection stays.
void state::copy_layer(int from, int to)
{
    track_info copy = layer_at(from);
    copy.renew_id();
    copy.release_media();
    tracks_.insert(tracks_.begin() + to, std::move(copy));
    show_more_rows(1);
}

void state::layer_duplicate()
{
    if (selection_.empty()) return;
    const int place = *selection_.rbegin() + 1; // behind all of them, in their order
    for (auto index = selection_.rbegin(); index != selection_.rend(); ++index) {
        copy_layer(*index, place);
        layer_at(place).name += "'";
        enter_comparison(layer_at(place));
    }
}

// The layer count when there is none.
int state::layer_to_split() const
{
    const int now = math::truncated(tm_t_);
    const auto splits = [now](const track_info& layer) {
        return layer.timeline_in_point() < now && now < layer.timeline_out_point();
    };
    if (selected_layer() && splits(*selected_layer())) return selected_layer_index();
    if (std::ranges::count_if(tracks_, splits) != 1) return layer_count();
    return static_cast<int>(std::ranges::find_if(tracks_, splits) - tracks_.begin());
}

void state::layer_duplicate_and_split()
{
    const int index = layer_to_split();
    if (index == layer_count()) return;
    if (index != selected_layer_index()) select_layer(index);
    copy_layer(index, index + 1);
    const int now = math::truncated(tm_t_);
    layer_at(index + 1).set_timeline_out_point(now);

    // In points lie in a layer's first cycle: one that repeats begins again in the cycle that is cut.
    track_info& rest = layer_at(index);
    const int out = rest.timeline_out_point();
    rest.begin += (now - rest.begin) / rest.length() * rest.length();
    rest.set_in_out_points(now - rest.begin, out - rest.begin);
    rest.fade_in = layer_at(index + 1).fade_out = 0; // nothing fades at the cut
}

void state::layer_delete_selected()
{
    if (selection_.empty()) return;
    const std::vector<std::int32_t> indices(selection_.begin(), selection_.end());
    std::vector<track_info> deleted;
    deleted.reserve(indices.size());
    clear_comparison_slots(false);
    for (const int index : indices)
        deleted.push_back(std::move(layer_at(index)));
    for (auto index = indices.rbegin(); index != indices.rend(); ++index)
        tracks_.erase(tracks_.begin() + *index);
    for (track_info& layer : deleted) {
        layer.cancel_preload();
        // Others may show frames of the same folder or movie.
        if (std::ranges::count(tracks_, layer.path, &track_info::path) == 0) layer.invalidate_all();
    }
    timeline_length_fixed_ = false;
    select_layer(std::min(indices.front(), layer_count() - 1));
    set_undo_action(std::make_shared<undo_delete_layer>(*this, indices, std::move(deleted)));
}

void state::layer_delete_all()
{
    forget_layers();
    flush_frame_cache();
}

void state::forget_layers()
{
    tracks_.clear();
    clear_selection();
    rebuild_comparison_slots();
    timeline_length_fixed_ = false;
    track_max_ = 0;
    prev_track_max_ = 0;
}

} // namespace jiv
