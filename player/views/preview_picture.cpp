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

void preview_picture::render(jiv::state& document, const look& wanted, double time)
{
    frame_plan plan = plan_look(document, wanted, time);
    if (!shown_ || plan != shown_->plan) {
        img::allocate_image(next_, "BGRA", 8, wanted.width, wanted.height);
        auto next = std::make_unique<const rendering>(std::move(plan));
        render_bands(next->composite, wanted.width, wanted.height, [&](const img::image_fp& band, int top) {
            img::image_fp_to_image_planes(band, next_, false, top);
        });
        kept_.swap(next_);
        shown_ = std::move(next);
        asked_ = {-1, -1};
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
