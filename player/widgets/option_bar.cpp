#include "player/widgets/option_bar.h"

#include "player/base/messages.h"
#include "player/commands/command_table.h"
#include "player/document/shell_services.h"
#include "player/image/ticks.h"
#include "player/widgets/option_table.h"
#include "player/widgets/scaled.h"

#include <algorithm>

namespace {

bool command_exists(const std::string& name)
{
    return std::ranges::any_of(list_commands(), [&](const command* known) { return known->usage == name; });
}

} // namespace

option_button::option_button(ui::point position, ui::point size, entry what)
    : button(position, img::rect_around_point({}, size.x, size.y)), entry_(std::move(what)),
      enabled_(entry_.left_command.empty() || command_exists(entry_.left_command))
{
}

bool option_button::is_separator() const
{
    return entry_.image == option_separator;
}

void option_button::activate()
{
    if (!entry_.left_command.empty()) execute_command(entry_.left_command);
    if (entry_.left_click) entry_.left_click();
}

void option_button::right_click()
{
    if (entry_.right_click) entry_.right_click();
}

void option_button::draw_state(img::image& target, ui::point at, const math::rect<int>&, state shown)
{
    std::string name = entry_.image;
    if (entry_.image_form) name += entry_.image_form();
    if (shown == disabled) return draw_skin_image(target, at, name + "_inactive");
    // Held down, it already shows what the release will bring.
    const bool active = entry_.active && entry_.active();
    if (active != (shown == held) && !name.ends_with("_pressed")) name += "_pressed";
    if (shown != normal) name += "_over";
    draw_skin_image(target, at, name);
}

std::u16string option_button::hint(ui::point)
{
    const std::u16string text = translate(entry_.hint_key);
    return entry_.hint ? entry_.hint(text) : text;
}

option_area::option_area(jiv::state& document, int y) : document_(document), y_(scaled(y))
{
    rebuild();
}

int option_area::add(int x, std::vector<option_button::entry> table)
{
    const int step = scaled(24), gap = scaled(16), side = scaled(25);
    for (option_button::entry& entry : table) {
        const bool separates = entry.image == option_separator;
        const ui::point place{separates ? x - (step - gap) / 2 : x, y_};
        const ui::point size = separates ? ui::point{} : ui::point{side, side};
        buttons_.push_back(std::make_shared<option_button>(place, size, std::move(entry)));
        x += separates ? gap : step;
    }
    return x;
}

void option_area::rebuild()
{
    buttons_.clear();
    if (document_.workspace_mode() != 0) {
        add(scaled(-365), playback_options(document_));
        note_left_places();
        last_button_minimum_x_ = scaled(500);
        return;
    }
    add(scaled(-701), left_options(document_));
    note_left_places();
    last_button_minimum_x_ = add(scaled(300), right_options(document_)) + scaled(16);
    add(last_button_minimum_x_, {panel_option(document_)});
    show_button(preload_button, !document_.caching_disabled());
}

void option_area::show_button(int index, bool enabled)
{
    if (index >= 0 && index < std::ssize(buttons_)) buttons_[index]->set_enabled(enabled);
}

// All that there are at the moment.
void option_area::note_left_places()
{
    left_.clear();
    double separators = 0;
    for (const auto& button : buttons_) {
        const double half = button->is_separator() ? 0.5 : 0;
        separators += half;
        left_.push_back({button->position().x, separators});
        separators += half;
    }
}

// In a narrow window they move towards the playback buttons, and then closer together.
void option_area::place_left_buttons(int width)
{
    const int outside = std::max(0, scaled(15) - width / 2 - left_.front().x);
    const int free = scaled(-289) - left_.back().x;
    const double gaps = left_.back().separators;
    const double closer = std::clamp<double>(outside - free, 0, gaps * scaled(12));
    const double shift = std::min<double>(outside, free + closer);
    for (std::size_t i = 0; i < left_.size(); ++i)
        buttons_[i]->set_position(
            {math::nearest(left_[i].x + shift - closer * left_[i].separators / gaps), y_});
}

// It stands above the panel that it shows, where there is room.
void option_area::place_last_button(int width)
{
    if (document_.workspace_mode() != 0) return;
    const double s = jiv::shell.ui_scale();
    const int above_panel = math::truncated(width / 2 - 103.5 * s - 10 * s);
    buttons_.back()->set_position({std::max(last_button_minimum_x_, above_panel), y_});
}

ui::mouse_handler* option_area::hit_test(ui::point at, ui::point origin, ui::point size)
{
    place_left_buttons(size.x);
    place_last_button(size.x);
    ui::mouse_handler* hit = nullptr;
    for (const auto& button : buttons_)
        if (ui::mouse_handler* const handler = button->hit_test(at, origin, size)) hit = handler;
    return hit;
}

void option_area::draw(img::image& target, ui::point origin)
{
    place_left_buttons(target.width);
    place_last_button(target.width);
    for (const auto& button : buttons_)
        button->draw(target, origin);
}
