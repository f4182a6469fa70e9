/*
 * Float kernels for blending planes, each computing to[i] from the same index of its inputs,
 * mostly with to itself as the backdrop. They come in families (over, mix, add, screen, multiply,
 * difference) whose members differ in how the source is prepared: taken as it is, multiplied by a,
 * or limited to a by clamped, and then perhaps scaled by x. Choosing the wrong member counts a
 * twice or not at all. Apart from the limit on the source, results aren't clamped and may leave 0
 * to 1.
 */
#include "player/image/kernels.h"
#include "player/image/wide_loops.h"

#include <algorithm>
#include <cmath>

namespace img {

namespace {

using std::size_t;

// Written so that a NaN ends as the lower bound.
inline float clamped(float value, float most)
{
    // The upper limit goes first and zero last, so a negative most gives 0. For example, 0.9 with
    // a limit of 0.5 gives 0.5.
    const float kept = most < value ? most : value;
    return kept > 0 ? kept : 0;
}

inline float screened(float a, float b)
{
    // Equals 1 - (1 - a) * (1 - b): 0.75 and 0.25 give 0.8125. A zero on one side returns the
    // other, and inputs from 0 to 1 stay in that range.
    return a + b - a * b;
}

} // namespace

WIDE_LOOPS void over_fp(const float* v, const float* a, const float* under, float* to, size_t count)
{
    // v is added without being multiplied by a, so it must already contain its alpha; mix_fp is
    // the form for values that don't.
    each_value(count, [=](size_t i) { to[i] = (1 - a[i]) * under[i] + v[i]; });
}

WIDE_LOOPS void over_scaled_fp(const float* v, const float* a, float x, float* to, size_t count)
{
    // x scales v and a alike, so x = 0 leaves to unchanged.
    each_value(count, [=](size_t i) { to[i] = (1 - x * a[i]) * to[i] + x * v[i]; });
}

WIDE_LOOPS void over_clamped_fp(const float* v, const float* a, float* to, size_t count)
{
    // With v held to a, and with a and to between 0 and 1, the sum can't pass (1 - a) + a = 1.
    each_value(count, [=](size_t i) { to[i] = (1 - a[i]) * to[i] + clamped(v[i], a[i]); });
}

WIDE_LOOPS void over_clamped_scaled_fp(const float* v, const float* a, float x, float* to, size_t count)
{
    // The limit is applied before x, since v and a are both still unscaled there. Limiting v * x
    // to a would let too much through when x is small.
    each_value(count, [=](size_t i) { to[i] = (1 - a[i] * x) * to[i] + clamped(v[i], a[i]) * x; });
}

WIDE_LOOPS void mix_fp(const float* v, const float* a, const float* under, float* to, size_t count)
{
    // Here v is multiplied by a, so it must not contain its alpha yet.
    each_value(count, [=](size_t i) { to[i] = (1 - a[i]) * under[i] + v[i] * a[i]; });
}

WIDE_LOOPS void mix_const_fp(const float* v, const float* a, float background, float* to, size_t count)
{
    // Where a is 0 only the background remains: v = 0.75, a = 0.25 and background 4 give 0.1875 +
    // 3.
    each_value(count, [=](size_t i) { to[i] = a[i] * v[i] + (1 - a[i]) * background; });
}

WIDE_LOOPS void mix_scaled_fp(const float* v, const float* a, float x, float* to, size_t count)
{
    each_value(count, [=](size_t i) { to[i] = (1 - a[i] * x) * to[i] + v[i] * a[i] * x; });
}

WIDE_LOOPS void lerp_plane_fp(const float* v, float weight, float* to, size_t count)
{
    each_value(count, [=](size_t i) { to[i] = to[i] * (1 - weight) + v[i] * weight; });
}

WIDE_LOOPS void mix_to_const_fp(float value, float weight, float* to, size_t count)
{
    each_value(count, [=](size_t i) { to[i] = (1 - weight) * to[i] + value * weight; });
}

WIDE_LOOPS void mix_to_const_by_alpha_fp(const float* v, const float* a, float value, float weight, float* to,
                                         size_t count)
{
    each_value(count, [=](size_t i) {
        // The constant enters where a is low: a = 0.25 and weight 0.5 give a cover of 0.375. Where
        // a is 1, v passes unchanged.
        const float cover = (1 - a[i]) * weight;
        to[i] = (1 - cover) * v[i] + cover * value;
    });
}

WIDE_LOOPS void add_fp(const float* v, float* to, size_t count)
{
    // Nothing limits the sum, so repeated calls can take to above 1.
    each_value(count, [=](size_t i) { to[i] += v[i]; });
}

WIDE_LOOPS void add_scaled_fp(const float* v, float x, float* to, size_t count)
{
    each_value(count, [=](size_t i) { to[i] += v[i] * x; });
}

WIDE_LOOPS void add_product_fp(const float* v, const float* a, float* to, size_t count)
{
    each_value(count, [=](size_t i) { to[i] += v[i] * a[i]; });
}

WIDE_LOOPS void add_product_scaled_fp(const float* v, const float* a, float x, float* to, size_t count)
{
    each_value(count, [=](size_t i) { to[i] += v[i] * a[i] * x; });
}

WIDE_LOOPS void add_clamped_fp(const float* v, const float* a, float* to, size_t count)
{
    each_value(count, [=](size_t i) { to[i] += clamped(v[i], a[i]); });
}

WIDE_LOOPS void add_clamped_scaled_fp(const float* v, const float* a, float x, float* to, size_t count)
{
    // x comes after the limit, so each call adds at most a * x when a and x aren't negative.
    each_value(count, [=](size_t i) { to[i] += clamped(v[i], a[i]) * x; });
}

WIDE_LOOPS void union_fp(const float* b, const float* d, float* to, size_t count)
{
    each_value(count, [=](size_t i) { to[i] = screened(b[i], d[i]); });
}

WIDE_LOOPS void screen_scaled_fp(const float* v, float x, float* to, size_t count)
{
    // Only the source is scaled, so x = 0 leaves to as it was.
    each_value(count, [=](size_t i) { to[i] = screened(v[i] * x, to[i]); });
}

WIDE_LOOPS void screen_product_fp(const float* v, const float* a, float* to, size_t count)
{
    each_value(count, [=](size_t i) { to[i] = screened(v[i] * a[i], to[i]); });
}

WIDE_LOOPS void screen_product_scaled_fp(const float* v, const float* a, float x, float* to, size_t count)
{
    each_value(count, [=](size_t i) { to[i] = screened(v[i] * a[i] * x, to[i]); });
}

WIDE_LOOPS void screen_clamped_fp(const float* v, const float* a, float* to, size_t count)
{
    each_value(count, [=](size_t i) { to[i] = screened(clamped(v[i], a[i]), to[i]); });
}

WIDE_LOOPS void screen_clamped_scaled_fp(const float* v, const float* a, float x, float* to, size_t count)
{
    // Limiting before scaling keeps the source at or below a * x for an x that isn't negative.
    each_value(count, [=](size_t i) { to[i] = screened(clamped(v[i], a[i]) * x, to[i]); });
}

WIDE_LOOPS void product_fp(const float* v, const float* a, float* to, size_t count)
{
    each_value(count, [=](size_t i) { to[i] = v[i] * a[i]; });
}

WIDE_LOOPS void keep_inverse_fp(const float* v, const float* a, float* to, size_t count)
{
    each_value(count, [=](size_t i) { to[i] = (1 - a[i]) * v[i]; });
}

WIDE_LOOPS void multiply_fp(const float* v, float* to, size_t count)
{
    each_value(count, [=](size_t i) { to[i] *= v[i]; });
}

WIDE_LOOPS void multiply_mix_const_fp(const float* v, float x, float* to, size_t count)
{
    // The factor is v mixed with 1, so x = 0 changes nothing and x = 1 multiplies by v. With v =
    // 0.5 and x = 0.5 it is 0.75.
    each_value(count, [=](size_t i) { to[i] *= v[i] * x + 1 - x; });
}

WIDE_LOOPS void multiply_mix_fp(const float* v, const float* a, float* to, size_t count)
{
    // Same mix with 1, but weighted by each a; v must not contain its alpha, or it would be
    // applied twice.
    each_value(count, [=](size_t i) { to[i] *= v[i] * a[i] + 1 - a[i]; });
}

WIDE_LOOPS void multiply_mix_scaled_fp(const float* v, const float* a, float x, float* to, size_t count)
{
    each_value(count, [=](size_t i) { to[i] *= v[i] * a[i] * x + 1 - a[i] * x; });
}

WIDE_LOOPS void multiply_pm_fp(const float* v, const float* a, float* to, size_t count)
{
    // v already contains a, so only the uncovered share 1 - a is added. A v above a makes the
    // factor exceed 1 and brightens to.
    each_value(count, [=](size_t i) { to[i] *= v[i] + 1 - a[i]; });
}

WIDE_LOOPS void multiply_pm_scaled_fp(const float* v, const float* a, float x, float* to, size_t count)
{
    // v and a must shrink together, otherwise x = 0 would not give a factor of 1.
    each_value(count, [=](size_t i) { to[i] *= x * v[i] + 1 - x * a[i]; });
}

WIDE_LOOPS void multiply_clamped_fp(const float* v, const float* a, float* to, size_t count)
{
    // The limit keeps the factor from 1 - a to 1 for a between 0 and 1: v = 0.9 with a = 0.5 gives
    // 1 instead of 1.4.
    each_value(count, [=](size_t i) { to[i] *= clamped(v[i], a[i]) + 1 - a[i]; });
}

WIDE_LOOPS void multiply_clamped_scaled_fp(const float* v, const float* a, float x, float* to, size_t count)
{
    each_value(count, [=](size_t i) { to[i] *= clamped(v[i], a[i]) * x + 1 - a[i] * x; });
}

WIDE_LOOPS void difference_fp(const float* v, float* to, size_t count)
{
    // The absolute value makes the order of the two irrelevant and keeps the result from being
    // negative.
    each_value(count, [=](size_t i) { to[i] = std::abs(v[i] - to[i]); });
}

WIDE_LOOPS void difference_scaled_fp(const float* v, float x, float* to, size_t count)
{
    each_value(count, [=](size_t i) { to[i] = std::abs(v[i] * x - to[i]); });
}

WIDE_LOOPS void difference_product_fp(const float* v, const float* a, float* to, size_t count)
{
    each_value(count, [=](size_t i) { to[i] = std::abs(v[i] * a[i] - to[i]); });
}

WIDE_LOOPS void difference_product_scaled_fp(const float* v, const float* a, float x, float* to, size_t count)
{
    each_value(count, [=](size_t i) { to[i] = std::abs(v[i] * a[i] * x - to[i]); });
}

WIDE_LOOPS void difference_clamped_fp(const float* v, const float* a, float* to, size_t count)
{
    each_value(count, [=](size_t i) { to[i] = std::abs(clamped(v[i], a[i]) - to[i]); });
}

WIDE_LOOPS void difference_clamped_scaled_fp(const float* v, const float* a, float x, float* to, size_t count)
{
    // v is limited against the unscaled a, and only then scaled, as in the other clamped and
    // scaled kernels.
    each_value(count, [=](size_t i) { to[i] = std::abs(clamped(v[i], a[i]) * x - to[i]); });
}

WIDE_LOOPS void scale_offset_fp(const float* v, float offset, float scale, float* to, size_t count)
{
    // The scale acts before the offset, though the offset comes first in the parameters: 0.75 with
    // offset 1 and scale 2 gives 2.5.
    each_value(count, [=](size_t i) { to[i] = v[i] * scale + offset; });
}

WIDE_LOOPS void subtract_plane_from_fp(float value, const float* v, float* to, size_t count)
{
    // With a value of 1 this inverts a plane, turning 0.75 into 0.25.
    each_value(count, [=](size_t i) { to[i] = value - v[i]; });
}

} // namespace img
