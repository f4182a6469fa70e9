#pragma once

#include "player/image/image.h"
#include "player/views/frame_plan.h"

namespace views {

// The composition as the preview shows it, before anything is drawn over it. Most repaints come without a
// change, for the pointer or the clock; these take the picture that was made before.
class preview_picture
{
  public:
    struct look {
        int width = 0;
        int height = 0;
        bool editing = false; // shows what the selected layer's crop hides
        point parity;         // where the patterns of merged views begin: 0 or 1
        friend bool operator==(const look&, const look&) = default;
    };

    // Into the upper left corner of the window's image.
    void draw(jiv::state& document, const look& wanted, img::image& window);

    // The colour of a pixel as last drawn, in linear light and with what the layers cover.
    img::color_fp color_at(jiv::state& document, point at);

  private:
    look look_;
    frame_plan shown_;
    img::image kept_; // what `shown_` looks like; empty until it's shown again
    point asked_{-1, -1};
    img::color_fp answer_;
};

} // namespace views
