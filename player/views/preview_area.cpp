#include "player/views/preview_area.h"

#include "player/base/command_messages.h"
#include "player/document/shell_services.h"
#include "player/image/compositing.h"
#include "player/views/info_bar.h"
#include "player/views/preview_overlays.h"
#include "player/widgets/button.h"
#include "player/widgets/scaled.h"
#include "player/widgets/window_layout.h"

#include <algorithm>

preview_area::preview_area(jiv::state& document) : document_(document)
{
    const int size = scaled(20);
    fullscreen_button = std::make_shared<ui_button>(
        0, 0, size, size, "small_icon_fullscreen_enter", "", [] { return true; },
        [] { jiv::shell.toggle_full_screen(); });
    const auto edit = std::make_shared<pv_mask_edit>(document);
    mask_edit = edit;
    infospots = make_infospots(*this, edit);
}

void preview_area::draw(img::image& window, ui::point)
{
    try {
        draw_all(window);
        failed_ = false;
    } catch (const std::exception&) {
        // Once is enough: the next paint is only milliseconds away.
        if (!failed_) report_current_exception("preview");
        failed_ = true;
    }
}

void preview_area::draw_all(img::image& window)
{
    const int width = std::max(0, window.width - property_panel_width());
    const bool shift = jiv::shell.key_held(jiv::modifier_key::shift) && jiv::shell.window_active();
    const bool editing = layer_editing || (!panning && shift);

    const bool compares = document_.comparison_enabled();
    if (compares && !compared_) document_.comparison_split_ = {};
    compared_ = compares;
    picture_.draw(document_, {width, window.height, editing, parity_}, window);

    if (panning || document_.grid()) views::draw_background_grid(window, width, document_);
    views::draw_mask(window, width, document_);
    if (editing)
        for (const int index : document_.selection())
            if (index < document_.layer_count())
                views::draw_layer_selection(window, width, document_, document_.layer_at(index));
    if (panning) views::draw_origin_marker(window, width, document_);
    draw_info_bar(window, width);

    if (document_.comparison_enabled()) views::draw_wipe_bars(window, width, document_);
}

void preview_area::draw_info_bar(img::image& window, int width)
{
    const double s = jiv::shell.ui_scale();
    const ui::point origin{width / 2, window.height};
    if (document_.infobar_visible()) {
        constexpr lib::color background{153, 24, 24, 24};
        img::fill_rect(window, {0, math::truncated(window.height - 17 * s), width, window.height},
                       background);
        if (document_.pv_tooltip_enabled() && draw_pixel_readout) draw_pixel_readout(window, origin);
        for (const auto& spot : infospots)
            spot->draw(window, origin);
    }
    if (mask_edit) mask_edit->draw(window, origin);
    if (fullscreen_button && shows_full_screen_button(origin))
        fullscreen_button->draw(window, full_screen_button_place(origin));
}

bool preview_area::shows_full_screen_button(ui::point origin) const
{
    return !jiv::shell.full_screen() &&
           530 * jiv::shell.ui_scale() < full_screen_button_place(origin).x - origin.x;
}

ui::point preview_area::full_screen_button_place(ui::point origin)
{
    const double s = jiv::shell.ui_scale();
    return {origin.x + math::truncated(origin.x - 12 * s), origin.y + math::truncated(-9 * s)};
}
