/*
 * Builds a document with its starting values and keeps track of which layers are selected and how
 * many layer rows are shown. Lookups answer with an index, and the layer count stands for "no such
 * layer", so the pointer versions test against it before they touch the list. Changes to the
 * selection go through an ordered set of indices and raise a flag that take_selection_changed()
 * reads and resets.
 */
#include "player/document/state.h"

#include "player/document/shell_services.h"

#include <algorithm>
#include <ctime>

namespace jiv {

state::state()
{
    creation_timestamp_ = static_cast<std::uint32_t>(std::time(nullptr));
    const int side = math::truncated(512 * shell.ui_scale());
    metadata_.width = metadata_.height = side;
    fs_metadata_.width = fs_metadata_.height = side;
    // Comes last because the hash is taken of the members as they stand.
    remember_composition_hash();
}

state& document()
{
    static state one;
    return one;
}

int state::layer_index_by_id(int id) const
{
    const auto found = std::ranges::find(tracks_, id, &track_info::id);
    return static_cast<int>(found - tracks_.begin());
}

track_info* state::layer_by_id(int id)
{
    const int index = layer_index_by_id(id);
    return index < layer_count() ? &layer_at(index) : nullptr;
}

const track_info* state::layer_by_id(int id) const
{
    return const_cast<state*>(this)->layer_by_id(id);
}

int state::alpha_source_of(const track_info& layer) const
{
    return layer.alpha_source_id == 0 ? layer_count() : layer_index_by_id(layer.alpha_source_id);
}

int state::selected_layer_index() const
{
    return single_selection() ? *selection_.begin() : layer_count();
}

track_info* state::selected_layer()
{
    const int index = selected_layer_index();
    return index < layer_count() ? &layer_at(index) : nullptr;
}

const track_info* state::selected_layer() const
{
    return const_cast<state*>(this)->selected_layer();
}

void state::select_layer(int index)
{
    set_selection({index});
}

void state::set_selection(const std::vector<std::int32_t>& indices)
{
    clear_selection();
    // Indices without a layer are dropped, and the set swallows duplicates.
    for (const int index : indices)
        if (index >= 0 && index < layer_count()) selection_.insert(index);
}

void state::clear_selection()
{
    selection_.clear();
    selection_changed_ = true;
}

void state::toggle_layer_selected(int index)
{
    // Erasing comes first and tells whether the index was selected; only when it wasn't is the
    // range checked and the index added.
    if (selection_.erase(index) == 0 && index >= 0 && index < layer_count()) selection_.insert(index);
    selection_changed_ = true;
}

void state::extend_selection_to(int index)
{
    if (index < 0 || index >= layer_count()) return;
    int first = index;
    int last = index;
    if (has_selection()) {
        // Downwards the range begins at the first selected layer, upwards it ends at the last one.
        if (index < *selection_.begin())
            last = *selection_.rbegin();
        else
            first = *selection_.begin();
    }
    // The old selection goes entirely: with 2 and 5 selected, index 3 leaves 2 and 3, while index
    // 0 gives 0 to 5.
    selection_.clear();
    for (int i = first; i <= last; i++)
        selection_.insert(selection_.end(), i);
    selection_changed_ = true;
}

composition_context state::context_at(double time) const
{
    return {this, time, fpcs_, resolution_, disable_caching_, from_memory_};
}

void state::set_track_max(int rows, int previous)
{
    track_max_ = std::clamp(rows, 0, layer_count());
    // Stored without a limit, since toggle_layer_stack() applies the layer count on reopening: 8
    // remembered rows with 3 layers open as 3.
    if (previous > 0) prev_track_max_ = previous;
}

void state::toggle_layer_stack()
{
    if (track_max_ != 0) {
        if (track_max_ > 0) prev_track_max_ = track_max_;
        track_max_ = 0;
    } else {
        if (prev_track_max_ <= 0) prev_track_max_ = layer_count();
        track_max_ = std::min(layer_count(), prev_track_max_);
    }
}

} // namespace jiv
