/*
 * Decides what the mouse does over the preview. A press goes through hit_test(), which finds who
 * takes the point and records the origin, then press_kind(), which tells clicks from drags, and
 * then either start_drag() or click(). The modifier keys are read afresh at each of these steps,
 * so press_kind() and start_drag() have to agree on what a combination means. The wheel and the
 * anchored zoom drag share zoom_about_point().
 */
#include "player/views/preview_area.h"

#include "player/base/usage.h"
#include "player/commands/command_table.h"
#include "player/document/shell_services.h"
#include "player/views/brush_drags.h"
#include "player/views/frame_plan.h"
#include "player/views/layer_drags.h"
#include "player/views/preview_drags.h"
#include "player/widgets/scaled.h"
#include "player/widgets/text_editing.h"

#include <algorithm>

namespace {

using jiv::modifier_key;
using jiv::state;

bool is_held(modifier_key key)
{
    return jiv::shell.key_held(key);
}

// A right click opens one of these.
const command_menu full_screen_menu = {"reset_pan_and_zoom", "-", "toggle_fullscreen"};
const command_menu context_menu = {"reset_pan_and_zoom",
                                   "-",
                                   "toggle_fullscreen",
                                   "-",
                                   "toggle_timeline",
                                   "toggle_layer_stack",
                                   "toggle_infobar",
                                   "toggle_property_panel",
                                   "toggle_pv_pixel_info",
                                   "-",
                                   "toggle_mask",
                                   "toggle_grid",
                                   "toggle_vsync",
                                   "-",
                                   "resize_window_to_fit",
                                   "-",
                                   "mail_screen_as_jpeg",
                                   "mail_screen_as_png",
                                   "-",
                                   "clipboard_copy_mask",
                                   "clipboard_copy_screen",
                                   "-",
                                   "clipboard_paste",
                                   "clipboard_paste_frame",
                                   "clipboard_paste_image",
                                   "-",
                                   "internal_copy_color"};

} // namespace

// --- What is where

ui::point preview_area::layer_center(const track_info& layer) const
{
    // The view offset counts from the middle of the preview: with the middle at 300, 200 and a
    // zoom of 1, a layer at 40, 10 is centred on 340, 210. Adding in 64 bits keeps a far-off layer
    // from overflowing before within_reach() brings it into range.
    const state::point off = document_.image_to_view(layer.pos);
    return {views::within_reach(std::int64_t{centre().x} + off.x),
            views::within_reach(std::int64_t{centre().y} + off.y)};
}

// The layer counts as at least this many pixels wide and high, so one that has shrunk to almost
// nothing can still be grabbed.
bool preview_area::layer_is_under(ui::point at, const track_info& layer, int least) const
{
    const track_info::size shown = layer.scaled_size(document_.zoom_x(), document_.zoom());
    return views::rect_around_point(layer_center(layer), std::max(least, views::within_reach(shown.width)),
                                    std::max(least, views::within_reach(shown.height)))
        .contains(at);
}

// False when there is no single selected layer. Neither visibility nor other layers at the same
// point matter here.
bool preview_area::point_on_selected_layer(ui::point at) const
{
    const track_info* const layer = document_.selected_layer();
    return layer && layer_is_under(at, *layer, 3);
}

// The lowest index wins where layers overlap. Hidden layers are passed over unless selected. When
// nothing is hit the result is layer_count(), which is no valid index, so callers have to compare
// before using it.
int preview_area::layer_at_point(ui::point at) const
{
    const int least = scaled(3);
    int i = 0;
    for (; i < document_.layer_count(); ++i) {
        const track_info& layer = document_.layer_at(i);
        if (!layer.visible && i != document_.selected_layer_index()) continue;
        if (layer_is_under(at, layer, least)) break;
    }
    return i;
}

ui::mouse_handler* preview_area::hit_test(ui::point at, ui::point origin, ui::point size)
{
    origin_ = origin;
    // Asked before the height is checked, so the button gets its press wherever it is placed.
    if (fullscreen_button && shows_full_screen_button(origin))
        if (auto* const hit = fullscreen_button->hit_test(at, full_screen_button_place(origin), size))
            return hit;
    if (at.y >= origin.y) return nullptr;
    // origin.y is the bottom of the picture, and the info bar takes the lowest 17 pixels at a
    // scale of 1: with an origin at 400, from 383 on. Between two spots the answer is null, so
    // that a press there does not reach the picture.
    if (document_.infobar_visible() && at.y >= origin.y - 17 * jiv::shell.ui_scale()) {
        for (const auto& spot : infospots)
            if (auto* const hit = spot->hit_test(at, origin, size)) return hit;
        return nullptr;
    }
    if (is_held(modifier_key::shift))
        if (auto* const hit = handles_.hit_test(at)) return hit;
    return this;
}

// --- Presses

ui::press preview_area::press_kind(int button, ui::point, bool double_click)
{
    const bool right = button == ui::right_button;
    // On a layer that can be painted the right button draws, which leaves ctrl with the right
    // button as the way to the menu.
    if (document_.can_paint_selected_layer())
        return right && is_held(modifier_key::ctrl) ? ui::press::click : ui::press::drag;
    if (right) return ui::press::click;
    // A double click with shift has to arrive as a click, since click() is where text editing
    // starts.
    if (is_held(modifier_key::shift)) return double_click ? ui::press::click : ui::press::drag;
    // A plain left press may still become a double click that adds a layer, so it stays open.
    // While comparing it is a drag at once.
    return button != ui::left_button || document_.comparison_enabled() ? ui::press::drag
                                                                       : ui::press::undecided;
}

