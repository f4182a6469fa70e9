#include "player/shell/window_areas.h"

#include "player/document/shell_services.h"
#include "player/document/state.h"
#include "player/image/compositing.h"
#include "player/image/ticks.h"
#include "player/shell/cache_marks.h"
#include "player/shell/main_window.h"
#include "player/widgets/window_layout.h"

#include <algorithm>
#include <cstdlib>

window_areas& areas()
{
    static window_areas all;
    return all;
}

namespace {

constexpr lib::color bar_color{255, 48, 48, 48};

bool full_screen_bar_is_up = false;

// While one of these lives, drawing ends above the lower areas.
class cut_below
{
  public:
    cut_below(img::image& image, int height) : image_(image), height_(image.height)
    {
        image.height = std::clamp(height, 0, image.height);
    }
    ~cut_below() { image_.height = height_; }
    cut_below(const cut_below&) = delete;
    cut_below& operator=(const cut_below&) = delete;

  private:
    img::image& image_;
    int height_;
};

// What is left of the timeline while it's hidden: the work area and the current time.
void draw_info_bar(img::image& window, double s)
{
    constexpr lib::color strip{255, 74, 96, 120}, work_area{255, 81, 195, 193}, now{255, 250, 173, 22};
    const jiv::state& document = jiv::document();
    const int top = math::truncated(window.height - 3 * s);
    img::fill_rect(window, {0, top, window.width, window.height}, strip);

    const double pixels_per_frame = (window.width - s) / document.timeline_length();
    const auto draw_tick = [&](double frame, lib::color color) {
        const ui::point at{math::nearest(frame * pixels_per_frame), math::truncated(top + 1.5 * s)};
        img::draw_vertical_tick(window, at, math::truncated(3 * s), color);
    };
    draw_tick(document.work_area_begin(), work_area);
    draw_tick(document.work_area_end(), work_area);
    draw_tick(document.time(), now);
}

void draw_full_screen_bar(img::image& window, ui::point at, double s)
{
    const int top = math::truncated(window.height - 46 * s);
    img::fill_rect(window, {0, top, window.width, window.height}, bar_color);
    areas().full_screen_control_bar.draw(window, at);
}

} // namespace

void paint_all_areas(img::image& window)
{
    apply_cache_news();
    const double s = jiv::shell.ui_scale();
    const bool classic = jiv::document().workspace_mode() == 0;
    lay_out_window(window.width, window.height);
    const int rows = visible_track_rows();
    const ui::point at = window_layout_point();
    {
        const cut_below cut(window, at.y);
        areas().preview.set_position_on_screen(view_position());
        areas().preview.draw(window, {});
        img::fill_rect(window, {window.width - property_panel_width(), 0, window.width, at.y}, bar_color);
        areas().property_panel.draw(window, {});
    }
    img::fill_rect(window, {0, at.y, window.width, window.height}, bar_color);
    if (rows < 0) {
        if (full_screen_bar_is_up) draw_full_screen_bar(window, at, s);
        if (jiv::document().infobar_visible()) draw_info_bar(window, s);
    } else {
        areas().option_bar.draw(window, at);
        areas().control_bar.draw(window, at);
        if (classic) areas().timeline.draw(window, at);
    }
    if (rows > 0) areas().tracks.draw(window, at);
    areas().metadata_viewer.draw(window, at);
}

ui::mouse_handler& find_mouse_handler_at(ui::point at, ui::point size)
{
    lay_out_window(size.x, size.y);
    const int rows = visible_track_rows();
    const ui::point layout = window_layout_point();
    ui::mouse_handler* hit = &ui::null_mouse_handler();
    // Later areas lie on top of earlier ones.
    const auto ask = [&](auto& area, ui::point origin, ui::point room) {
        if (ui::mouse_handler* const handler = area.hit_test(at, origin, room)) hit = handler;
    };

    ask(areas().preview, preview_layout_point(), {std::max(0, size.x - property_panel_width()), size.y});
    if (jiv::document().pp_visible()) ask(areas().property_panel, {}, {size.x, layout.y});
    if (std::abs(at.y - layout.y) < 3) hit = &areas().track_count_handle;

    full_screen_bar_is_up = false;
    if (rows >= 0) {
        ask(areas().option_bar, layout, size);
        ask(areas().control_bar, layout, size);
        ask(areas().timeline, layout, size);
    } else if (jiv::shell.full_screen() && at.y >= layout.y - 80 * jiv::shell.ui_scale()) {
        full_screen_bar_is_up = true;
        ask(areas().full_screen_control_bar, layout, size);
    }
    if (rows > 0) ask(areas().tracks, layout, size);
    ask(areas().metadata_viewer, {}, size);
    return *hit;
}
