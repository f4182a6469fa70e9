#pragma once

#include "player/image/image.h"
#include "player/views/compositor.h"
#include "player/views/shown_moment.h"

#include <memory>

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

    // Into the upper left corner of the window's image. When that fails, the last picture is there.
    void draw(jiv::state& document, const look& wanted, img::image& window);

    // Whether frames of the current time are still being read. Until they arrive, the preview shows the last
    // time that was complete.
    bool is_waiting() const { return moment_.is_waiting(); }

    // The colour of a pixel as last drawn, in linear light and with what the layers cover.
    img::color_fp color_at(jiv::state& document, point at);

  private:
    struct rendering {
        explicit rendering(frame_plan made) : plan(std::move(made)), composite(plan) {}
        const frame_plan plan;
        const compositor composite; // of use as long as the document still gives the same plan
    };

    // Rows of one of a plan's frames.
    struct painting {
        int frame;
        row_range rows;
    };

    void render(jiv::state& document, const look& wanted, double time);
    std::optional<painting> painted_since(const jiv::state& document, const frame_plan& plan) const;

    shown_moment moment_;
    look look_;
    double time_ = 0;
    std::unique_ptr<const rendering> shown_;
    img::image kept_; // what it looks like
    img::image next_; // its memory serves the next picture
    point asked_{-1, -1};
    img::color_fp answer_;
};

} // namespace views
