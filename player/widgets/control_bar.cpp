#include "player/widgets/control_bar.h"

#include "player/base/messages.h"
#include "player/commands/command_table.h"
#include "player/document/shell_services.h"
#include "player/image/ticks.h"
#include "player/widgets/scaled.h"

control_button::control_button(ui::point position, ui::point size, look shown, std::function<void()> action)
    : button(position, img::rect_around_point({}, size.x, size.y)), look_(std::move(shown)),
      action_(std::move(action))
{
}

void control_button::draw_state(img::image& target, ui::point at, const math::rect<int>&, state shown)
{
    // Held down, it already shows what the release will bring.
    const bool pressed = look_.active() != (shown == held);
    const std::string pressed_form = pressed ? "_pressed" : "", over_form = shown == normal ? "" : "_over";
    const std::string name = look_.image();
    if (name == "fullscreen_exit") {
        draw_skin_image(target, at, look_.prefix + name + (pressed ? pressed_form : over_form));
    } else {
        draw_skin_image(target, at, look_.prefix + "button" + pressed_form + over_form);
        draw_skin_image(target, at, look_.prefix + name + pressed_form);
    }
}

std::u16string control_button::hint(ui::point)
{
    return translate(look_.hint_key);
}

namespace {

bool never()
{
    return false;
}

std::string repeat_mode_image(const jiv::state& document)
{
    using enum jiv::state::repeat_type;
    const auto mode = document.repeat_mode();
    return mode == ping_pong ? "ping-pong" : mode == loop ? "loop" : "play_once";
}

} // namespace

control_area::control_area(jiv::state& document, int y, int step, ui::point size, const std::string& prefix)
{
    using jiv::state;
    const struct {
        const char* hint;
        const char* image;
        void (state::*action)();
        bool (state::*active)() const;
    } table[] = {
        {"ctrl_first_frame", "first_frame", &state::go_to_work_area_begin, nullptr},
        {"ctrl_prev_frame", "prev_frame", &state::prev_frame, nullptr},
        {"ctrl_play_backward", "play_back", &state::toggle_play_backward, &state::playing_backward},
        {"ctrl_play_forward", "play_forward", &state::toggle_play_forward, &state::playing_forward},
        {"ctrl_next_frame", "next_frame", &state::next_frame, nullptr},
        {"ctrl_last_frame", "last_frame", &state::last_frame, nullptr},
        {"ctrl_repeat_mode", nullptr, &state::toggle_repeat, nullptr},
    };
    const int distance = scaled(step);
    int x = -3 * distance;
    for (const auto& entry : table) {
        control_button::look look{entry.hint, [&document] { return repeat_mode_image(document); }, never,
                                  prefix};
        if (entry.image) look.image = [image = entry.image] { return image; };
        if (entry.active) look.active = [&document, active = entry.active] { return (document.*active)(); };
        buttons_.emplace_back(ui::point{x, scaled(y)}, ui::point{scaled(size.x), scaled(size.y)},
                              std::move(look), [&document, action = entry.action] { (document.*action)(); });
        x += distance;
    }
}

ui::mouse_handler* control_area::hit_test(ui::point at, ui::point origin, ui::point size)
{
    ui::mouse_handler* hit = nullptr;
    for (control_button& button : buttons_)
        if (ui::mouse_handler* const handler = button.hit_test(at, origin, size)) hit = handler;
    return hit;
}

void control_area::draw(img::image& target, ui::point origin)
{
    for (control_button& button : buttons_)
        button.draw(target, origin);
}

control_area_fs::control_area_fs(jiv::state& document, int y, int step, ui::point size)
    : control_area(document, y, step, size, "fs_")
{
    buttons_.emplace_back(
        ui::point{0, scaled(y)}, ui::point{scaled(size.x), scaled(size.y)},
        control_button::look{"fullscreen exit", [] { return "fullscreen_exit"; }, never, "fs_"},
        [] { execute_command("toggle_fullscreen"); });
}

void control_area_fs::place_exit(int width)
{
    buttons_.back().set_position(
        {math::truncated(width / 2 - 35 * jiv::shell.ui_scale()), buttons_.back().position().y});
}

ui::mouse_handler* control_area_fs::hit_test(ui::point at, ui::point origin, ui::point size)
{
    place_exit(size.x);
    return control_area::hit_test(at, origin, size);
}

void control_area_fs::draw(img::image& target, ui::point origin)
{
    place_exit(target.width);
    control_area::draw(target, origin);
}
