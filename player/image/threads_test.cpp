/*
 * Runs each image operation once without a thread manager and once with one, and demands
 * bit-identical results. Inputs are random but come from fixed seeds, so a failure can be
 * repeated. The operations work on two shared images, out and out_fp, which are reset before each
 * run.
 */
#include "player/base/parallel.h"
#include "player/image/blend_images.h"
#include "player/image/compositing.h"
#include "player/image/resize.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <random>

namespace img {
namespace {

// Large enough for all threads, and odd enough that no block and no group of values ends with a row.
constexpr int width = 1021;
// A row of 1021 values leaves 13 over after 63 groups of 16, so the leftovers of vector loops are
// exercised as well.
constexpr int height = 317;

image random_image(unsigned seed)
{
    image made = construct_image("BGRA", 8, width, height);
    std::mt19937 next(seed);
    for (int i = 0; i < 4; ++i)
        for (auto& value : made.planes[i])
            value = static_cast<std::uint8_t>(next() >> 8);
    return made;
}

// Tiny values too: whether they are flushed to 0 must not depend on the thread.
image_fp random_image_fp(unsigned seed)
{
    image_fp made = construct_image_fp(width, height, true);
    std::mt19937 next(seed);
    // One value in four is scaled by 2^-130, which puts it below 2^-126, the smallest normal
    // float.
    for (auto& plane : made.planes)
        for (float& value : plane)
            value = static_cast<float>(next()) * 0x1p-32f * (next() % 4 ? 1 : 0x1p-130f);
    return made;
}

TEST(threads, give_the_same_pixels_in_any_number)
{
    const image source = random_image(1);
    const image_fp source_fp = random_image_fp(2);
    const image before = random_image(3);
    const image_fp before_fp = random_image_fp(4);
    // Here and below, offsets of 3 keep the rows of source and target from lining up.
    const math::point2<int> middle{width / 2 + 3, height / 2 + 3};
    const lib::color color{100, 200, 50, 25};
    image out;
    image_fp out_fp;
    const struct {
        const char* name;
        std::function<void()> run;
    } operations[] = {
        {"copy", [&] { out = source; }},
        {"fill", [&] { fill_image(out, 1, 2, 3, 4); }},
        {"fill_rect",
         [&] {
             fill_rect(out, {3, 3, 1000, 300}, color);
         }},
        {"composite_image",
         [&] {
             composite_image(out, source, {3, 3});
         }},
        {"composite_image_with_opacity",
         [&] {
             composite_image_with_opacity(out, source, {3, 3}, 99);
         }},
        {"composite_mask_in_color",
         [&] {
             composite_mask_in_color(out, source, {3, 3}, color, 3);
         }},
        {"resize", [&] { resize_image(out, 700, 555); }},
        {"normal",
         [&] { blend_images(out_fp, source_fp, middle, alpha_type::normal, blend_type::normal, 0.3f); }},
        {"screen", [&] { blend_images(out_fp, source_fp, middle, alpha_type::mask, blend_type::screen); }},
    };
    const std::unique_ptr<TUtils::ThreadManager> threads(TUtils::createThreadManager());
    for (const auto& operation : operations) {
        image one;
        image_fp one_fp;
        // The cast gives both list elements one type, without which the loop's list can't be
        // deduced.
        for (TUtils::ThreadManager* manager : {static_cast<TUtils::ThreadManager*>(nullptr), threads.get()}) {
            // Undoes the previous run, including the new size that resizing leaves behind.
            out = before;
            out_fp = before_fp;
            global_thread_manager = manager;
            operation.run();
            // The manager dies with this test, so the global must not go on pointing to it.
            global_thread_manager = nullptr;
            // The threaded result stays in out and out_fp for the comparison; only the
            // single-threaded one is moved aside.
            if (manager) break;
            one.swap(out);
            one_fp.swap(out_fp);
        }
        EXPECT_EQ(out.planes, one.planes) << operation.name;
        EXPECT_EQ(out_fp.planes, one_fp.planes) << operation.name;
    }
}

} // namespace
} // namespace img
