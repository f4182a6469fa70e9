/*
 * Prepares a layer's frame for the composite: it may take its alpha from a channel of another
 * layer, and its colours or alpha may be inverted. prepare_frame decides which planes have to be
 * made; the rest stay pointers into the frame. A borrowed channel goes through one path row by
 * row: it is cropped, scaled and laid over the frame, weighted by a tonal range, then combined
 * with the frame's own channel. Rows are worked on in parallel, each range with a scratch row of
 * its own. The pictures don't own their pixels, so frames and the image made here must outlive
 * them.
 */
#include "player/views/layer_frames.h"

#include "player/base/parallel.h"
#include "player/image/color_encoding.h"
#include "player/image/frame_layout.h"
#include "player/image/image_pool.h"
#include "player/image/kernels.h"
#include "player/views/scaled_columns.h"

#include <algorithm>
#include <vector>

namespace views {

namespace {

// --- How much a value belongs to the shadows, the midtones or the highlights

double shadow_weight(double linear)
{
    // Full weight below 0.2 of the encoded value, none from 0.4 on, and a smooth curve between: at
    // 0.3, u is 0.5 and the weight is 0.75 - 0.25 = 0.5. The negated test also sends a NaN to 0.
    const double encoded = img::linear_to_srgb(linear);
    if (!(encoded < 0.4)) return 0;
    if (encoded < 0.2) return 1;
    const double u = (0.4 - encoded) / 0.2;
    return 3 * u * u - 2 * u * u * u;
}

// By the bits of a half float; null for the whole range.
const float* table_of(alpha_source_range range)
{
    const auto make = [](auto weight) {
        std::vector<float> table(65536);
        img::build_half_table([&](double x) { return static_cast<float>(weight(x)); }, table.data());
        return table;
    };
    // A range of value 0 wraps round to a huge number here, so the one comparison below catches it
    // together with values that are too large.
    const auto index = static_cast<unsigned>(range) - 1;
    if (index >= 3) return nullptr;
    // Made once, at the first use, and shared by all threads afterwards. The order has to match
    // the values of the enum. The midtones get what the other two leave, so the three weights of a
    // value add up to 1.
    static const std::array<std::vector<float>, 3> tables{
        make(shadow_weight),
        make([](double x) { return 1 - shadow_weight(x) - shadow_weight(1 - x); }),
        make([](double x) { return shadow_weight(1 - x); }),
    };
    return tables[index].data();
}

// --- Rows of one channel

bool has_channel(const picture& from, alpha_source_channel channel)
{
    return channel != alpha_source_channel::alpha || from.has_alpha;
}

// A row of a channel where it lies, or the luma made in `scratch`.
const float* channel_row(const picture& from, alpha_source_channel channel, std::int64_t y, float* scratch)
{
    const auto planes = from.row(y);
    // For a colour or alpha the result points into the picture itself, so callers mustn't write to
    // it. Only luma uses the scratch row, which needs room for the picture's width.
    if (channel != alpha_source_channel::luma) return planes[static_cast<std::size_t>(channel) & 3];
    img::luma_plane_fp(planes[0], planes[1], planes[2], scratch, static_cast<std::size_t>(from.width));
    return scratch;
}

// --- The borrowed channel, laid over the frame

class borrowed_channel
{
  public:
    borrowed_channel(const frame_recipe& recipe, const frame_recipe& source, const picture& lender);

    // Writes a row as wide as the frame. `scratch` holds a row of the source.
    void row(int y, float* to, float* scratch) const;

  private:
    const float* source_row(std::int64_t y, float* scratch) const;

