#include "player/document/state.h"

#include "player/document/shell_services.h"

#include <algorithm>

namespace jiv {

namespace {

constexpr std::int32_t no_layer = -1;

} // namespace

int state::comparison_count() const
{
    return comparison_slot_count - static_cast<int>(std::ranges::count(comparison_slots_, no_layer));
}

int state::comparison_slots_in_use() const
{
    if (comparison_is_quad()) return comparison_count();
    return (comparison_slots_[0] != no_layer) + (comparison_slots_[1] != no_layer);
}

bool state::comparison_shown() const
{
    return comparison_enabled_ && comparison_slots_in_use() > 0;
}

void state::set_comparison_state(img_comparison::state_t layout, bool switch_on)
{
    comparison_state_ = layout;
    if (switch_on) comparison_enabled_ = true;
}

state::point state::comparison_split_in_view() const
{
    return {math::truncated(comparison_split_.x * zoom_x()), math::truncated(comparison_split_.y * zoom())};
}

lib::color state::comparison_bar_color() const
{
    switch (comparison_bar_clr_) {
    case comparison_color_t::green:
        return {255, 59, 169, 161};
    case comparison_color_t::orange:
        return {255, 251, 174, 23};
    default:
        return {255, 255, 255, 255};
    }
}

void state::assign_comparison_slot(int layer_id, int slot)
{
    track_info* const layer = layer_by_id(layer_id);
    if (!layer || slot >= comparison_slot_count) return;

    const auto held = std::ranges::find(comparison_slots_, layer_id);
    const bool was_in = held != comparison_slots_.end();
    if (slot < 0 && !was_in) {
        slot = static_cast<int>(std::ranges::find(comparison_slots_, no_layer) - comparison_slots_.begin());
        if (slot == comparison_slot_count) return;
    }
    if (was_in) *held = no_layer;
    layer->comparison_letter = -1;
    if (slot >= 0) {
        if (track_info* const other = comparison_layer(slot)) other->comparison_letter = -1;
        comparison_slots_[slot] = layer_id;
        layer->comparison_letter = static_cast<std::int16_t>(slot);
    }
}

// What new layers do.
void state::enter_comparison(const track_info& layer)
{
    if (!layer.is_brush_or_text() && layer.has_video()) assign_comparison_slot(layer.id, -1);
}

void state::clear_comparison_slots(bool all)
{
    for (int i = 0; i < layer_count(); i++)
        if (all || is_selected(i)) layer_at(i).comparison_letter = -1;
    rebuild_comparison_slots();
}

void state::rebuild_comparison_slots()
{
    comparison_slots_.fill(no_layer);
    for (track_info& layer : tracks_) {
        // Files may hold any letter, and the same one twice.
        const int letter = layer.comparison_letter;
        if (letter >= 0 && letter < comparison_slot_count && !comparison_layer(letter))
            comparison_slots_[letter] = layer.id;
        else
            layer.comparison_letter = -1;
    }
}

// Versions of a layer may have other sizes.
state::size state::comparison_image_size() const
{
    size largest;
    for (int slot = 0; slot < comparison_slot_count; slot++) {
        const track_info* const layer = comparison_layer(slot);
        if (!layer) continue;
        const size shown = layer->scaled_size(1, 1);
        largest.width = std::max({largest.width, layer->width, shown.width});
        largest.height = std::max({largest.height, layer->height, shown.height});
    }
    return largest;
}

track_info* state::comparison_layer(int slot)
{
    if (slot < 0 || slot >= comparison_slot_count) return nullptr;
    const int id = comparison_slots_[slot];
    return id == no_layer ? nullptr : layer_by_id(id);
}

const track_info* state::comparison_layer(int slot) const
{
    return const_cast<state*>(this)->comparison_layer(slot);
}

int state::comparison_slot(int n) const
{
    for (int slot = 0; slot < comparison_slot_count; slot++)
        if (comparison_slots_[slot] != no_layer && n-- == 0) return slot;
    return -1;
}

char state::comparison_letter(int layer_id) const
{
    const auto found = std::ranges::find(comparison_slots_, layer_id);
    if (layer_id == no_layer || found == comparison_slots_.end()) return ' ';
    return static_cast<char>('A' + (found - comparison_slots_.begin()));
}

state::bar_hit state::comparison_bar_hit(point view) const
{
    const int near = math::truncated(25 * shell.ui_scale());
    const auto hits = [view](const math::rect<std::int32_t>& bar, int beside, int above) {
        return view.x >= bar.left - beside && view.x < bar.right + beside && view.y >= bar.top - above &&
               view.y < bar.bottom + above;
    };
    const bool horizontal = !comparison_is_vertical() && hits(horizontal_wipe_bar_rect_, near, 0);
    const bool vertical = !comparison_is_horizontal() && hits(vertical_wipe_bar_rect_, 0, near);
    if (horizontal && vertical) return bar_hit::both;
    return horizontal ? bar_hit::horizontal_wipe : vertical ? bar_hit::vertical_wipe : bar_hit::none;
}

} // namespace jiv
