#include "player/widgets/window_layout.h"

#include "player/document/shell_services.h"
#include "player/document/state.h"

#include <algorithm>
#include <cmath>

namespace {

ui::point layout_point, preview_point;

double scale()
{
    return jiv::shell.ui_scale();
}

ui::point layout_of(int width, int height)
{
    return compute_layout_point(width, height, visible_track_rows(height));
}

int preview_width(int width)
{
    return std::max(0, width - property_panel_width());
}

} // namespace

double track_row_pitch()
{
    return math::truncated(19 * scale()) + scale();
}

int timeline_axis_width(int window_width)
{
    return window_width - math::truncated(170 * scale());
}

int property_panel_width()
{
    return jiv::document().pp_visible() ? math::truncated(207 * scale()) : 0;
}

int visible_track_rows(int window_height)
{
    const jiv::state& document = jiv::document();
    if (!document.timeline_visible()) return -1;
    const int fitting = math::truncated((window_height - 75 * scale()) / track_row_pitch());
    return std::max(0, std::min({fitting, document.layer_count(), document.track_max()}));
}

ui::point compute_layout_point(int width, int height, int rows)
{
    const jiv::state& document = jiv::document();
    if (rows < 0) return {width / 2, document.infobar_visible() ? height - 3 : height};
    int y = math::truncated(height - 75 * scale() - track_row_pitch() * rows);
    if (document.workspace_mode() != 0) y = math::truncated(y + 30 * scale()); // it has no timeline
    return {width / 2, y};
}

int lay_out_window(int width, int height)
{
    const int rows = visible_track_rows(height);
    layout_point = compute_layout_point(width, height, rows);
    preview_point = compute_layout_point(preview_width(width), height, rows);
    return rows;
}

ui::point window_layout_point()
{
    return layout_point;
}

ui::point preview_layout_point()
{
    return preview_point;
}

ui::point window_point_to_composition(ui::point at, int width, int height)
{
    const jiv::state& document = jiv::document();
    ui::point middle = layout_of(preview_width(width), height);
    middle.y /= 2;
    const auto image = [](int distance, double zoom, int pan) {
        return math::saturated(std::int64_t{math::nearest(std::floor(distance / zoom))} - pan);
    };
    return {image(at.x - middle.x, document.zoom_x(), document.pan().x),
            image(at.y - middle.y, document.zoom(), document.pan().y)};
}

ui::point window_point_to_preview_centre(ui::point at, int width, int height)
{
    const ui::point middle = layout_of(width, height);
    return {at.x - middle.x, at.y - middle.y / 2};
}
