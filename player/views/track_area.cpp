#include "player/views/track_area.h"

#include "player/base/messages.h"
#include "player/base/text.h"
#include "player/document/shell_services.h"
#include "player/image/compositing.h"
#include "player/image/ticks.h"
#include "player/media/layer_info_text.h"
#include "player/views/body_columns.h"
#include "player/views/track_drags.h"
#include "player/views/track_menus.h"
#include "player/views/track_row_painter.h"
#include "player/widgets/ui_colors.h"
#include "player/widgets/window_layout.h"

#include <algorithm>
#include <cstdlib>

using math::truncated;

namespace {

constexpr lib::color line_color{255, 48, 48, 48};

// What the wheel does to a switch and its level: the first notch switches on, and the last one off.
void turn_level(bool& on, int& level, int notches)
{
    for (; notches > 0; --notches) {
        level = on ? std::min(level + 10, 100) : 10;
        on = true;
    }
    for (; notches < 0 && on; ++notches) {
        level = std::max(level - 10, 0);
        on = level != 0;
    }
}

// A layer that is switched on has to be seen or heard.
bool toggle(bool& on, int& level)
{
    on = !on;
    if (on && level == 0) level = 100;
    return on;
}

// What is wrong with the frame there. Its mark may be a single pixel wide.
std::u16string fault_near(int x, const track_rows& rows, const track_info& layer)
{
    const body_columns body(rows, layer);
    for (const int column : {x, x - 1, x + 1, x - 2, x + 2}) {
        if (column < body.left || column >= body.right) continue;
        const auto [first, end] = body.source_frames_at(column);
        for (int frame = first; frame < end; ++frame) {
            const std::string fault = layer.frame_fault(frame);
            if (!fault.empty()) return u"\n\n" + utf8_to_wide(fault.substr(0, fault.find('\n')));
        }
    }
    return {};
}

class scrolling_drag final : public ui::drag_handler
{
  public:
    explicit scrolling_drag(track_area& area) : area_(area) {}
    void begin(ui::point) override {}
    void move(ui::point at) override { area_.scroll_to(at.y); }
    void end(ui::point at) override { move(at); }
    void cancel() override {}
    ui::cursor cursor(ui::point) override { return ui::cursor::arrow; }
    void draw(ui::point, img::image&) override {}

  private:
    track_area& area_;
};

} // namespace

ui::press track_area::ta_scrollbar::press_kind(int button, ui::point, bool double_click)
{
    return ui::draggable_press(button, double_click);
}

std::shared_ptr<ui::drag_handler> track_area::ta_scrollbar::start_drag(int, ui::point)
{
    return std::make_shared<scrolling_drag>(area_);
}

void track_area::ta_scrollbar::wheel(ui::point, int delta, int orientation)
{
    if (orientation == ui::vertical_wheel) area_.scroll_rows(delta);
}

// --- Layout

int track_area::visible_rows(int height) const
{
    const int fitting = truncated(height / track_row_pitch());
    return fitting > 0 ? std::min(fitting, document_.layer_count()) : document_.layer_count();
}

// The selected layer is always among those that show.
int track_area::scroll_into_view(int rows)
{
    const int count = document_.layer_count(), selected = document_.selected_layer_index();
    first_row_ = std::clamp(first_row_, 0, count - rows);
    if (selected < first_row_) first_row_ = selected;
    if (selected < count && selected >= first_row_ + rows) first_row_ = selected - rows + 1;
    return first_row_;
}

track_rows track_area::rows_at(ui::point origin, ui::point size)
{
    const bool below_timeline = document_.workspace_mode() == 0;
    const int top = origin.y + truncated((below_timeline ? 68 : 38) * jiv::shell.ui_scale());
    const int rows = visible_rows(size.y - top);
    return {document_, {origin.x, top}, size.x, rows, scroll_into_view(rows)};
}

track_area::place track_area::place_at(ui::point at) const
{
    const int row = rows_.row_at(at.y), index = rows_.first + row;
    if (row < 0 || index >= document_.layer_count()) return {};
    return {row, rows_.part_at(at.x, document_.layer_at(index))};
}

ui::mouse_handler* track_area::hit_test(ui::point at, ui::point origin, ui::point size)
{
    rows_ = rows_at(origin, size);
    under_pointer_ = place_at(at);
    if (rows_.count < document_.layer_count() && rows_.scrollbar().contains(at)) {
        under_pointer_ = {};
        return &scrollbar_;
    }
    return under_pointer_.part == track_part::none ? nullptr : this;
}

// --- The mouse. Handlers get the point of the press, which may be another one than that of the last hit
// test.

