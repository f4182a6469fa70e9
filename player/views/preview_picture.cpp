#include "player/views/preview_picture.h"

#include "player/image/conversions.h"
#include "player/image/kernels.h"
#include "player/views/bands.h"

namespace views {

namespace {

frame_plan plan_look(jiv::state& document, const preview_picture::look& look, double time)
{
    return plan_preview(document, look.width, look.height, time, look.editing, look.parity);
}

void copy_rows(const img::image& from, img::image& to)
{
    const int width = std::min(from.width, to.width), height = std::min(from.height, to.height);
    parallel_ranges(height, std::int64_t{width} * height, [&](int begin, int end) {
        for (std::size_t k = 0; k < 4; ++k)
            for (std::ptrdiff_t y = begin; y < end; ++y)
                img::copy_bytes(from.planes[k].data() + y * from.width, to.planes[k].data() + y * to.width,
                                static_cast<std::size_t>(width));
    });
}

} // namespace

void preview_picture::draw(jiv::state& document, const look& wanted, img::image& window)
{
    const std::optional<double> time = moment_.choose(document);
    const bool fits = wanted.width == kept_.width && wanted.height == kept_.height;
    try {
        if (time || !fits) render(document, wanted, time.value_or(document.current_position()));
    } catch (...) {
        copy_rows(kept_, window); // over what was drawn on it
        throw;
    }
    copy_rows(kept_, window);
}

// What is new in a plan when somebody has gone on painting on one layer, and nothing else has happened.
std::optional<preview_picture::painting> preview_picture::painted_since(const jiv::state& document,
                                                                        const frame_plan& plan) const
{
    if (!shown_ || shown_->plan.frames.size() != plan.frames.size()) return {};
    const std::vector<int> layers = needed_layers(document); // whose frames these are
    for (std::size_t i = 0; i < layers.size(); ++i) {
        const painted_rows& painted = document.layer_at(layers[i]).held.painted;
        const frame_recipe& now = plan.frames[i];
        if (painted.since == 0 || painted.since == now.serial || !now.frame.decoded) continue;
        frame_plan before = shown_->plan;
        if (std::exchange(before.frames[i].serial, now.serial) != painted.since || before != plan) return {};
        return painting{static_cast<int>(i), {painted.top, painted.bottom}};
    }
    return {};
}

void preview_picture::render(jiv::state& document, const look& wanted, double time)
{
    frame_plan plan = plan_look(document, wanted, time);
    if (!shown_ || plan != shown_->plan) {
        const auto painted = painted_since(document, plan);
        auto next = std::make_unique<const rendering>(std::move(plan));
        const auto render_to = [&](img::image& picture, row_range rows) {
            render_bands(next->composite, wanted.width, rows, [&](const img::image_fp& band, int top) {
                img::image_fp_to_image_planes(band, picture, false, top);
            });
        };
        if (painted) {
            shown_.reset(); // should the rows below fail, all are made anew
            render_to(kept_, next->composite.rows_showing(painted->frame, painted->rows));
        } else {
            img::allocate_image(next_, "BGRA", 8, wanted.width, wanted.height);
            render_to(next_, {0, wanted.height});
            kept_.swap(next_);
        }
        shown_ = std::move(next);
        asked_ = {-1, -1};
        for (const int index : needed_layers(document))
            document.layer_at(index).note_shown_painting();
    }
    look_ = wanted;
    time_ = time;
}

img::color_fp preview_picture::color_at(jiv::state& document, point at)
{
    if (at.x < 0 || at.y < 0 || at.x >= look_.width || at.y >= look_.height) return {0, 0, 0, 0};
    if (at == asked_) return answer_;
    const frame_plan plan = plan_look(document, look_, time_);
    const bool as_shown = shown_ && plan == shown_->plan;
    img::image_fp row;
    if (as_shown)
        shown_->composite.render_rows(at.y, 1, row);
    else
        compositor(plan).render_rows(at.y, 1, row);
    const auto pixel = planes_at(row, static_cast<std::size_t>(at.x));
    answer_ = {*pixel[3], *pixel[2], *pixel[1], *pixel[0]};
    if (as_shown) asked_ = at;
    return answer_;
}

} // namespace views
