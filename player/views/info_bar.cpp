#include "player/views/info_bar.h"

#include "player/base/memory_load.h"
#include "player/base/messages.h"
#include "player/base/printed.h"
#include "player/base/text.h"
#include "player/document/shell_services.h"
#include "player/image/text_drawing.h"
#include "player/views/preview_area.h"
#include "player/views/preview_drags.h"
#include "player/views/preview_overlays.h"
#include "player/widgets/scaled.h"
#include "player/widgets/window_layout.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <chrono>

namespace {

using jiv::state;

constexpr lib::color counter_color{255, 255, 255, 255};

std::u16string layer_size_text(const state& document)
{
    const track_info* const layer = document.selected_layer();
    if (!layer) return {};
    return wide_printed("%dx%d", layer->source_width(), layer->source_height());
}

int text_width(const std::u16string& text)
{
    return img::measure_text(text, 0, "default").x;
}

constexpr double mask_size_from = -90, mask_size_to = 22;

std::u16string mask_size_text(const state& document)
{
    const state::size mask = document.mask_size(), shown = document.effective_mask_size();
    const std::u16string size = wide_printed("%dx%d", mask.width, mask.height);
    if (mask == shown) return size;
    const std::u16string zoomed = wide_printed("(%dx%d)", shown.width, shown.height);
    const int room = scaled(mask_size_to) - scaled(mask_size_from) - views::info_text_indent();
    const std::u16string both = size + u" " + zoomed;
    return text_width(both) <= room ? both : zoomed;
}

std::u16string counter_text(const std::string& counter)
{
    return counter.empty() ? u"--" : utf8_to_wide(counter);
}

constexpr double counter_from = 380, counter2_from = 480;

// The second counter makes room for a first one that is long. It ends before the button of the full screen,
// and isn't in the window where the first one leaves it no room.
int second_counter_shift(const preview_area& area, ui::point origin)
{
    const state& document = area.document();
    const int wanted = document.counter_type() == state::counter_type_t::embedded_keycode ? scaled(50) : 0;
    if (!area.shows_full_screen_button(origin)) return wanted;
    const int button = preview_area::full_screen_button_place(origin).x - origin.x - scaled(10);
    const int last = button - views::info_text_indent() - text_width(counter_text(document.counter2_text()));
    const int first = scaled(counter_from) + text_width(counter_text(document.counter_text())) + scaled(8);
    return last < first ? origin.x : std::min(wanted, last - scaled(counter2_from));
}

// How fast frames really follow each other while the composition plays. The window is painted more often than
// that, and at rest hardly at all.
class frame_rate
{
  public:
    // Frames in 100 seconds: the rate that is set, or what is reached when that is less.
    int measured(const state& document)
    {
        const int wanted = document.fpcs();
        if (!document.playing()) {
            seen_ = 0;
            return wanted;
        }
        const double position = document.current_position();
        if (seen_ == 0 || position != position_) {
            position_ = position;
            times_ = {times_[1], times_[2], clock::now()};
            ++seen_;
        }
        if (seen_ < 3) return wanted;
        const auto two_frames = std::chrono::duration_cast<std::chrono::milliseconds>(times_[2] - times_[0]);
        const int one = math::saturated(two_frames.count() / 2);
        // Whole milliseconds make a frame a little longer than it is.
        return one <= 100000 / wanted + 1 ? wanted : 100000 / one;
    }

  private:
    using clock = std::chrono::steady_clock;
    std::array<clock::time_point, 3> times_;
    std::int64_t seen_ = 0; // frames since playback began
    double position_ = 0;
};

std::u16string frame_rate_text(const state& document, int rate)
{
    return wide_printed("%d.%02d%s fps", rate / 100, rate % 100, document.can_drop_frames() ? "*" : "");
}

} // namespace

// --- A spot

int pv_infospot::left(ui::point origin) const
{
    return scaled(traits_.from) + (traits_.shift ? traits_.shift(origin) : 0);
}

int pv_infospot::width() const
{
    return scaled(traits_.to) - scaled(traits_.from);
}

ui::mouse_handler* pv_infospot::hit_test(ui::point at, ui::point origin, ui::point)
{
    const int x = at.x - origin.x - left(origin);
    return x >= 0 && x < width() ? this : nullptr;
}

void pv_infospot::draw(img::image& window, ui::point origin)
{
    views::draw_info_text(
        window, origin,
        {left(origin), width(), traits_.right_aligned, traits_.icon, traits_.text(), traits_.color});
}

ui::press pv_infospot::press_kind(int button, ui::point, bool double_click)
{
    return traits_.drag ? ui::draggable_press(button, double_click) : ui::press::click;
}

drag_ptr pv_infospot::start_drag(int, ui::point)
{
    return traits_.drag ? traits_.drag() : nullptr;
}

void pv_infospot::click(int button, ui::point, bool double_click)
{
    if (button == ui::left_button && traits_.left_click) traits_.left_click(double_click);
    if (button == ui::right_button && traits_.right_click) traits_.right_click();
}

void pv_infospot::wheel(ui::point, int delta, int orientation)
{
    if (traits_.wheel) traits_.wheel(wheel_steps(delta, orientation));
}

