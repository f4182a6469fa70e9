#include "player/views/brush_drags.h"

#include "player/base/format_message.h"
#include "player/base/messages.h"
#include "player/document/shell_services.h"
#include "player/image/compositing.h"
#include "player/views/preview_area.h"
#include "player/views/tooltip.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

using jiv::state;
using vector = math::point2<double>;

vector operator-(vector a, vector b)
{
    return {a.x - b.x, a.y - b.y};
}
vector operator*(vector a, double k)
{
    return {a.x * k, a.y * k};
}
vector operator+(vector a, vector b)
{
    return {a.x + b.x, a.y + b.y};
}

// One stroke: stamps at even distances along a smooth curve through where the pointer was seen. It can be
// undone, so ending it in any way leaves it there.
class pv_brush_drag_handler final : public ui::drag_handler
{
  public:
    pv_brush_drag_handler(preview_area& area, bool erase)
        : area_(area), document_(area.document()), layer_(document_.selected_layer()->id), erase_(erase),
          step_(std::max(1.0, document_.zoom() * document_.brush_spacing() * document_.brush_size() / 100))
    {
    }

    void begin(ui::point at) override
    {
        document_.begin_brush_stroke();
        last_ = at;
        previous_ = stamped_ = from_centre(at);
        stamp(stamped_);
    }
    void move(ui::point at) override
    {
        if (at == last_) return;
        last_ = at;
        const vector way = from_centre(at) - stamped_;
        const double length = std::hypot(way.x, way.y);
        const int count = math::truncated(length / step_);
        if (count <= 0) return; // short moves add up

        vector tangent = stamped_ - previous_;
        const double before = std::hypot(tangent.x, tangent.y);
        if (before > 0) tangent = tangent * (length / before);
        const vector end = stamped_ + way * (count * step_ / length);
        for (int i = 1; i <= count; ++i) {
            // A cubic Hermite curve.
            const double r = double(i) / count, r2 = r * r, r3 = r2 * r;
            stamp(stamped_ * (2 * r3 - 3 * r2 + 1) + tangent * (r3 - 2 * r2 + r) + end * (3 * r2 - 2 * r3) +
                  way * (r3 - r2));
        }
        previous_ = std::exchange(stamped_, end);
    }
    bool needs_every_move() const override { return true; }
    void end(ui::point) override {}
    void cancel() override {}
    ui::cursor cursor(ui::point) override { return ui::cursor::cross; }
    void draw(ui::point, img::image&) override {}

  private:
    vector from_centre(ui::point at) const
    {
        return {double(at.x) - area_.centre().x, double(at.y) - area_.centre().y};
    }
    void stamp(vector at)
    {
        const track_info* const layer = document_.selected_layer();
        if (layer && layer->id == layer_) document_.paint_brush_at_view_point(at.x, at.y, erase_);
    }

    preview_area& area_;
    state& document_;
    std::int32_t layer_;
    bool erase_;
    double step_;
    ui::point last_;
    vector stamped_, previous_; // the last two ends, from the middle of the preview
};

class pv_brush_size_handler final : public ui::drag_handler
{
  public:
    pv_brush_size_handler(state& document, bool with_feedback)
        : document_(document), feedback_(with_feedback), size_(document.brush_size()),
          softness_(document.brush_softness())
    {
    }
    void begin(ui::point at) override { from_ = at; }
    void move(ui::point at) override { set(size_ + at.x - from_.x, softness_ + at.y - from_.y); }
    void end(ui::point at) override { move(at); }
    void cancel() override { set(size_, softness_); }
    ui::cursor cursor(ui::point) override { return ui::cursor::arrow; }
    void draw(ui::point at, img::image& window) override
    {
        if (!feedback_) return;
        constexpr lib::color tip{255, 251, 174, 23};
        if (!centre_) centre_ = at;
        img::composite_mask_in_color(window, document_.brush_stamp(), *centre_, tip, 0);
        draw_tooltip(format_message(translate("pv_hint_size"), document_.brush_size()) + u'\n' +
                         format_message(translate("pv_hint_softness"), document_.brush_softness()),
                     window, at);
    }

  private:
    void set(int size, int softness)
    {
        document_.set_brush_size(size);
        document_.set_brush_softness(softness);
    }

    state& document_;
    bool feedback_;
    int size_, softness_;
    ui::point from_;
    std::optional<ui::point> centre_;
};

class pv_brush_color_handler final : public ui::drag_handler
{
  public:
    explicit pv_brush_color_handler(state& document) : document_(document), start_(document.brush_color()) {}
    void begin(ui::point) override {}
    void move(ui::point at) override
    {
        lib::color picked = jiv::shell.window_pixel(at);
        picked.alpha = start_.alpha;
        document_.set_brush_color(picked);
    }
    void end(ui::point at) override { move(at); }
    void cancel() override { document_.set_brush_color(start_); }
    ui::cursor cursor(ui::point) override { return ui::cursor::arrow; }
    void draw(ui::point, img::image&) override {}

  private:
    state& document_;
    lib::color start_;
};

} // namespace

drag_ptr brush_drag(preview_area& area, bool erase)
{
    return std::make_shared<pv_brush_drag_handler>(area, erase);
}

drag_ptr brush_size_drag(state& document, bool with_feedback)
{
    return std::make_shared<pv_brush_size_handler>(document, with_feedback);
}

drag_ptr brush_color_drag(state& document)
{
    return std::make_shared<pv_brush_color_handler>(document);
}