// The order of the tests settles combinations: shift moves layers even where a brush could paint,
// and alt without ctrl pans before any brush is considered. Null means that no drag begins.
drag_ptr preview_area::start_drag(int button, ui::point at)
{
    const bool shift = is_held(modifier_key::shift), alt = is_held(modifier_key::alt),
               ctrl = is_held(modifier_key::ctrl);
    const bool paints = document_.can_paint_selected_layer();
    switch (button) {
    case ui::left_button: {
        if (shift) return move_layers(button, at);
        if (alt && !ctrl) return pan_drag(*this);
        if (paints && ctrl) return alt ? brush_color_drag(document_) : brush_size_drag(document_, true);
        if (paints) return brush_drag(*this, false);
        using hit = state::bar_hit;
        // Beside the bars the left button scrubs, just as it does without a comparison.
        const hit bar = document_.comparison_enabled() ? document_.comparison_bar_hit(at) : hit::none;
        return bar == hit::none ? frame_drag(document_) : comparison_drag(document_, bar);
    }
    case ui::right_button:
        return paints ? brush_drag(*this, true) : nullptr;
    case ui::middle_button:
        if (shift) return move_layers(button, at);
        return alt ? zoom_drag(*this, ctrl ? &at : nullptr) : pan_drag(*this);
    default:
        return nullptr;
    }
}

drag_ptr preview_area::move_layers(int button, ui::point at)
{
    const bool left = button == ui::left_button;
    const track_info* const selected = document_.selected_layer();
    // Inside the crop rectangle of the selected layer a left press moves the crop window and
    // leaves the layer where it is.
    if (left && selected && selected->crop) {
        const ui::point centre = layer_center(*selected);
        if (views::crop_rect_in_view(*selected, document_, {centre.x, centre.y}).contains({at.x, at.y}))
            return crop_window_drag(*this);
    }
    if (selected && left) usage.layer_transformations_used = true;
    // With one layer selected, only a left press on it without alt keeps it; alt or the middle
    // button picks afresh what is under the pointer. Without a single selected layer, an existing
    // selection is kept and moved from anywhere.
    const bool keeps_selection = selected ? left && !is_held(modifier_key::alt) && point_on_selected_layer(at)
                                          : document_.has_selection();
    if (!keeps_selection) {
        const int under = layer_at_point(at);
        // A middle press selects nothing when no layer was selected before.
        if (under == document_.layer_count() || (!left && !selected)) return nullptr;
        document_.select_layer(under);
    }
    return layer_drag(*this, !keeps_selection);
}

void preview_area::click(int button, ui::point at, bool double_click)
{
    if (button == ui::right_button) {
        // The pixel is read before the menu opens, as the menu could cover it.
        jiv::shell.remember_picked_color(jiv::shell.window_pixel(at));
        jiv::shell.show_menu(menu_of_commands(jiv::shell.full_screen() ? full_screen_menu : context_menu));
    } else if (button == ui::left_button && double_click) {
        if (!is_held(modifier_key::shift))
            execute_command("add_layer");
        else if (point_on_selected_layer(at))
            edit_selected_text_layer(document_);
    }
}

// --- The wheel, and the pointer

void preview_area::wheel(ui::point at, int delta, int orientation)
{
    // Both are taken before the steps change the zoom, because zoom_about_point() needs the old
    // pair.
    const state::point_fp pan = document_.pan_position();
    const double zoom = document_.zoom();
    zoom_by_steps(wheel_steps(delta, orientation));
    if (is_held(modifier_key::ctrl)) zoom_about_point(at, pan, zoom);
}

void preview_area::zoom_by_steps(int steps)
{
    for (; steps > 0; --steps)
        document_.zoom_in_step();
    for (; steps < 0; ++steps)
        document_.zoom_out_step();
}

// To be called after the zoom has changed; pan and zoom are the values from before. The pan shifts
// by the distance from the middle times the difference of the inverse zooms. Going from 2 to 4 at
// 100 pixels right of the middle, k is -0.25 and the pan changes by -25. Horizontally the aspect
// stretches the picture as well, hence the division.
void preview_area::zoom_about_point(ui::point at, state::point_fp pan, double zoom)
{
    const double k = 1 / document_.zoom() - 1 / zoom;
    document_.set_pan_position(
        {pan.x + (at.x - centre().x) * k / document_.aspect(), pan.y + (at.y - centre().y) * k});
}

// Shared by hovering and by the comparison drag, so the pointer looks the same before and during
// the pull.
ui::cursor cursor_of_wipe_bar(state::bar_hit bar)
{
    switch (bar) {
    case state::bar_hit::vertical_wipe:
        return ui::cursor::split_vertical;
    case state::bar_hit::horizontal_wipe:
        return ui::cursor::split_horizontal;
    case state::bar_hit::both:
        return ui::cursor::size_all;
    default:
        return ui::cursor::arrow;
    }
}

ui::cursor preview_area::cursor(ui::point at)
{
    if (document_.can_paint_selected_layer()) return ui::cursor::cross;
    return document_.comparison_enabled() ? cursor_of_wipe_bar(document_.comparison_bar_hit(at))
                                          : ui::cursor::arrow;
}
