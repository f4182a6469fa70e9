#pragma once

#include "player/image/float_runs.h"
#include "player/image/image_fp.h"
#include "player/views/frame_plan.h"
#include "player/views/scaled_columns.h"

#include <optional>
#include <vector>

namespace views {

struct row_range {
    int top = 0;
    int bottom = 0; // exclusive
    int count() const { return bottom - top; }
};

// Renders a plan, a few rows at a time: those stay in the processor's cache from the background to the last
// step. Any number of threads may render rows of one compositor. The layers whose frames the plan shows must
// not change meanwhile.
class compositor
{
  public:
    explicit compositor(const frame_plan& plan);
    ~compositor();
    compositor(const compositor&) = delete;
    compositor& operator=(const compositor&) = delete;

    // Makes `out` an image of whole rows, with alpha, and renders them.
    void render_rows(int top, int count, img::image_fp& out) const;
    // The rows that show some of a frame's own, which is an index into the plan's.
    row_range rows_showing(int frame, row_range own) const;

  private:
    // A layer as one eye sees it.
    struct shown {
        const planned_layer* plan;
        picture frame;
        wide_rect bounds;                      // on the output
        const img::float_runs* runs = nullptr; // when the frame has yet to be converted
        scaled_columns columns;
        bool scaled = false;
        bool opaque = false; // inside its bounds and its clip nothing else is seen
    };
    struct canvas_rows;

    void add(const planned_layer& layer, const picture& frame, std::vector<shown>& to) const;
    void render_eye(const std::vector<shown>& layers, const canvas_rows& rows) const;
    void fill_background(const canvas_rows& rows) const;
    void draw(const shown& layer, const canvas_rows& rows) const;
    void draw_frame(const shown& layer, const wide_rect& clip, int opacity, const canvas_rows& rows) const;
    std::array<const float*, 4> row(const shown& layer, std::int64_t y, std::int64_t left,
                                    std::size_t count) const;
    std::array<const float*, 4> scale_row(const shown& layer, std::int64_t y, std::int64_t left,
                                          std::size_t count) const;
    void adjust(const shown& layer, const canvas_rows& rows) const;
    void draw_marks(const shown& layer, const canvas_rows& rows) const;
    void finish(const canvas_rows& rows) const;

    const frame_plan& plan_;
    std::vector<img::image_fp> made_;                  // planes that the frames' preparation has changed
    std::vector<std::optional<img::float_runs>> runs_; // of the frames that come as they were decoded
    std::vector<shown> left_, right_;                  // from the bottom to the top
    img::image_fp checkerboard_;                       // empty when there is none to show
};

} // namespace views
