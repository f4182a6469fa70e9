/*
 * Holds what painted controls share: groups, frames, boxes, hints and skin pictures. A group asks
 * and draws its children in the order in which they were added, so the one painted last also wins
 * the pointer.
 */
#include "player/widgets/ui_object.h"

#include "player/base/messages.h"
#include "player/image/compositing.h"
#include "player/image/skin.h"
#include "player/image/ticks.h"

#include <string>

ui::mouse_handler* ui_group::hit_test(ui::point at, ui::point origin, ui::point size)
{
    // Stays null if no child answers; each later answer replaces an earlier one.
    ui::mouse_handler* hit = nullptr;
    // Every child is asked, since the question also lays it out.
    for (const auto& child : children)
        if (ui::mouse_handler* const handler = child->hit_test(at, origin, size)) hit = handler;
    return hit;
}

void ui_group::draw_children(img::image& target, ui::point origin)
{
    for (const auto& child : children)
        child->draw(target, origin);
}

void draw_rect_outline(img::image& target, const math::rect<int>& r, lib::color color)
{
    for (const math::rect<int>& side : img::sides_of_frame(r))
        img::fill_rect(target, side, color);
}

void draw_bevel_frame(img::image& target, const math::rect<int>& r, lib::color upper_left,
                      lib::color lower_right)
{
    // The names go by position, so they hold only while sides_of_frame returns its sides in this
    // order.
    const auto [top, left, bottom, right] = img::sides_of_frame(r);
    img::fill_rect(target, top, upper_left);
    img::fill_rect(target, left, upper_left);
    img::fill_rect(target, bottom, lower_right);
    img::fill_rect(target, right, lower_right);
}

void draw_panel_box(img::image& target, const math::rect<int>& r, lib::color fill, lib::color border)
{
    // The fill leaves out the border's pixel on each side: 10 wide leaves 8. With a width or
    // height of 2 or less there's no inside, only the frame.
    if (r.right - r.left > 2 && r.bottom - r.top > 2)
        img::fill_rect(target, {r.left + 1, r.top + 1, r.right - 1, r.bottom - 1}, fill);
    draw_rect_outline(target, r, border);
}

std::u16string hint_with_meaning(const std::string& meaning_key, const std::string& hint_key)
{
    const std::u16string hint = translate(hint_key);
    // An empty line separates the two parts; without a meaning the hint stands alone, with no gap
    // above it.
    return meaning_key.empty() ? hint : translate(meaning_key) + u"\n\n" + hint;
}

void draw_skin_image(img::image& target, ui::point at, std::string_view name, int opacity)
{
    const img::image* const picture = find_skin_image(std::string(name) + ".tga");
    if (!picture) return;
    // 255 is full opacity, the default, and takes the plain way of compositing.
    if (opacity == 255)
        img::composite_image(target, *picture, at);
    else
        img::composite_image_with_opacity(target, *picture, at, opacity);
}
