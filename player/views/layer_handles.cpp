#include "player/views/layer_handles.h"

#include "player/base/messages.h"
#include "player/document/shell_services.h"
#include "player/views/frame_plan.h"
#include "player/views/layer_drags.h"
#include "player/views/preview_area.h"

#include <algorithm>

namespace {

// From the first, up to but without the second.
bool within(std::int64_t value, std::int64_t from, std::int64_t to)
{
    return value >= from && value < to;
}

// Ctrl scales those that have a size of their own, too.
bool is_resized(const track_info& layer)
{
    return layer.has_settable_size() && !jiv::shell.key_held(jiv::modifier_key::ctrl);
}

} // namespace

// --- Scale and size

drag_ptr pvm_layer_scale::start_drag(int, ui::point at)
{
    const track_info* const layer = area_.document().selected_layer();
    if (!layer) return {};
    const auto drag = is_resized(*layer) ? layer_resize_drag : layer_scale_drag;
    return drag(area_, scale_x_, scale_y_, cursor(at));
}

void pvm_layer_scale::click(int button, ui::point, bool double_click)
{
    track_info* const layer = area_.document().selected_layer();
    if (button != ui::left_button || !double_click || !layer) return;
    if (is_resized(*layer)) {
        const jiv::state::size size = area_.document().new_layer_size();
        if (scale_x_) layer->set_width(size.width);
        if (scale_y_) layer->set_height(size.height);
        return;
    }
    if (scale_x_ && scale_y_)
        layer->scale_x = layer->scale_y = 100;
    else if (scale_x_)
        layer->scale_x = layer->scale_y;
    else
        layer->scale_y = layer->scale_x;
    layer->uniform_scale = true;
}

ui::cursor pvm_layer_scale::cursor(ui::point at)
{
    const track_info* const layer = area_.document().selected_layer();
    if (!layer) return ui::cursor::arrow;
    if (!scale_x_) return ui::cursor::size_vertical;
    if (!scale_y_) return ui::cursor::size_horizontal;
    const ui::point centre = area_.layer_center(*layer);
    return std::int64_t{at.y - centre.y} * (at.x - centre.x) < 0 ? ui::cursor::size_backward_diagonal
                                                                 : ui::cursor::size_forward_diagonal;
}

std::u16string pvm_layer_scale::hint(ui::point)
{
    const track_info* const layer = area_.document().selected_layer();
    if (!layer) return {};
    std::string key = is_resized(*layer) ? "pvm_layer_resize_" : "pvm_layer_scale_";
    if (scale_x_) key += 'x';
    if (scale_y_) key += 'y';
    return translate(key);
}

// --- The crop

drag_ptr pvm_layer_crop::start_drag(int, ui::point at)
{
    if (!area_.document().selected_layer()) return {};
    return crop_edges_drag(area_, edge_x_, edge_y_, cursor(at));
}

void pvm_layer_crop::click(int button, ui::point, bool double_click)
{
    jiv::state& document = area_.document();
    track_info* const layer = document.selected_layer();
    if (button != ui::left_button || !double_click || !layer) return;
    math::rect<int> crop = views::crop_rect(*layer);
    const auto reset = [](edge which, int length, int& from, int& to) {
        if (which == first) from = -(length / 2);
        if (which == last) to = length - length / 2;
    };
    reset(edge_x_, layer->source_width(), crop.left, crop.right);
    reset(edge_y_, layer->source_height(), crop.top, crop.bottom);
    set_crop_rect(*layer, crop);
}

ui::cursor pvm_layer_crop::cursor(ui::point)
{
    if (edge_x_ == none) return ui::cursor::size_vertical;
    if (edge_y_ == none) return ui::cursor::size_horizontal;
    return edge_x_ == edge_y_ ? ui::cursor::size_forward_diagonal : ui::cursor::size_backward_diagonal;
}

std::u16string pvm_layer_crop::hint(ui::point)
{
    return translate("pvm_layer_crop");
}

// --- Where they are: as views::draw_layer_selection() shows them

ui::mouse_handler* layer_handles::hit_test(ui::point at)
{
    jiv::state& document = area_.document();
    const track_info* const layer = document.selected_layer();
    if (!layer) return nullptr;
    const track_info::size shown = layer->scaled_size(document.zoom_x(), document.zoom());
    if (std::min(shown.width, shown.height) < 15 * jiv::shell.ui_scale()) return nullptr;
    const ui::point centre = area_.layer_center(*layer);
    if (auto* const handle = scale_handle_at(at, centre, shown)) return handle;
    if (!layer->crop) return nullptr;
    return crop_handle_at(at, views::crop_rect_in_view(*layer, document, {centre.x, centre.y}));
}

pvm_layer_scale* layer_handles::scale_handle_at(ui::point at, ui::point centre, track_info::size shown)
{
    const double s = jiv::shell.ui_scale();
    const int shorter = std::min(shown.width, shown.height);
    const int inside = math::truncated((shorter >= 60 * s ? 20 : shorter >= 30 * s ? 10 : 5) * s) / 2;
    const int outside = math::truncated(2 * s);
    const auto grown = [s](int length) { return math::truncated(views::within_reach(length) + 2 * s); };
    const views::rect frame = views::rect_around_point(centre, grown(shown.width), grown(shown.height));

    const bool at_side = within(at.x, frame.left - outside, frame.left + inside) ||
                         within(at.x, frame.right - inside, frame.right + outside);
    const bool at_end = within(at.y, frame.top - outside, frame.top + inside) ||
                        within(at.y, frame.bottom - inside, frame.bottom + outside);
    if (at_side && at_end) return &both_;

    // The middles of the edges are thinner.
    const auto on_edge = [s](int value, int from, int to) {
        return within(value, math::truncated(from - s), from + 2) ||
               within(value, math::truncated(to - 2 * s), to + 1);
    };
    if (on_edge(at.x, frame.left, frame.right) && within(at.y, centre.y - inside, centre.y + inside))
        return &width_;
    if (on_edge(at.y, frame.top, frame.bottom) && within(at.x, centre.x - inside, centre.x + inside))
        return &height_;
    return nullptr;
}

pvm_layer_crop* layer_handles::crop_handle_at(ui::point at, const math::rect<std::int64_t>& crop)
{
    const auto near = [](std::int64_t value, std::int64_t line) { return within(value, line - 2, line + 2); };
    const bool across = within(at.x, crop.left - 1, crop.right + 1);
    const bool down = within(at.y, crop.top - 1, crop.bottom + 1);
    const bool top = across && near(at.y, crop.top), bottom = across && near(at.y, crop.bottom);
    const bool left = down && near(at.x, crop.left), right = down && near(at.x, crop.right);
    // Of a crop that is shown very small, the later edges come first.
    const edge x = right ? edge::last : left ? edge::first : edge::none;
    const edge y = bottom ? edge::last : top ? edge::first : edge::none;
    return x == edge::none && y == edge::none ? nullptr : &crop_[x][y];
}
