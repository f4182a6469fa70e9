#include "player/shell/window_fitting.h"

#include "player/document/state.h"
#include "player/shell/main_window.h"
#include "player/widgets/window_layout.h"

#include <algorithm>

namespace {

// The preview's part of the window.
ui::point preview_size()
{
    const ui::point view = view_size();
    const int height = compute_layout_point(view.x, view.y, visible_track_rows(view.y)).y;
    return {std::max(0, view.x - property_panel_width()), height};
}

// Empty when there is nothing to see. The pan brings the content into the middle.
ui::point shown_content()
{
    jiv::state& document = jiv::document();
    if (document.mask_type() != jiv::state::mask_type_t::none) {
        const jiv::state::size mask = document.effective_mask_size();
        return {mask.width, mask.height};
    }
    const auto [left, top, right, bottom] = document.extents();
    if (left >= right || top >= bottom) return {};
    document.set_pan({-(left + right) / 2, -(top + bottom) / 2});
    return {math::nearest(document.zoom_x() * (right - left)),
            math::nearest(document.zoom() * (bottom - top))};
}

} // namespace

void fit_zoom_to_window()
{
    jiv::state& document = jiv::document();
    const ui::point room = preview_size();
    document.reset_pan();
    document.reset_zoom();
    document.fit_zoom(room.x, room.y);
}

void fit_zoom_to_mask()
{
    jiv::state& document = jiv::document();
    document.reset_pan();
    document.reset_zoom();
    document.fit_zoom(document.mask_size().width, document.mask_size().height);
}

void reset_pan_and_zoom()
{
    using mask = jiv::state::mask_type_t;
    jiv::state& document = jiv::document();
    // The window may be on its way to the full screen.
    ui::point room = main_window_is_full_screen() ? screen_size() : preview_size();
    if (!main_window_is_full_screen() &&
        (document.mask_type() == mask::crop || document.mask_type() == mask::crop_safe)) {
        const jiv::state::size size = document.effective_mask_size();
        room = {std::min(room.x, size.width), std::min(room.y, size.height)};
    }
    document.fit_zoom(room.x, room.y);
}

void fit_window_to_layers()
{
    if (!window_in_normal_state()) return;
    const ui::point content = shown_content();
    if (content.x <= 0 || content.y <= 0) return;
    const ui::point room = preview_size();
    const ui::point window = main_window_size();
    // What else is in the window keeps its size.
    set_window_size(math::saturated(std::int64_t{window.x} - room.x + content.x),
                    math::saturated(std::int64_t{window.y} - room.y + content.y));
}
