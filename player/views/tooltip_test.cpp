#include "player/views/tooltip.h"

#include "player/image/text_drawing.h"
#include "player/views/composition_testing.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

TEST(tooltip, stays_inside_its_bounds)
{
    views::need_fonts();
    const std::u16string text = u"Pan: 12";
    const auto size = img::measure_text(text, 256, "tooltip");
    const auto box_at = [&](ui::point anchor, math::rect<int> bounds) {
        img::image target = img::construct_image("BGRA", 8, 400, 300);
        draw_tooltip(text, target, anchor, &bounds);
        math::rect<int> box{400, 300, 0, 0};
        for (int i = 0; i < 400 * 300; ++i)
            if (target.planes[3][i])
                box = {std::min(box.left, i % 400), std::min(box.top, i / 400),
                       std::max(box.right, i % 400 + 1), std::max(box.bottom, i / 400 + 1)};
        return box;
    };
    const int width = size.x + 8, height = size.y + 6;
    const math::rect<int> bounds{10, 10, 390, 290};
    EXPECT_EQ(box_at({100, 100}, bounds), (math::rect<int>{114, 113, 114 + width, 113 + height}));
    EXPECT_EQ(box_at({380, 280}, bounds).right, 378); // on the other side of the pointer
    EXPECT_EQ(box_at({380, 280}, bounds).bottom, 279);
    EXPECT_EQ(box_at({600, 600}, bounds).right, 390);
    EXPECT_EQ(box_at({100, 100}, {95, 95, 105, 105}).left, 95); // too narrow for it
}

} // namespace
