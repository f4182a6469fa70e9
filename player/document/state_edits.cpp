#include "player/document/undo_records.h"

namespace jiv {

namespace {

template <class Record, class Mode>
void set_selected_mode(state& document, Mode layer_record::*mode, Mode value)
{
    std::map<std::int32_t, Mode> previous;
    for (const int index : document.selection()) {
        track_info& layer = document.layer_at(index);
        previous.emplace(layer.id, std::exchange(layer.*mode, value));
    }
    document.set_undo_action(std::make_shared<Record>(std::move(previous), value));
}

} // namespace

void state::set_selected_alpha_type(img::alpha_type type)
{
    set_selected_mode<undo_alpha_mode_change>(*this, &track_info::alpha_type, type);
}

void state::set_selected_blend_type(img::blend_type type)
{
    set_selected_mode<undo_blend_mode_change>(*this, &track_info::blend_type, type);
}

void state::nudge_selected_layers(point offset)
{
    if (selection_.empty()) return;
    move_selected_layers(offset);
    set_undo_action(std::make_shared<undo_layer_move>(selected_layer_ids(), opposite(offset)));
}

void state::place_selected_layer(point pos)
{
    track_info* const layer = selected_layer();
    if (!layer || layer->pos == pos) return;
    const point old = std::exchange(layer->pos, pos);
    const auto back = [](std::int32_t from, std::int32_t to) {
        return math::saturated(std::int64_t{to} - from);
    };
    set_undo_action(std::make_shared<undo_layer_move>(selected_layer_ids(),
                                                      point{back(pos.x, old.x), back(pos.y, old.y)}));
}

void state::move_selected_layer_by_half(point direction)
{
    const track_info* const layer = selected_layer();
    if (!layer) return;
    const size shown = layer->scaled_size(1, 1);
    const auto moved = [](std::int32_t from, std::int32_t length, int way) {
        return math::saturated(from + std::int64_t{length} / 2 * way);
    };
    place_selected_layer(
        {moved(layer->pos.x, shown.width, direction.x), moved(layer->pos.y, shown.height, direction.y)});
}

} // namespace jiv