    picture from_;
    alpha_source_channel channel_;
    int width_;    // of the frame
    rect visible_; // what the source's crop leaves
    ratio across_, down_;
    std::int64_t left_ = 0; // where the source lies on the frame
    std::int64_t top_ = 0;
    std::int64_t first_ = 0; // columns of the frame that it covers
    std::size_t count_ = 0;
    scaled_columns columns_;
};

borrowed_channel::borrowed_channel(const frame_recipe& recipe, const frame_recipe& source,
                                   const picture& lender)
    : from_(lender), channel_(recipe.channel),
      width_(recipe.frame.width), visible_{0, 0, lender.width, lender.height}
{
    if (recipe.source_cropped) {
        const rect& crop = recipe.source_crop;
        const int r = source.reduction;
        const int x = lender.width / 2, y = lender.height / 2;
        // The crop is given in pixels of the layer from its middle, while a cached frame may be
        // smaller. For a lender 960 wide at a reduction of 2, a left edge of -400 lands at 480 -
        // 200 = 280. The intersection keeps the edges inside the lender, which the fills in
        // source_row rely on.
        visible_ = intersection(
            visible_, {x + crop.left / r, y + crop.top / r, x + crop.right / r, y + crop.bottom / r});
    }
    if (recipe.stretch_source) {
        across_ = {recipe.frame.width, lender.width};
        down_ = {recipe.frame.height, lender.height};
    } else {
        // Cached frames may be smaller than their layers, each by a factor of its own.
        across_ = down_ = {source.reduction, recipe.reduction};
        // Puts the source's origin, once scaled, on the middle of the frame. The result is
        // negative where the source begins outside it.
        left_ = recipe.frame.width / 2 - across_.of(lender.origin_x);
        top_ = recipe.frame.height / 2 - down_.of(lender.origin_y);
    }
    first_ = std::max<std::int64_t>(left_, 0);
    // Clips the source to the frame. With left_ = -20, a scaled width of 100 and a frame of 60,
    // first_ is 0 and count_ is min(80, 60) = 60. A source that lies wholly beside the frame would
    // give a negative number, so it is raised to 0 before the cast.
    count_ = static_cast<std::size_t>(
        std::max<std::int64_t>(0, std::min<std::int64_t>(left_ + across_.of(lender.width), width_) - first_));
    if (across_.n != across_.d)
        columns_ = scaled_columns(lender.width, across_, first_ - left_, count_, false);
}

const float* borrowed_channel::source_row(std::int64_t y, float* scratch) const
{
    const float* const whole = channel_row(from_, channel_, y, scratch);
    if (visible_.left == 0 && visible_.right == from_.width) return whole;
    // The zeros outside the crop mustn't be written into the lender's own plane, so the row is
    // copied first, unless it is luma and already in scratch.
    if (whole != scratch) img::copy_words(whole, scratch, static_cast<std::size_t>(from_.width));
    std::fill(scratch, scratch + visible_.left, 0.0f);
    std::fill(scratch + visible_.right, scratch + from_.width, 0.0f);
    return scratch;
}

void borrowed_channel::row(int y, float* to, float* scratch) const
{
    // Whatever the source doesn't cover, or its crop takes away, counts as 0. The early returns
    // below depend on this.
    std::fill(to, to + width_, 0.0f);
    const std::int64_t below = y - top_;
    if (below < 0 || below >= down_.of(from_.height) || count_ == 0 || visible_.empty()) return;
    const std::int64_t source_y = scaled_row(below, down_, from_.height, false);
    if (source_y < visible_.top || source_y >= visible_.bottom) return;
    const float* const from = source_row(source_y, scratch);
    if (across_.n == across_.d)
        img::copy_words(from + (first_ - left_), to + first_, count_);
    else
        columns_.apply(from, 0, count_, to + first_);
}

// --- Both channels together

// `alpha` holds the borrowed channel and gets the result; `own` is null where the frame has no such channel.
void combine(const frame_recipe& recipe, const float* own, float* alpha, std::size_t count)
{
    const bool replaces = recipe.mode == alpha_source_mode::replace || !own;
    if (replaces) {
        // Without a second channel the two inversions meet directly: both together cancel out, so
        // the row is inverted only when exactly one is set.
        if (recipe.invert_source != recipe.invert_alpha) img::subtract_plane_from_fp(1, alpha, alpha, count);
        return;
    }
    // The order matters: the borrowed channel is inverted before it meets the frame's own, and
    // invert_alpha applies to the result of both.
    if (recipe.invert_source) img::subtract_plane_from_fp(1, alpha, alpha, count);
    if (recipe.mode == alpha_source_mode::combine)
        img::union_fp(alpha, own, alpha, count);
    else
        img::product_fp(own, alpha, alpha, count);
    if (recipe.invert_alpha) img::subtract_plane_from_fp(1, alpha, alpha, count);
}

void borrow_alpha(const frame_recipe& recipe, const frame_recipe& source, const picture& lender, float* alpha)
{
    const picture& frame = recipe.frame;
    const borrowed_channel borrowed(recipe, source, lender);
    const float* const range = table_of(recipe.range);
    const bool needs_own =
        recipe.mode != alpha_source_mode::replace && has_channel(frame, recipe.own_channel);
    const auto count = static_cast<std::size_t>(frame.width);
    parallel_ranges(frame.height, std::int64_t{frame.width} * frame.height, [&](int begin, int end) {
        // Used twice for each row, first for one of the lender and then perhaps for the frame's
        // own luma, so it has to fit the wider of the two. The second use does no harm, as the
        // borrowed row is in its place by then.
        std::vector<float> scratch(static_cast<std::size_t>(std::max(frame.width, lender.width)));
        for (int y = begin; y < end; ++y) {
            float* const to = alpha + static_cast<std::size_t>(y) * count;
            borrowed.row(y, to, scratch.data());
            // Weighting comes before combine, so an inverted source is the inverse of the weighted
            // channel.
            if (range) img::floats_through_table32(to, range, to, count);
            combine(recipe, needs_own ? channel_row(frame, recipe.own_channel, y, scratch.data()) : nullptr,
                    to, count);
        }
    });
}

void invert(const picture& frame, std::size_t plane, float* to)
{
    const auto count = static_cast<std::size_t>(frame.width);
    parallel_ranges(frame.height, std::int64_t{frame.width} * frame.height, [&](int begin, int end) {
        for (int y = begin; y < end; ++y)
            img::subtract_plane_from_fp(1, frame.row(y)[plane], to + static_cast<std::size_t>(y) * count,
                                        count);
    });
}

} // namespace

picture::picture(const img::image_fp& whole)
    : width(whole.width), height(whole.height), origin_x(whole.origin_x), origin_y(whole.origin_y),
      has_alpha(whole.has_alpha()), stride(static_cast<std::size_t>(whole.width)), planes(planes_at(whole, 0))
{
}

picture::picture(const img::image& frame, const img::transfer& tf)
    : width(frame.width), height(frame.height), origin_x(frame.attributes[0]), origin_y(frame.attributes[1]),
      has_alpha(frame.names[img::layout_of(frame).extra] != 0), stride(static_cast<std::size_t>(frame.width)),
      decoded(&frame), transfer(&tf)
{
}

std::array<const float*, 4> picture::row(std::int64_t y, std::int64_t x) const
{
    const std::size_t i = index(x, y);
    return {planes[0] + i, planes[1] + i, planes[2] + i, has_alpha ? planes[3] + i : nullptr};
}

picture half_of(const picture& whole, bool right)
{
    picture half = whole;
    // Only the extent and the start change; the stride stays that of the whole. At a width of 101
    // both halves are 50 wide, the right one starts at column 50, and column 100 is dropped.
    half.width /= 2;
    half.origin_x /= 2;
    if (right) half.start += static_cast<std::size_t>(half.width);
    return half;
}

picture prepare_frame(const frame_recipe& recipe, const frame_recipe* source, const picture& lender,
                      bool lends, img::image_fp& made)
{
    const picture& frame = recipe.frame;
    if (!frame) return frame;
    const bool borrows = source && lender && has_channel(lender, recipe.channel);
    // When alpha is borrowed, combine already follows invert_alpha, and doing it here as well
    // would undo it.
    const bool inverts_own = !borrows && recipe.invert_alpha && frame.has_alpha;

    picture result = frame;
    // Who borrows from this picture reads its planes and not these flags, so a lender gets its
    // inversions done in the planes instead.
    if (!lends) {
        result.invert_color = recipe.invert_color;
        result.invert_alpha = inverts_own;
    }
    const bool makes_colors = lends && recipe.invert_color;
    const bool makes_alpha = borrows || (lends && inverts_own);
    // With no plane to make, the frame's own are passed on and nothing is taken from the pool.
    if (!makes_colors && !makes_alpha) return result;
    img::image_fp_pool_take(made);
    made.width = frame.width;
    made.height = frame.height;
    const auto make_plane = [&](std::size_t k) {
        made.planes[k].resize(static_cast<std::size_t>(frame.width) * static_cast<std::size_t>(frame.height));
        result.planes[k] = made.planes[k].data();
        return made.planes[k].data();
    };
    if (makes_colors)
        for (const std::size_t k : {0, 1, 2})
            invert(frame, k, make_plane(k));
    // The frame is read from the recipe and not from the result, so a colour or luma used as own
    // channel is the one from before the inversion.
    if (borrows)
        borrow_alpha(recipe, *source, lender, make_plane(3));
    else if (makes_alpha)
        invert(frame, 3, make_plane(3));
    // A frame that had no alpha has one after borrowing.
    result.has_alpha |= borrows;
    return result;
}

} // namespace views
