/*
 * Checks the pools by plane address and width: last in, first out, no change when nothing is left,
 * and nothing after emptying.
 */
#include "player/image/image_pool.h"

#include <gtest/gtest.h>

namespace img {
namespace {

TEST(image_pool, the_last_image_comes_back_first)
{
    empty_image_pools();
    image first = construct_image("BGR", 8, 3, 2);
    image second = construct_image("BGRA", 8, 5, 4);
    const std::uint8_t* pixels = second.planes[0].data();
    image_pool_put(first);
    image_pool_put(second);
    EXPECT_EQ(second.width, 0);

    image taken = construct_image("L", 8, 1, 1);
    image_pool_take(taken);
    // The same address shows that the pixels were swapped, not copied.
    EXPECT_EQ(taken.planes[0].data(), pixels);
    image_pool_take(taken);
    EXPECT_EQ(taken.width, 3);
    image_pool_take(taken); // none left
    EXPECT_EQ(taken.width, 3);

    // With a height of 0 the image is not taken in, so its width stays.
    image_fp flat = construct_image_fp(7, 0, false);
    image_fp_pool_put(flat);
    EXPECT_EQ(flat.width, 7);
    image_pool_put(taken);
    empty_image_pools();
    image_pool_take(taken);
    EXPECT_EQ(taken.width, 0);
}

} // namespace
} // namespace img
