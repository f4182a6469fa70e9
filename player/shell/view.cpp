#include "player/shell/view.h"

#include "player/base/command_messages.h"
#include "player/commands/command_table.h"
#include "player/commands/key_bindings.h"
#include "player/document/state.h"
#include "player/shell/commands.h"
#include "player/shell/dropped_files.h"
#include "player/shell/heartbeat.h"
#include "player/shell/held_keys.h"
#include "player/shell/input_dispatch.h"
#include "player/shell/main_window.h"
#include "player/shell/option_words.h"
#include "player/shell/small_dialogs.h"
#include "player/shell/window_areas.h"
#include "player/views/image_widget.h"
#include "player/widgets/shown_messages.h"

#include <QApplication>
#include <QWidget>

#include <algorithm>
#include <cstdio>
#include <set>
#include <stdexcept>
#include <utility>

namespace {

// A key doesn't say what it takes back, as the menu does.
bool is_expected(const std::string& command)
{
    const jiv::state& document = jiv::document();
    return command != "undo" || !document.can_undo() || !document.changed_since_undoable_edit() ||
           undo_earlier_dialog(document.undo_text());
}

// A key that is held goes on with these, and with fields that it sets. All else happens once for each press:
// who holds Delete a moment too long would lose layer after layer, and undo brings back the last one alone.
// clang-format off
const std::set<std::string> steps{
    "next_frame", "prev_frame", "increase_fps", "decrease_fps", "increase_zoom_factor", "decrease_zoom_factor",
    "layer_select_up", "layer_select_down", "layer_move_selected_up", "layer_move_selected_down",
    "layer_shift_left", "layer_shift_right",
    "layer_move_left", "layer_move_right", "layer_move_up", "layer_move_down",
    "layer_half_width_left", "layer_half_width_right", "layer_half_height_up", "layer_half_height_down",
    "layer_next_version", "layer_previous_version", "layer_replace_with_next", "layer_replace_with_previous"};
// clang-format on

bool is_step(const std::string& command)
{
    const std::size_t equals = command.find('=');
    return steps.contains(command) ||
           (equals != command.npos && !command_takes_argument(command.substr(0, equals)));
}

void run_key_bindings(int key)
{
    std::vector<std::string> words;
    if (!commands_for_key(key, words) && key == Qt::Key_Escape && main_window_is_full_screen())
        words = {"toggle_fullscreen"};
    if (is_key_repetition() && !(std::ranges::all_of(words, is_step) && is_last_key_down())) return;
    for (const std::string& word : words)
        if (is_expected(word)) expand_and_execute_option_word(pressed_command(word));
    std::fflush(stdout); // as after a command line
}

ui::mouse_handler& handler_at(ui::point at)
{
    const ui::point size = view_size();
    return size.x <= 0 || size.y <= 0 ? ui::null_mouse_handler() : find_mouse_handler_at(at, size);
}

// Fields take text as it's written in the user's language; anywhere else each key is for itself.
void follow_focus()
{
    if (QWidget* const widget = view_widget())
        widget->setAttribute(Qt::WA_InputMethodEnabled, ui::has_focus());
}

class view final : public image_widget_client
{
  public:
    const img::image& paint(int width, int height) override;
    void mouse_press(int button, ui::point at, bool double_click) override
    {
        const command_messages_shown messages;
        input.mouse_press(button, at, double_click);
        follow_input();
    }
    void mouse_release(int button, ui::point at) override
    {
        const command_messages_shown messages;
        input.mouse_release(button, at);
        follow_input();
    }
    void mouse_move(ui::point at) override
    {
        input.mouse_move(at);
        follow_input();
    }
    void wheel(ui::point at, int delta, int orientation) override
    {
        input.wheel(at, delta, orientation);
        follow_input();
    }
    void key_press(int key, const std::u16string& text) override
    {
        constexpr int modifiers =
            Qt::ShiftModifier | Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier;
        const command_messages_shown messages;
        input.key_press(key, static_cast<int>(QGuiApplication::keyboardModifiers()) & modifiers, text,
                        main_window_cursor_pos());
        follow_input();
    }
    bool uses_key(int key) override
    {
        std::vector<std::string> words;
        return input.drag_in_progress() || ui::has_focus() ||
               (commands_for_key(key, words) && !words.empty());
    }
    void type_text(const std::u16string& text) override
    {
        for (const char16_t c : text)
            ui::focus_type_char(c);
        follow_input();
    }
    void released() override { follow_input(); }
    void drop_files(const std::vector<std::string>& paths, Qt::KeyboardModifiers held) override;
    void display_failed() override { view_has_failed(); }

