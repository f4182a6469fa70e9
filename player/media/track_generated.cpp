#include "player/image/compositing.h"
#include "player/image/conversions.h"
#include "player/image/text_drawing.h"
#include "player/media/channel_display.h"
#include "player/media/track_info.h"

#include <algorithm>

// Pictures that layers make themselves.

void track_info::show_adjustment()
{
    if (held.current_image && held.current_image->width == width && held.current_image->height == height)
        return;
    drop_images();
    if (!img::checked_image_size(width, height, 3)) return;
    const std::shared_ptr<img::image> picture = picture_to_fill(held.spare_image);
    img::allocate_image(*picture, "BGR", 8, width, height);
    img::fill_image(*picture, 0, 0, 0, 0);
    picture->attributes[0] = width / 2;
    picture->attributes[1] = height / 2;
    held.current_image = picture;
}

void track_info::render_brush_frame(std::int32_t source_frame)
{
    if (held.current_image && held.current_image->frame == source_frame) return;
    drop_images();
    const img::image* canvas = &*brush_image;
    if (source_type == ti_source_type::brush_sequence) {
        const auto painted = brush_frames.find(source_frame);
        if (painted == brush_frames.end()) return;
        canvas = &*painted->second;
    }
    const std::shared_ptr<img::image> picture = picture_to_fill(held.spare_image);
    apply_view_to_image(*picture, *canvas, tf, channels);
    picture->frame = source_frame;
    held.current_image = picture;
}

static img::font font_of(const text_style& style)
{
    return img::make_font(style.font, std::clamp(style.size, 1, 4096), style.bold, style.italic);
}

// Lines are broken a little inside the layer's edges.
static int wrap_width(int layer_width)
{
    return std::max(layer_width - 8, 1);
}

static std::u16string shown_text(const std::u16string& text, const composition_context& at)
{
    return expand_text_variables_hook ? expand_text_variables_hook(text, at) : text;
}

std::int32_t track_info::needed_text_height(const composition_context& at) const
{
    constexpr std::int32_t most = 65536; // as for other generated layers
    const auto box = img::measure_text_in_font(shown_text(text, at), wrap_width(width), font_of(text_attr));
    return std::min(box.y + 2, most);
}

// Text layers draw anew only when what they say has changed: a counter does for every frame, a title never.
void track_info::render_text_frame(const composition_context& at)
{
    std::u16string shown = shown_text(text, at);
    if (held.current_image && held.current_image->width == width && held.current_image->height == height &&
        shown == held.rendered_text)
        return;
    drop_images();
    if (!img::checked_image_size(width, height, 4)) return;
    const std::shared_ptr<img::image> picture = picture_to_fill(held.spare_image);
    img::allocate_image(*picture, "BGRA", 8, width, height);
    img::fill_image(*picture, 0, 0, 0, 0);
    picture->attributes[0] = width / 2;
    picture->attributes[1] = height / 2;
    picture->frame = 0;

    const text_style& style = text_attr;
    const img::font font = font_of(style);
    const int wrap = wrap_width(width);
    // For left or top, centre, and right or bottom.
    const auto place = [](int align, int first, int middle, int last) {
        return align == 1 ? middle : align == 2 ? last : first;
    };
    if (style.has_back_color) {
        math::point2<int> box{width, height};
        if (!style.back_cover_layer) {
            box = img::measure_text_in_font(shown, wrap, font);
            box.x += 8;
            box.y += 2;
        }
        const int left = place(style.align_x, 0, (width - box.x) / 2, width - box.x);
        const int top = place(style.align_y, 0, (height - box.y) / 2, height - box.y);
        img::fill_rect(*picture, {left, top, left + box.x, top + box.y}, style.back_color);
    }
    img::draw_text_in_font(
        shown, wrap, font, *picture,
        {place(style.align_x, 4, width / 2, width - 4), place(style.align_y, 1, height / 2, height - 1)},
        style.color, place(style.align_x, 0, 1, 2), place(style.align_y, 0, 1, 2), style.outline_color,
        style.shadow_color);
    img::apply_transfer_in_place(*picture, tf);
    held.current_image = picture;
    held.rendered_text = std::move(shown);
}