ui::press track_area::press_kind(int button, ui::point at, bool double_click)
{
    const auto [row, part] = place_at(at);
    if (double_click || part == track_part::none) return ui::press::click;
    const int index = rows_.first + row;
    const bool on_body = part == track_part::body;
    if (button == ui::middle_button && on_body) {
        document_.select_layer(index);
        return ui::press::drag;
    }
    if (button != ui::left_button) return ui::press::click;
    if (part == track_part::visible) return ui::press::undecided;
    if (part == track_part::in || part == track_part::out) {
        document_.select_layer(index);
        return ui::press::drag;
    }
    const bool selects =
        jiv::shell.key_held(jiv::modifier_key::ctrl) || jiv::shell.key_held(jiv::modifier_key::shift);
    if (!on_body || selects) return ui::press::click;
    select_unless_selected(index);
    return ui::press::drag;
}

std::shared_ptr<ui::drag_handler> track_area::start_drag(int button, ui::point at)
{
    const auto [row, part] = place_at(at);
    if (part == track_part::none) return {};
    if (part == track_part::visible && !document_.layer_at(rows_.first + row).has_video()) return {};
    return make_track_drag(document_, rows_, row, part, button);
}

void track_area::click(int button, ui::point at, bool double_click)
{
    const auto [row, part] = place_at(at);
    if (part == track_part::none) return;
    if (button == ui::left_button) left_click(rows_.first + row, part, double_click);
    if (button == ui::right_button) right_click(rows_.first + row, part);
}

void track_area::select_unless_selected(int index)
{
    if (!document_.is_selected(index)) document_.select_layer(index);
}

void track_area::left_click(int index, track_part part, bool double_click)
{
    track_info& layer = document_.layer_at(index);
    switch (part) {
    case track_part::visible:
        if (layer.has_video() && toggle(layer.visible, layer.opacity)) select_unless_selected(index);
        return;
    case track_part::audible:
        if (layer.has_audio()) toggle(layer.audible, layer.volume);
        return;
    case track_part::comparison_letter:
        if (!layer.is_brush_or_text()) document_.assign_comparison_slot(layer.id, -1);
        break;
    default:
        break;
    }
    if (!double_click) {
        if (jiv::shell.key_held(jiv::modifier_key::ctrl)) return document_.toggle_layer_selected(index);
        if (jiv::shell.key_held(jiv::modifier_key::shift)) return document_.extend_selection_to(index);
        return document_.select_layer(index);
    }
    document_.select_layer(index);
    if (part == track_part::number) document_.layer_select_group();
    if (part == track_part::background || part == track_part::body) document_.toggle_pp_visible();
    if (part == track_part::in) layer.reset_in_point();
    if (part == track_part::out) layer.snap_out_point_to_cycles();
}

void track_area::right_click(int index, track_part part)
{
    const track_info& layer = document_.layer_at(index);
    const auto show = [&](const popup_menu& menu) {
        select_unless_selected(index);
        jiv::shell.show_menu(menu);
    };
    if (part == track_part::comparison_letter && !layer.is_brush_or_text())
        show(comparison_slot_menu(document_, layer));
    if (part == track_part::effect) show(effect_menu(document_, layer));
    if (part == track_part::body) show(layer_menu());
}

void track_area::wheel(ui::point at, int delta, int orientation)
{
    const auto [row, part] = place_at(at);
    if (part == track_part::none || part == track_part::number) return;
    track_info& layer = document_.layer_at(rows_.first + row);
    const int notches = (orientation == ui::vertical_wheel ? delta : -delta) / 120;
    if (part == track_part::visible) {
        if (layer.has_video()) turn_level(layer.visible, layer.opacity, notches);
    } else if (part == track_part::audible) {
        if (layer.has_audio()) turn_level(layer.audible, layer.volume, notches);
    } else if (part == track_part::effect) {
        // Masks are left upwards alone, and not found again.
        const int type = static_cast<int>(layer.alpha_type), most = std::max(type, int(img::alpha_type::pm));
        layer.alpha_type = static_cast<img::alpha_type>(std::clamp(type - delta / 120, 0, most));
    } else if (orientation == ui::vertical_wheel) {
        scroll_rows(delta);
    }
}

ui::cursor track_area::cursor(ui::point)
{
    const bool trims = under_pointer_.part == track_part::in || under_pointer_.part == track_part::out;
    return trims ? ui::cursor::size_horizontal : ui::cursor::arrow;
}

std::u16string track_area::hint(ui::point at)
{
    const auto [row, part] = place_at(at);
    if (part == track_part::none) return {};
    const track_info& layer = document_.layer_at(rows_.first + row);
    const auto with_layer = [&](const char* key) {
        return layer_info_text(layer, document_.context()) + fault_near(at.x, rows_, layer) + u"\n\n" +
               translate(key);
    };
    switch (part) {
    case track_part::none:
        break;
    case track_part::number:
        return translate("ta_hotspot_number");
    case track_part::comparison_letter:
        return translate("ta_hotspot_comparison_letter");
    case track_part::visible:
        return layer.has_video() ? translate("ta_hotspot_visible") : std::u16string();
    case track_part::audible:
        return layer.has_audio() ? translate("ta_hotspot_audible") : std::u16string();
    case track_part::effect:
        return translate("ta_hotspot_effect");
    case track_part::background:
        return with_layer("ta_hotspot_background");
    case track_part::in:
        return with_layer("ta_hotspot_track_in");
    case track_part::body:
        return with_layer("ta_hotspot_track_body");
    case track_part::out:
        return with_layer("ta_hotspot_track_out");
    }
    return {};
}

