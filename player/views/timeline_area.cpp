#include "player/views/timeline_area.h"

#include "player/base/format_message.h"
#include "player/base/messages.h"
#include "player/document/shell_services.h"
#include "player/image/skin.h"
#include "player/image/text_drawing.h"
#include "player/image/ticks.h"
#include "player/views/timeline_drags.h"
#include "player/widgets/scaled.h"
#include "player/widgets/ui_colors.h"

#include <cstdlib>

namespace {

using math::truncated;
using enum timeline_hotspot;

// What the parts of the bar do, in the order of timeline_hotspot.
struct hotspot_entry {
    const char* hint_key;
    ui::cursor cursor = ui::cursor::arrow;
    void (jiv::state::*double_click)() = nullptr;
    bool steps_frames = false; // with the wheel
};
const hotspot_entry hotspots[] = {
    {""},
    {"tm_hotspot_0", ui::cursor::size_horizontal, &jiv::state::trim_leading_frames},
    {"tm_hotspot_f", ui::cursor::size_horizontal, &jiv::state::work_area_begin_to_previous_in_point},
    {"tm_hotspot_t", ui::cursor::arrow, &jiv::state::refresh_preload, true},
    {"tm_hotspot_w", ui::cursor::arrow, &jiv::state::refresh_preload, true},
    {"tm_hotspot_l", ui::cursor::size_horizontal, &jiv::state::work_area_end_to_next_out_point},
    {"tm_hotspot_n", ui::cursor::size_horizontal, &jiv::state::fit_timeline_to_layers},
    {"tm_hotspot_a", ui::cursor::arrow, &jiv::state::refresh_preload, true},
};

const hotspot_entry& entry_of(timeline_hotspot hotspot)
{
    return hotspots[static_cast<std::size_t>(hotspot)];
}

ui::point fps_place(const timeline_bar& bar)
{
    const int offset = scaled(-48);
    return {bar.centre.x + offset - bar.length / 2, bar.centre.y};
}

ui::point length_place(const timeline_bar& bar)
{
    const int offset = scaled(39);
    return {bar.centre.x + offset + (bar.length - bar.length / 2), bar.centre.y};
}

} // namespace

timeline_bar timeline_area::bar_at(ui::point origin, int width) const
{
    const double s = jiv::shell.ui_scale();
    return {document_, {origin.x + truncated(55 * s), origin.y + truncated(49 * s)}, width};
}

ui::mouse_handler* timeline_area::hit_test(ui::point at, ui::point origin, ui::point size)
{
    hotspot_ = none;
    if (document_.workspace_mode() != 0) return nullptr;
    bar_ = bar_at(origin, size.x);
    hotspot_ = bar_.hotspot_at(at, document_);
    if (tm_edit_base::box_around(length_place(bar_)).contains(at)) return &length_edit_;
    if (tm_edit_base::box_around(fps_place(bar_)).contains(at)) return &fps_edit_;
    return hotspot_ == none ? nullptr : this;
}

void timeline_area::draw(img::image& target, ui::point origin)
{
    const timeline_bar bar = bar_at(origin, target.width);
    length_edit_.draw(target, length_place(bar));
    draw_bar(target, bar);
    fps_edit_.draw(target, fps_place(bar));
}

void timeline_area::draw_bar(img::image& target, const timeline_bar& bar) const
{
    constexpr lib::color border{255, 48, 48, 48}, number_color{255, 195, 197, 201};
    constexpr lib::color now = ui::colors::highlight;
    const auto [x, y] = bar.centre;
    draw_rect_outline(target, img::rect_around_point(bar.centre, bar.length + 2, bar.height + 2), border);
    draw_rect_outline(target, img::rect_around_point(bar.centre, bar.length, bar.height), border);
    draw_skin_gradient(target, bar.inside, "timeline_bg.tga");
    draw_skin_image(target, {x - bar.length / 2 - scaled(4), y}, "tm_handle_left");
    draw_skin_image(target, {x + (bar.length - bar.length / 2) + scaled(3), y}, "tm_handle_right");

    const int begin = bar.x_of(document_.work_area_begin()), end = bar.x_of(document_.work_area_end());
    const int time = bar.x_of(document_.time());
    draw_skin_gradient(target, bar.rect_of(work_area, document_), "work_area_bg.tga");
    img::draw_vertical_tick(target, {time, y}, bar.inside.height(), now);
    img::draw_vertical_tick(target, {time, bar.inside.top - scaled(4)}, scaled(6), now);
    img::draw_vertical_tick(target, {time, bar.inside.bottom + scaled(4)}, scaled(6), now);
    draw_skin_image(target, {begin + scaled(1), y}, "work_area_handle_left");
    draw_skin_image(target, {end - scaled(1), y}, "work_area_handle_right");

    const auto draw_number = [&](int frame, ui::point at, lib::color color, int align_x, int align_y) {
        img::draw_text(frame_number_text(document_, frame), 0, "timeline.digits", target, at, color, align_x,
                       align_y);
    };
    const auto width_of = [&](int frame) {
        return img::measure_text(frame_number_text(document_, frame), 0, "timeline.digits").x;
    };
    // Beside the brackets.
    draw_number(document_.work_area_begin(), {begin + scaled(4), bar.inside.bottom + 1}, number_color, 0, 2);
    draw_number(document_.work_area_end(), {end - scaled(4), bar.inside.bottom + 1}, number_color, 2, 2);
    const int frame = truncated(document_.time());
    const bool fits = time + scaled(2) + width_of(frame) <= bar.inside.right;
    draw_number(frame, {fits ? time + scaled(2) : time - scaled(1), bar.inside.top - scaled(2)}, now,
                fits ? 0 : 2, 0);
}

ui::press timeline_area::press_kind(int button, ui::point, bool double_click)
{
    return button == ui::right_button || double_click ? ui::press::click : ui::press::drag;
}

std::shared_ptr<ui::drag_handler> timeline_area::start_drag(int button, ui::point)
{
    return make_timeline_drag(document_, bar_, hotspot_, button);
}

void timeline_area::click(int button, ui::point, bool double_click)
{
    const auto action = entry_of(hotspot_).double_click;
    if (button == ui::left_button && double_click && action) (document_.*action)();
    if (button == ui::right_button && hotspot_ == left_handle) show_frame_base_menu();
}

void timeline_area::wheel(ui::point, int delta, int)
{
    if (!entry_of(hotspot_).steps_frames) return;
    for (int i = 0; i < std::abs(delta / 120); ++i)
        delta > 0 ? document_.prev_frame() : document_.next_frame();
}

ui::cursor timeline_area::cursor(ui::point)
{
    return entry_of(hotspot_).cursor;
}

std::u16string timeline_area::hint(ui::point)
{
    const std::u16string text = hotspot_ == none ? std::u16string() : translate(entry_of(hotspot_).hint_key);
    if (hotspot_ != work_area) return text;
    return format_message(text, document_.work_area_end() - document_.work_area_begin()) + u"\n\n" +
           translate("tm_hotspot_w2");
}

void timeline_area::show_frame_base_menu()
{
    const int present = document_.frame_base();
    const auto begins_with = [&](int base, const char* key) {
        return menu_choice(translate(key), 1, present == base,
                           [this, base] { document_.set_frame_base(base); });
    };
    jiv::shell.show_menu({begins_with(0, "frame_base_0"),
                          begins_with(1, "frame_base_1"),
                          {},
                          {format_message(translate("frame_base_set_as_default"), present),
                           [this, present] { document_.set_default_frame_base(present); }}});
}
