#pragma once

#include "player/document/state.h"
#include "player/widgets/handlers.h"

// The line between the preview and what is below it: whoever drags it chooses how many rows of layers show.
class track_max_mouse_handler final : public ui::mouse_handler
{
  public:
    explicit track_max_mouse_handler(jiv::state& document) : document_(document) {}

    ui::press press_kind(int button, ui::point at, bool double_click) override;
    std::shared_ptr<ui::drag_handler> start_drag(int button, ui::point at) override;
    void click(int button, ui::point at, bool double_click) override;
    void wheel(ui::point, int, int) override {}
    ui::cursor cursor(ui::point) override { return ui::cursor::size_vertical; }
    std::u16string hint(ui::point at) override;

  private:
    jiv::state& document_;
};
