/*
 * Byte kernels that scale, mix and add planes of 0 to 255 values, each result depending on one
 * index of the inputs. All but add_const8 hand by_groups two lambdas for the same formula: a fast
 * one in 16-bit arithmetic for whole groups of eight, and one built on mul8_table or a plain shift
 * for the up to seven values left. The two round differently, so a value's result can depend on
 * its place in the run and on the run's length. Callers that split a run at other points than
 * multiples of eight can change bytes.
 */
#include "player/image/kernels.h"
#include "player/image/wide_loops.h"

#include <algorithm>

namespace img {

namespace {

using std::size_t;
using std::uint16_t;
using std::uint8_t;

// What a kernel does to whole groups of eight, and to the rest.
template <class Group, class Exact>
[[gnu::always_inline]] inline void by_groups(size_t count, Group group, Exact exact)
{
    // Clearing the low three bits rounds down to a multiple of eight: 37 gives 32, leaving 32 to
    // 36 for exact. Below eight, whole is 0 and exact does all the work.
    const size_t whole = count & ~size_t{7};
    each_value(whole, group);
    for (size_t i = whole; i < count; ++i)
        exact(i);
}

// Group forms. A weight of 255 counts as 256, so that full weight keeps a value; 16 bits are enough for all
// sums, which lets compilers work on eight or sixteen values at once.
inline uint16_t widened(uint8_t weight)
{
    // The shift adds one from 128 up: 127 stays 127, 128 becomes 129, 255 becomes 256.
    return static_cast<uint16_t>(weight + (weight >> 7));
}
inline uint8_t part(uint8_t value, uint8_t weight)
{
    // At most 255 * 256 = 65280, which fits in 16 bits. The result is cut, not rounded, and the
    // arguments aren't interchangeable: part(255, 1) is 0 but part(1, 255) is 1.
    return static_cast<uint8_t>(static_cast<uint16_t>(value * widened(weight)) >> 8);
}
inline uint8_t mixed(uint8_t from, uint8_t to, uint8_t weight)
{
    const uint16_t w = widened(weight);
    // Adding 128 rounds to nearest, and the largest sum, 65408, still fits in 16 bits. Weight 0
    // returns from and weight 255 returns to, both unchanged.
    return static_cast<uint8_t>(static_cast<uint16_t>(from * (256 - w) + to * w + 128) >> 8);
}
inline uint8_t sum(uint8_t a, uint8_t b)
{
    return static_cast<uint8_t>(std::min(a + b, 255));
}
inline uint8_t inverse(uint8_t value)
{
    return static_cast<uint8_t>(255 - value);
}

// Exact forms.
inline uint8_t exact_part(uint8_t value, uint8_t weight)
{
    // The value picks a row of 256 entries and the weight the entry in it.
    return mul8_table[value * 256 + weight];
}
inline uint8_t exact_mixed(uint8_t from, uint8_t to, uint8_t weight)
{
    // The shift rounds down, also for negative differences. Going from 0 to 255 at weight 255
    // stops at 254, while going from 255 to 0 arrives at 0.
    return static_cast<uint8_t>(from + ((to - from) * weight >> 8));
}

} // namespace

WIDE_LOOPS void add_const8(const uint8_t* value, uint8_t add, uint8_t* to, size_t count)
{
    // A capped sum needs no rounding, so there is no separate form for the last values.
    each_value(count, [=](size_t i) { to[i] = sum(value[i], add); });
}

WIDE_LOOPS void scale8(const uint8_t* value, uint8_t factor, uint8_t* to, size_t count)
{
    by_groups(
        count, [=](size_t i) { to[i] = part(factor, value[i]); },
        [=](size_t i) { to[i] = exact_part(factor, value[i]); });
}

WIDE_LOOPS void multiply8(const uint8_t* value, const uint8_t* mask, uint8_t* to, size_t count)
{
    by_groups(
        count, [=](size_t i) { to[i] = part(value[i], mask[i]); },
        [=](size_t i) { to[i] = exact_part(value[i], mask[i]); });
}

WIDE_LOOPS void multiply_by_inverse_mask(const uint8_t* value, const uint8_t* mask, uint8_t* to, size_t count)
{
    by_groups(
        count, [=](size_t i) { to[i] = part(value[i], inverse(mask[i])); },
        [=](size_t i) { to[i] = exact_part(value[i], inverse(mask[i])); });
}

WIDE_LOOPS void mix_const_by_mask8(uint8_t value, const uint8_t* mask, const uint8_t* under, uint8_t* to,
                                   size_t count)
{
    // With nothing to add, only the fading of under is left. This path cuts in groups and uses the
    // table for the rest, so its bytes can differ from those of mixed.
    if (value == 0) return multiply_by_inverse_mask(under, mask, to, count);
    by_groups(
        count, [=](size_t i) { to[i] = mixed(under[i], value, mask[i]); },
        [=](size_t i) { to[i] = exact_mixed(under[i], value, mask[i]); });
}

WIDE_LOOPS void mix_const_by_scaled_mask8(uint8_t value, const uint8_t* mask, const uint8_t* under,
                                          uint8_t scale, uint8_t* to, size_t count)
{
    by_groups(
        count, [=](size_t i) { to[i] = mixed(under[i], value, part(scale, mask[i])); },
        [=](size_t i) { to[i] = exact_mixed(under[i], value, exact_part(scale, mask[i])); });
}

WIDE_LOOPS void mix_to_const8(const uint8_t* value, const uint8_t* mask, uint8_t background, uint8_t* to,
                              size_t count)
{
    by_groups(
        count, [=](size_t i) { to[i] = mixed(background, value[i], mask[i]); },
        [=](size_t i) {
            // For a zero background the table keeps full weight whole: 255 at mask 255 stays 255,
            // where exact_mixed would give 254.
            to[i] =
                background == 0 ? exact_part(value[i], mask[i]) : exact_mixed(background, value[i], mask[i]);
        });
}

WIDE_LOOPS void mix_to_const_scaled8(const uint8_t* value, const uint8_t* mask, uint8_t background,
                                     uint8_t scale, uint8_t* to, size_t count)
{
    // The background comes in where the mask is low, and scale limits how far. A mask of 255
    // leaves value as it is.
    by_groups(
        count, [=](size_t i) { to[i] = mixed(value[i], background, part(scale, inverse(mask[i]))); },
        [=](size_t i) { to[i] = exact_mixed(value[i], background, exact_part(inverse(mask[i]), scale)); });
}

WIDE_LOOPS void mix_by_const8(const uint8_t* value, uint8_t weight, const uint8_t* under, uint8_t* to,
                              size_t count)
{
    by_groups(
        count, [=](size_t i) { to[i] = mixed(under[i], value[i], weight); },
        [=](size_t i) { to[i] = exact_mixed(under[i], value[i], weight); });
}

WIDE_LOOPS void add_masked_const8(uint8_t value, uint8_t alpha, const uint8_t* under, uint8_t* to,
                                  size_t count)
{
    // Here under is the widened weight: with alpha 200 an under of 255 gives 55, while the swapped
    // order would give 54.
    by_groups(
        count, [=](size_t i) { to[i] = sum(value, part(inverse(alpha), under[i])); },
        [=](size_t i) { to[i] = sum(value, exact_part(inverse(alpha), under[i])); });
}

WIDE_LOOPS void add_masked8(const uint8_t* value, const uint8_t* alpha, const uint8_t* under, uint8_t* to,
                            size_t count)
{
    by_groups(
        count, [=](size_t i) { to[i] = sum(value[i], part(under[i], inverse(alpha[i]))); },
        [=](size_t i) { to[i] = sum(value[i], exact_part(under[i], inverse(alpha[i]))); });
}

WIDE_LOOPS void over_scaled8(const uint8_t* value, const uint8_t* alpha, const uint8_t* under,
                             uint8_t value_scale, uint8_t alpha_scale, uint8_t* to, size_t count)
{
    by_groups(
        count,
        [=](size_t i) {
            // The scaled alpha is needed before it is inverted. With both scales 0, cover is 0,
            // its inverse 255 keeps under whole, and nothing is added.
            const uint8_t cover = part(alpha_scale, alpha[i]);
            to[i] = sum(part(under[i], inverse(cover)), part(value_scale, value[i]));
        },
        [=](size_t i) {
            const uint8_t cover = exact_part(alpha_scale, alpha[i]);
            to[i] = sum(exact_part(under[i], inverse(cover)), exact_part(value_scale, value[i]));
        });
}

} // namespace img
