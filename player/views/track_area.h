#pragma once

#include "player/document/state.h"
#include "player/widgets/ui_object.h"

// One row for each layer, below the timeline and on its axis.
class track_area : public ui_object
{
  public:
    explicit track_area(jiv::state& document) : document_(document) {}

    ui::mouse_handler* hit_test(ui::point, ui::point, ui::point) override { return nullptr; }
    void draw(img::image&, ui::point) override {}

  private:
    [[maybe_unused]] jiv::state& document_;
};