std::u16string pv_infospot::hint(ui::point)
{
    return traits_.hint ? traits_.hint() : translate(traits_.key);
}

// --- The mask's size

void pv_mask_edit::draw(img::image& window, ui::point origin)
{
    if (editing_)
        views::draw_typed_text(window, {origin.x + scaled(14 - 85), origin.y + scaled(-1)},
                               utf8_to_wide(text_));
}

void pv_mask_edit::begin()
{
    editing_ = true;
    text_.clear();
}

void pv_mask_edit::type_char(char16_t c)
{
    constexpr std::size_t longest = 16;
    constexpr std::u16string_view allowed = u"0123456789x,/;";
    if (c == 8 && !text_.empty()) text_.pop_back();
    if (allowed.find(c) != allowed.npos && text_.size() < longest) text_ += static_cast<char>(c);
}

void pv_mask_edit::commit()
{
    editing_ = false;
    int width = 0, height = 0;
    const char* const end = text_.data() + text_.size();
    const auto [separator, fault] = std::from_chars(text_.data(), end, width);
    if (fault != std::errc() || separator == end) return;
    if (std::from_chars(separator + 1, end, height).ec != std::errc()) return;
    document_.set_mask_size(width, height); // which refuses what is too small or too large
}

// --- All of them

std::vector<std::shared_ptr<ui_object>> make_infospots(preview_area& area,
                                                       const std::shared_ptr<pv_mask_edit>& mask_edit)
{
    state& document = area.document();
    const pv_infospot::traits spots[] = {
        {.key = "pv_layer_size",
         .icon = "small_icon_layer.tga",
         .from = -192,
         .to = -116,
         .text = [&] { return layer_size_text(document); }},
        {.key = "pv_mask_size",
         .icon = "small_icon_mask.tga",
         .from = mask_size_from,
         .to = mask_size_to,
         .text = [&document, mask_edit] { return mask_edit->editing() ? u"" : mask_size_text(document); },
         .left_click =
             [&document, mask_edit](bool double_click) {
                 document.toggle_mask();
                 if (double_click) ui::set_focus(mask_edit);
             },
         .right_click = [&] { document.show_mask_menu(); }},
        {.key = "pv_volume",
         .icon = "small_icon_volume.tga",
         .from = 22,
         .to = 54,
         .text =
             [&] {
                 return jiv::shell.sound_output_is_open() ? wide_printed("%d", document.volume()) : u"--";
             },
         .left_click =
             [](bool double_click) {
                 if (double_click) jiv::shell.open_sound_output(!jiv::shell.sound_output_is_open());
             },
         .wheel = [&](int steps) { document.set_volume((steps + document.volume() / 10) * 10); },
         .drag = [&] { return volume_drag(document); }},
        {.key = "pv_fps",
         .from = 57,
         .to = 117,
         .text = [&document,
                  rate =
                      frame_rate()]() mutable { return frame_rate_text(document, rate.measured(document)); },
         .right_aligned = true,
         .left_click = [&](bool) { document.toggle_can_drop_frames(); },
         .right_click = [&] { show_frame_drop_menu(document); }},
        {.key = "pv_memory",
         .icon = "small_icon_ram.tga",
         .from = 152,
         .to = 190,
         .text = [] { return wide_printed("%d%%", 100 - memory_load_percent()); },
         .right_click = [&] { show_memory_menu(document); }},
        {.key = "pv_zoom",
         .icon = "small_icon_zoom.tga",
         .from = 218,
         .to = 275,
         .text = [&] { return wide_printed("%d%%", math::nearest(document.zoom() * 100)); },
         .left_click =
             [](bool double_click) {
                 if (double_click) fit_zoom_to_window();
             },
         .right_click = [&] { show_zoom_menu(document); },
         .wheel = [&](int steps) { area.zoom_by_steps(steps); },
         .drag = [&] { return zoom_drag(area, nullptr); }},
        {.key = "pv_aspect",
         .icon = "small_icon_aspect.tga",
         .from = 308,
         .to = 355,
         .text = [&] { return wide_printed("%.3f", document.aspect()); },
         .left_click = [&](bool) { document.aspect_enabled_ = !document.aspect_enabled_; },
         .right_click =
             [&] {
                 double aspect = document.aspect();
                 if (show_aspect_menu(aspect, 0, 0, document)) document.set_aspect(aspect);
             }},
        {.key = "pv_timecode",
         .from = counter_from,
         .to = 460,
         .text = [&] { return counter_text(document.counter_text()); },
         .color = counter_color,
         .right_click = [&] { show_counter_menu(document.counter_type_); },
         .hint = [&] { return counter_hint(document.counter_type()); }},
        {.key = "pv_timecode",
         .from = counter2_from,
         .to = 560,
         .text = [&] { return counter_text(document.counter2_text()); },
         .color = counter_color,
         .right_click = [&] { show_counter_menu(document.counter2_type_); },
         .hint = [&] { return counter_hint(document.counter2_type()); },
         .shift = [&](ui::point origin) { return second_counter_shift(area, origin); }},
    };
    std::vector<std::shared_ptr<ui_object>> made;
    for (const pv_infospot::traits& spot : spots)
        made.push_back(std::make_shared<pv_infospot>(spot));
    return made;
}