// --- Scrolling. A selected layer that would leave the rows hands the selection on to its neighbour.

void track_area::scroll_rows(int delta)
{
    const int rows = rows_.count;
    for (int notches = delta / 120; notches > 0 && first_row_ > 0; --notches) {
        --first_row_;
        if (document_.selected_layer_index() == first_row_ + rows) document_.layer_select_up();
    }
    for (int notches = delta / 120; notches < 0 && first_row_ + rows < document_.layer_count(); ++notches) {
        if (document_.selected_layer_index() == first_row_) document_.layer_select_down();
        ++first_row_;
    }
}

void track_area::scroll_to(int y)
{
    const int rows = rows_.count, hidden = document_.layer_count() - rows;
    const math::rect<int> bar = rows_.scrollbar();
    if (hidden <= 0) return;
    const std::int64_t place = (std::int64_t{y} - bar.top) * hidden / std::max(bar.height(), 1);
    first_row_ = static_cast<int>(std::clamp<std::int64_t>(place, 0, hidden));
    const int selected = document_.selected_layer_index();
    if (selected == document_.layer_count()) return;
    const int shown = std::clamp(selected, first_row_, first_row_ + rows - 1);
    if (shown != selected) document_.select_layer(shown);
}

// --- Drawing

bool track_area::is_loading_sound() const
{
    return std::ranges::any_of(document_.tracks_,
                               [](const track_info& layer) { return layer.audio_load_progress() < 1; });
}

void track_area::draw(img::image& target, ui::point origin)
{
    const double s = jiv::shell.ui_scale();
    const track_rows rows = rows_at(origin, {target.width, target.height});
    const int header = rows.header_width(), height = rows.rows_height(),
              whole_width = rows.axis_length + header;
    const int left = rows.axis_left - header, middle = rows.top + truncated(s + height / 2);
    const auto fill = [&](int x, int y, double width, double high, lib::color color) {
        img::fill_rect(target, {x, y, x + truncated(width), y + truncated(high)}, color);
    };

    const ui::point centre{origin.x, middle};
    draw_rect_outline(
        target, img::rect_around_point(centre, truncated(2 * s + whole_width), truncated(2 * s + height)),
        line_color);
    fill(left, rows.top + truncated(s), header - s, height, {255, 72, 72, 72});
    for (int row = 1; row <= rows.count; ++row)
        img::draw_horizontal_tick(target,
                                  {rows.centre - header / 2, rows.top + truncated(track_row_pitch() * row)},
                                  whole_width, line_color);

    for (int row = 0; row < rows.count; ++row) {
        if (document_.is_selected(rows.first + row)) {
            const double gap = row + 1 == rows.count ? s : 0;
            fill(rows.header_x(111) + truncated(s), rows.top_of(row), whole_width, track_rows::height() + gap,
                 {255, 36, 36, 36});
        }
        const bool pointed_at = row == under_pointer_.row && rows.first == rows_.first;
        paint_track_row(target, document_, rows, row, pointed_at ? under_pointer_.part : track_part::none);
    }
    if (rows.count < document_.layer_count()) draw_scrollbar(target, rows);

    const auto draw_line = [&](int x, lib::color color) {
        img::draw_vertical_tick(target, {x, middle}, height, color);
    };
    for (const int units : {89, 67, 45, 23, 1})
        draw_line(rows.header_x(units), line_color);
    draw_line(rows.x_of(document_.work_area_begin()), line_color);
    draw_line(rows.x_of(document_.work_area_end()), line_color);
    draw_line(rows.x_of(document_.time()), ui::colors::highlight);
}

void track_area::draw_scrollbar(img::image& target, const track_rows& rows) const
{
    constexpr lib::color thumb_color{255, 136, 136, 136};
    const double s = jiv::shell.ui_scale();
    const math::rect<int> bar = rows.scrollbar();
    img::fill_rect(target, bar, line_color);
    const int height = rows.rows_height(), layers = document_.layer_count();
    const int length =
        std::max(static_cast<int>(std::int64_t{height} * rows.count / layers), truncated(3 * s));
    const double room = height - length;
    math::rect<int> thumb;
    thumb.left = bar.left + truncated(s);
    thumb.top = rows.top + truncated(s + room * rows.first / (layers - rows.count));
    thumb.right = thumb.left + truncated(11 * s);
    thumb.bottom = thumb.top + length;
    draw_panel_box(target, thumb, thumb_color, thumb_color);
}
