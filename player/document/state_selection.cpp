#include "player/document/state.h"

#include <algorithm>

namespace jiv {

void state::layer_select_up()
{
    const int index = selected_layer_index();
    if (index == layer_count() || index > 0) select_layer(index - 1);
}

void state::layer_select_down()
{
    const int index = selected_layer_index();
    if (index == layer_count())
        select_layer(0);
    else if (index + 1 < layer_count())
        select_layer(index + 1);
}

void state::layer_select_all()
{
    for (int i = 0; i < layer_count(); i++)
        selection_.insert(selection_.end(), i);
    selection_changed_ = true;
}

bool state::can_select_group() const
{
    const track_info* const layer = selected_layer();
    return layer && layer->group_id != 0;
}

void state::layer_select_group()
{
    if (!can_select_group()) return;
    const int group = selected_layer()->group_id;
    std::vector<std::int32_t> members;
    for (int i = 0; i < layer_count(); i++)
        if (layer_at(i).group_id == group) members.push_back(i);
    set_selection(members);
}

void state::layer_assign_group()
{
    if (selection_.size() < 2) return;
    constexpr std::int32_t first_group = 100;
    const std::int32_t last = std::ranges::max(tracks_, {}, &track_info::group_id).group_id;
    const std::int32_t group = std::max(first_group, math::sum(last, 1));
    for (const int index : selection_)
        layer_at(index).group_id = group;
}

} // namespace jiv
