#include "player/base/messages.h"
#include "player/document/shell_services.h"
#include "player/image/compositing.h"
#include "player/image/ticks.h"
#include "player/panel/tabs.h"
#include "player/views/brush_drags.h"
#include "player/widgets/ui_colors.h"

namespace {

// The tip of the brush. Drags change its size and softness.
class ui_brush_preview final : public ui_object, public ui::quiet_mouse_handler
{
  public:
    ui_brush_preview(jiv::state& document, ui::point position, ui::point size)
        : document_(document), position_(position), size_(size)
    {
    }

    ui::mouse_handler* hit_test(ui::point at, ui::point origin, ui::point) override
    {
        return box(origin).contains(at) ? this : nullptr;
    }
    void draw(img::image& target, ui::point origin) override
    {
        constexpr lib::color tip_color{255, 171, 171, 171};
        const math::rect<int> frame = box(origin);
        img::fill_rect(target, frame, ui::colors::box);
        if (!document_.can_paint_selected_layer()) return;
        const img::image& tip = document_.brush_stamp();
        lib::color color = tip_color;
        color.alpha = document_.brush_color().alpha;
        ui::point at{origin.x + position_.x, origin.y + position_.y};
        // Of a tip that is too wide its beginning shows.
        const double excess = tip.width - size_.x + 8 * jiv::shell.ui_scale();
        if (excess > 0) at.x = math::truncated(excess * 0.5 + at.x);
        img::composite_mask_in_color(target, tip, at, color, 0, &frame);
    }
    ui::press press_kind(int mouse_button, ui::point, bool double_click) override
    {
        return ui::draggable_press(mouse_button, double_click);
    }
    std::shared_ptr<ui::drag_handler> start_drag(int, ui::point) override
    {
        return brush_size_drag(document_, false);
    }
    std::u16string hint(ui::point) override { return translate("panel.brush_preview_hint"); }

  private:
    math::rect<int> box(ui::point origin) const
    {
        return img::rect_around_point({origin.x + position_.x, origin.y + position_.y}, size_.x, size_.y);
    }

    jiv::state& document_;
    ui::point position_, size_;
};

} // namespace

pp_tab_brush::pp_tab_brush(jiv::state& document) : pp_group(document)
{
    enabled = [&] { return document.can_paint_selected_layer(); };
    const auto of_brush = [&](int (jiv::state::*get)() const, void (jiv::state::*set)(int)) {
        return bound_value<double>{[&document, get] { return (document.*get)(); },
                                   [&document, set](double value) { (document.*set)(math::nearest(value)); }};
    };
    add_label(12, "pp_tab_brush.size");
    add_number(20, of_brush(&jiv::state::brush_size, &jiv::state::set_brush_size),
               {"%.0f", {1, 100}, {1, 1}});
    add_label(24, "pp_tab_brush.softness");
    add_number(20, of_brush(&jiv::state::brush_softness, &jiv::state::set_brush_softness),
               {"%.0f", {1, 100}, {10, 1}});
    add_label(24, "pp_tab_brush.spacing");
    add_number(20, of_brush(&jiv::state::brush_spacing, &jiv::state::set_brush_spacing),
               {"%.0f", {5, 100}, {5, 1}});
    add_label(24, "pp_tab_brush.opacity");
    add_number(20, of_brush(&jiv::state::brush_opacity, &jiv::state::set_brush_opacity),
               {"%.0f", {0, 100}, {10, 1}});
    add(std::make_shared<ui_brush_preview>(document, ui::point{0, down(55)},
                                           ui::point{column.width, scaled(55)}));
    add_color_row(
        40,
        {[&] { return document.brush_color(); }, [&](lib::color color) { document.set_brush_color(color); }},
        {255, 255, 255, 255});
    end(20);
}
