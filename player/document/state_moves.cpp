#include "player/document/state.h"

#include <algorithm>

namespace jiv {

std::set<std::int32_t> state::selected_layer_ids() const
{
    std::set<std::int32_t> ids;
    for (const int index : selection_)
        ids.insert(layer_at(index).id);
    return ids;
}

std::vector<std::int32_t> state::selected_layer_begins() const
{
    std::vector<std::int32_t> begins;
    for (const int index : selection_)
        begins.push_back(layer_at(index).begin);
    return begins;
}

void state::set_selected_begins(const std::vector<std::int32_t>& begins)
{
    auto begin = begins.begin();
    for (const int index : selection_) {
        if (begin == begins.end()) return;
        layer_at(index).begin = *begin++;
    }
}

void state::move_layer(int index, point offset)
{
    if (index < 0 || index >= layer_count()) return;
    point& pos = layer_at(index).pos;
    pos = {math::sum(pos.x, offset.x), math::sum(pos.y, offset.y)};
}

void state::move_selected_layers(point offset)
{
    for (const int index : selection_)
        move_layer(index, offset);
}

void state::shift_layer(int index, int frames)
{
    if (index < 0 || index >= layer_count()) return;
    std::int32_t& begin = layer_at(index).begin;
    begin = math::sum(begin, frames);
}

void state::shift_selected_layers(int frames)
{
    for (const int index : selection_)
        shift_layer(index, frames);
}

void state::move_layer_in_stack(int index, int rows)
{
    const int to = math::sum(index, rows);
    if (index < 0 || index >= layer_count() || to < 0 || to >= layer_count()) return;
    const auto layer = tracks_.begin() + index;
    if (rows > 0)
        std::rotate(layer, layer + 1, layer + rows + 1);
    else
        std::rotate(layer + rows, layer, layer + 1);
    select_layer(to);
}

} // namespace jiv
