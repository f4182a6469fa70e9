#include "player/views/preview_overlays.h"

#include "player/base/printed.h"
#include "player/base/text.h"
#include "player/document/shell_services.h"
#include "player/image/compositing.h"
#include "player/image/skin.h"
#include "player/image/text_drawing.h"
#include "player/views/frame_plan.h"
#include "player/views/tooltip.h"
#include "player/widgets/scaled.h"
#include "player/widgets/ui_object.h"

namespace views {

namespace {

constexpr lib::color mask_frame{255, 4, 24, 37};
constexpr lib::color outside_mask{0, 76, 76, 76}; // what is left of the picture there
constexpr lib::color safe_blue{255, 59, 169, 161}, safe_orange{255, 251, 174, 23};
constexpr lib::color selection_color{255, 108, 191, 185}, selection_corners{255, 18, 93, 88};
constexpr lib::color origin_fill{153, 13, 50, 78}, origin_lines{255, 150, 213, 255};
constexpr lib::color typed{255, 90, 202, 193};

point moved(point from, point by)
{
    return {within_reach(std::int64_t{from.x} + by.x), within_reach(std::int64_t{from.y} + by.y)};
}

point middle_of(const img::image& window, int width)
{
    return {width / 2, window.height / 2};
}

point origin_of(const img::image& window, int width, const jiv::state& document)
{
    return moved(middle_of(window, width), document.image_to_view({}));
}

point mask_middle(const img::image& window, int width, const jiv::state& document)
{
    return document.mask_transforms_enabled() ? origin_of(window, width, document) : middle_of(window, width);
}

// A cross with gaps beside its middle, its arms `near` to `far` from there.
void draw_broken_cross(img::image& window, point at, double near, double far, double s, lib::color color)
{
    const auto off = [s](int from, double by) { return math::truncated(from + by * s); };
    const auto fill = [&](int left, int top, int right, int bottom) {
        img::fill_rect(window, {left, top, right, bottom}, color);
    };
    const int right = off(at.x, 1), bottom = off(at.y, 1);
    fill(off(at.x, -far), at.y, off(at.x, -near), bottom);
    fill(at.x, off(at.y, -far), right, off(at.y, -near));
    fill(at.x, at.y, right, bottom);
    fill(off(at.x, near + 1), at.y, off(at.x, far + 1), bottom);
    fill(at.x, off(at.y, near + 1), right, off(at.y, far + 1));
}

// Every second pixel of a line one pixel wide, beginning with its first.
void draw_dotted_line(img::image& window, const wide_rect& line, const rect& clip, lib::color color)
{
    const wide_rect seen = intersection(line, widened(clip));
    const std::uint8_t values[4] = {color.blue, color.green, color.red, color.alpha};
    for (std::int64_t y = seen.top; y < seen.bottom; ++y)
        for (std::int64_t x = seen.left; x < seen.right; ++x)
            if ((x - line.left + y - line.top) % 2 == 0)
                for (std::size_t k = 0; k < 4; ++k)
                    if (!window.planes[k].empty()) window.planes[k][y * window.width + x] = values[k];
}

void draw_crop(img::image& window, int width, const wide_rect& crop)
{
    const rect clip{0, 0, width, window.height};
    for (const std::int64_t y : {crop.top, crop.bottom - 1})
        draw_dotted_line(window, {crop.left, y, crop.right, y + 1}, clip, selection_color);
    for (const std::int64_t x : {crop.left, crop.right - 1})
        draw_dotted_line(window, {x, crop.top + 1, x + 1, crop.bottom - 1}, clip, selection_color);
}

// The corners and the middles of the edges, where a layer can be grabbed.
void draw_handles(img::image& window, int width, const rect& frame, point centre, int length)
{
    const rect clip{0, 0, width, window.height};
    const auto grown = [&](int by) {
        return rect{frame.left - by, frame.top - by, frame.right + by, frame.bottom + by};
    };
    const int half = length / 2;
    draw_corner_marks(window, frame, length, selection_corners, clip);
    for (const int by : {1, 0, -1})
        draw_corner_marks(window, grown(by), half + by, selection_color, clip);

    for (const int x : {frame.left - 1, frame.right - 2})
        img::fill_rect(window, {x, centre.y - half, x + 3, centre.y + half}, selection_color);
    for (const int y : {frame.top - 1, frame.bottom - 2})
        img::fill_rect(window, {centre.x - half, y, centre.x + half, y + 3}, selection_color);
}

std::string selection_label(const track_info& layer)
{
    std::string label = layer.name + printed(", %d x %d", layer.source_width(), layer.source_height());
    if (layer.aspect != 1) label += printed(", %.3f", layer.aspect);
    if (layer.scale_x != layer.scale_y)
        label += printed(", %d%% %d%%", layer.scale_x, layer.scale_y);
    else if (layer.scale_x != 100)
        label += printed(", %d%%", layer.scale_x);
    return label;
}

} // namespace

void draw_background_grid(img::image& window, int width, const jiv::state& document)
{
    const point origin = origin_of(window, width, document);
    draw_grid(window, width, origin, document.zoom_x(), document.zoom(),
              visible_rect(document, width, window.height, origin));
}

void draw_mask(img::image& window, int width, const jiv::state& document)
{
    const point middle = mask_middle(window, width, document);
    const jiv::state::size size = document.effective_mask_size();
    const int mask_width = within_reach(size.width), mask_height = within_reach(size.height);
    const rect all{0, 0, width, window.height};
    if (document.mask_type() != jiv::state::mask_type_t::none) {
        const rect frame = rect_around_point(middle, mask_width + 2, mask_height + 2);
        draw_rect_outline(window, frame, mask_frame);
        if (document.mask_type() == jiv::state::mask_type_t::transparent)
            for (const rect& outside :
                 {rect{0, 0, width, frame.top}, rect{0, frame.top, frame.left, frame.bottom},
                  rect{frame.right, frame.top, width, frame.bottom},
                  rect{0, frame.bottom, width, window.height}})
                img::multiply_rect(window, outside, outside_mask);
    }
    const auto safe = document.safe_area();
    if (safe != jiv::state::safe_area_type_t::none)
        draw_safe_area_marks(window, middle, mask_width, mask_height, jiv::shell.ui_scale(),
                             safe == jiv::state::safe_area_type_t::blue ? safe_blue : safe_orange, true, all);
}

void draw_layer_selection(img::image& window, int width, const jiv::state& document, const track_info& layer)
{
    const double s = jiv::shell.ui_scale();
    const track_info::size size = layer.scaled_size(document.zoom_x(), document.zoom());
    const int shown_width = within_reach(size.width), shown_height = within_reach(size.height);
    const point centre = moved(middle_of(window, width), document.image_to_view(layer.pos));
    draw_broken_cross(window, centre, 3, 6, s, selection_color);

    if (shown_width > 0 && shown_height > 0) {
        const rect frame = rect_around_point(centre, math::truncated(shown_width + 2 * s),
                                             math::truncated(shown_height + 2 * s));
        draw_rect_outline(window, frame, selection_color);
        const int shorter = std::min(shown_width, shown_height);
        if (shorter >= 15 * s)
            draw_handles(window, width, frame, centre,
                         scaled(shorter >= 60 * s   ? 20
                                : shorter >= 30 * s ? 10
                                                    : 5));
    }
    if (layer.crop) draw_crop(window, width, crop_rect_in_view(layer, document, {centre.x, centre.y}));

    img::draw_text(utf8_to_wide(selection_label(layer)), 0, "layer_selection", window,
                   {centre.x, centre.y - (shown_height / 2 + 4)}, selection_color, 1, 2);
    img::draw_text(utf8_to_wide(printed("%d, %d", layer.pos.x, layer.pos.y)), 0, "layer_selection", window,
                   {centre.x + 6, centre.y + 4}, selection_color, 0, 0);
}

void draw_origin_marker(img::image& window, int width, const jiv::state& document)
{
    const point origin = origin_of(window, width, document);
    img::fill_rect(window, rect_around_point(origin, scaled(11), scaled(11)), origin_fill);
    draw_rect_outline(window, rect_around_point(origin, scaled(13), scaled(13)), origin_lines);
    draw_broken_cross(window, origin, 3, 16, 1, origin_lines);

    const double s = jiv::shell.ui_scale();
    const rect bounds{scaled(2), scaled(2), math::truncated(width - 2 * s),
                      math::truncated(window.height - 19 * s - 2 * s)};
    const point pan = document.pan();
    draw_tooltip(utf8_to_wide(printed("X: %d  Y: %d", pan.x, pan.y)), window, origin, &bounds);
}

void draw_wipe_bars(img::image& window, int width, jiv::state& document)
{
    point centre = mask_middle(window, width, document);
    if (document.comparison_shown())
        centre = moved(centre, document.image_to_view(comparison_position(document)));
    const point split = document.comparison_split_in_view();
    const jiv::state::size size = document.view_image_size();
    const int thickness = scaled(2);
    const lib::color color = document.comparison_bar_color();

    if (!document.comparison_is_vertical()) {
        const int length = within_reach(math::truncated(document.zoom() * size.height));
        const int left = within_reach(std::int64_t{centre.x} + split.x - scaled(1));
        const int top = centre.y - length / 2;
        document.horizontal_wipe_bar_rect_ = {left, top, left + thickness, top + length};
        img::fill_rect(window, document.horizontal_wipe_bar_rect_, color);
    }
    if (!document.comparison_is_horizontal()) {
        const int length = within_reach(math::truncated(document.zoom_x() * size.width));
        const int left = centre.x - length / 2;
        const int top = within_reach(std::int64_t{centre.y} + split.y);
        rect bar{left, top, left + length, top + thickness};
        if (document.pp_visible() && bar.left < width && width <= bar.right) {
            // It makes room for the panel's edge.
            bar.right = width - 1;
            bar.bottom -= 1;
        }
        document.vertical_wipe_bar_rect_ = bar;
        img::fill_rect(window, bar, color);
    }
}

int info_text_indent()
{
    return scaled(4) + 2 * scaled(5);
}

void draw_info_text(img::image& window, point bottom_centre, const info_text& spot)
{
    const double s = jiv::shell.ui_scale();
    const double lift = window.height < 1000 ? -9.5 : -8.5;
    const int x = bottom_centre.x + spot.x;
    if (const img::image* const icon = find_skin_image(spot.icon))
        img::composite_image(window, *icon, {x + scaled(5), bottom_centre.y + math::truncated(lift * s)});
    const int y = bottom_centre.y + scaled(-1);
    if (spot.right_aligned)
        img::draw_text(spot.text, 0, "default", window, {x + spot.width, y}, spot.color, 2, 2);
    else
        img::draw_text(spot.text, 0, "default", window, {x + info_text_indent(), y}, spot.color, 0, 2);
}

void draw_typed_text(img::image& window, point bottom_left, const std::u16string& text)
{
    img::draw_text(text + u"_", 0, "default", window, bottom_left, typed, 0, 2);
}

} // namespace views
