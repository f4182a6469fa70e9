#pragma once

#include "player/document/state.h"
#include "player/widgets/ui_object.h"

// The frame axis with the work area and the current time.
class timeline_area : public ui_object
{
  public:
    explicit timeline_area(jiv::state& document) : document_(document) {}

    ui::mouse_handler* hit_test(ui::point, ui::point, ui::point) override { return nullptr; }
    void draw(img::image&, ui::point) override {}

  private:
    [[maybe_unused]] jiv::state& document_;
};
