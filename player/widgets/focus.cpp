#include "player/widgets/handlers.h"

#include <utility>

namespace ui {

namespace {

std::weak_ptr<ui_focus_handler> focus;

class ending_focus : public quiet_mouse_handler
{
    void click(int, point, bool) override { cancel_focus(); }
};

} // namespace

// The handler may drop its own widget: each call keeps it alive until it returns. It may also take or end the
// focus itself, so the holder is emptied first.

void set_focus(const std::shared_ptr<ui_focus_handler>& handler)
{
    cancel_focus();
    if (!handler) return;
    focus = handler;
    handler->begin();
}

void cancel_focus()
{
    if (const auto handler = std::exchange(focus, {}).lock()) handler->cancel();
}

void commit_focus()
{
    if (const auto handler = std::exchange(focus, {}).lock()) handler->commit();
}

void focus_type_char(char16_t c)
{
    if (const auto handler = focus.lock()) handler->type_char(c);
}

bool has_focus()
{
    return !focus.expired();
}

mouse_handler& null_mouse_handler()
{
    static quiet_mouse_handler handler;
    return handler;
}

mouse_handler& cancel_focus_mouse_handler()
{
    static ending_focus handler;
    return handler;
}

} // namespace ui
