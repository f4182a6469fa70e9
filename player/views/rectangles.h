#pragma once

#include "player/base/geometry.h"
#include "player/image/color.h"
#include "player/image/image.h"
#include "player/image/image_fp.h"
#include "player/image/ticks.h"

#include <cstdint>

// Operations on rectangles of images, which rendering and drawing of the preview share. Everything is cut to
// the image and to the clip rectangle; right and bottom are exclusive. Colours of float images are
// premultiplied.
namespace views {

using rect = math::rect<int>;
using point = math::point2<int>;

// Positions that come from zoom, pan and files may lie anywhere. Far outside of a picture is as good as
// anywhere outside, and leaves room to calculate.
inline int within_reach(std::int64_t position)
{
    constexpr std::int64_t far = 1 << 28;
    return static_cast<int>(position < -far ? -far : position > far ? far : position);
}

using img::rect_around_point;

void fill_rect_fp(img::image_fp& target, const rect& area, const img::color_fp& color);
// Sets planes to the colour's parts, whatever its alpha; parts that are 0 are skipped.
void fill_color_rect_fp(img::image_fp& target, const rect& area, const img::color_fp& color);
// Show a colour where the image is transparent.
void paint_behind_rect_fp(img::image_fp& target, const rect& area, lib::color color);
void paint_behind_rect(img::image& target, const rect& area, lib::color color);
// Repeats a picture under the image, its first origin at `start`.
void tile_under_image(img::image_fp& target, const img::image_fp& tile, point start, const rect* clip);

// What both kinds of image can have drawn on them: the outlines and marks below serve the composite, whose
// picture is float, and the window, whose picture has 8 bits.
class canvas
{
  public:
    canvas(img::image& target) : bytes_(&target) {}
    canvas(img::image_fp& target) : floats_(&target) {}
    int width() const { return bytes_ ? bytes_->width : floats_->width; }
    int height() const { return bytes_ ? bytes_->height : floats_->height; }
    void fill(const rect& area, lib::color color) const;
    void paint_behind(const rect& area, lib::color color) const;

  private:
    img::image* bytes_ = nullptr;
    img::image_fp* floats_ = nullptr;
};

void draw_clipped_outline(const canvas& target, const rect& r, const rect& clip, lib::color color);
// Lines of the given length that point inward from each corner.
void draw_corner_marks(const canvas& target, const rect& r, int length, lib::color color, const rect& clip);
// The rectangles inside which action and titles are safe on a screen, for a picture of this size.
void draw_safe_area_marks(const canvas& target, point centre, int width, int height, double interface_scale,
                          lib::color color, bool corner_marks, const rect& clip);

// A grid behind the content, inside `visible`, with a line through `origin`; columns end at `width`.
void draw_grid(const canvas& target, int width, point origin, double zoom_x, double zoom_y,
               const rect& visible);

} // namespace views