    input_dispatch input{{handler_at, set_view_cursor, run_key_bindings}};
    img::image image = img::construct_image("BGRA", 8, 8, 8);

  private:
    void paint_areas(int width, int height);
    void follow_input();

    bool failed_ = false;
};

view& the_view()
{
    static view only;
    return only;
}

// Whatever goes wrong, the composition isn't lost over it: the window keeps the picture that it has.
const img::image& view::paint(int width, int height)
{
    jiv::document().from_memory_ = true;
    try {
        paint_areas(width, height);
        failed_ = false;
    } catch (const std::exception& error) {
        const command_messages_on messages;
        if (!std::exchange(failed_, true)) report_exception("paint", error);
    }
    jiv::document().from_memory_ = false;
    return image;
}

// After whatever the user does, the window may look different.
void view::follow_input()
{
    follow_focus();
    request_repaint();
}

void view::paint_areas(int width, int height)
{
    if (image.width != width || image.height != height)
        image = img::construct_image("BGRA", 8, width, height);
    follow_focus();
    const ui::point pointer = main_window_cursor_pos();
    const bool inside = pointer.x >= 0 && pointer.x < width && pointer.y >= 0 && pointer.y < height;
    input.follow_pointer(pointer);
    const bool was_waiting = areas().preview.is_waiting();
    paint_all_areas(image);
    if (was_waiting && !areas().preview.is_waiting()) wake(); // time has stood still for this frame
    const bool elsewhere = ui::has_focus() || QApplication::activePopupWidget(); // in a field or a menu
    input.draw_feedback(image, pointer, inside && main_window_is_active() && !elsewhere);
}

void view::drop_files(const std::vector<std::string>& paths, Qt::KeyboardModifiers held)
{
    const command_messages_shown messages;
    open_dropped_paths(paths, held & Qt::ControlModifier, held & Qt::AltModifier, held & Qt::ShiftModifier);
    request_repaint();
}

} // namespace

QWidget* make_view(bool use_opengl)
{
    return make_image_widget(the_view(), use_opengl);
}

const img::image& window_image()
{
    return the_view().image;
}

img::image copy_window_image()
{
    const ui::point size = view_size();
    if (size.x <= 0 || size.y <= 0 || window_image().width < size.x)
        throw std::runtime_error("There is no window to take a picture of");
    img::image copy = window_image();
    copy.names[3] = 0;
    copy.bits[3] = 0;
    copy.planes[3] = {};
    return copy;
}

lib::color window_pixel_at(ui::point at)
{
    const img::image& image = window_image();
    if (at.x < 0 || at.x >= image.width || at.y < 0 || at.y >= image.height) return {255, 0, 0, 0};
    const std::size_t i = static_cast<std::size_t>(at.y) * image.width + at.x;
    return {image.planes[3][i], image.planes[2][i], image.planes[1][i], image.planes[0][i]};
}

bool ui_drag_in_progress()
{
    return the_view().input.drag_in_progress();
}

bool is_user_busy()
{
    const input_dispatch& input = the_view().input;
    return input.drag_in_progress() || input.is_at_work() || QApplication::activeModalWidget() ||
           QApplication::activePopupWidget();
}

bool advance_hint_clock(int milliseconds)
{
    return the_view().input.advance_hint_clock(milliseconds);
}
