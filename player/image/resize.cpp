#include "player/image/resize.h"

#include "player/base/parallel.h"
#include "player/image/wide_loops.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace img {

namespace {

using std::int16_t;
using std::int64_t;
using std::size_t;
using std::uint8_t;

// What goes into one value of the new line: `count` old values from `first` on, each with its weight.
struct blend {
    int first = 0;
    int count = 0;
    size_t weights = 0; // where they begin
    int total = 0;
};

// The new line's values as sums over the old one's. The same for every line of an image.
class recipe
{
  public:
    recipe(int length, int new_length) : blends(static_cast<size_t>(new_length))
    {
        for_each_pair(length, new_length, [&](int i, int j, int weight) {
            blend& b = blends[static_cast<size_t>(j)];
            if (b.count++ == 0) b.first = i;
            b.total += weight;
        });
        size_t size = 0;
        for (blend& b : blends) {
            b.weights = size;
            size += static_cast<size_t>(b.count);
        }
        weights.resize(size);
        for_each_pair(length, new_length, [&](int i, int j, int weight) {
            const blend& b = blends[static_cast<size_t>(j)];
            weights[b.weights + static_cast<size_t>(i - b.first)] = static_cast<int16_t>(weight);
        });
    }

    std::vector<blend> blends;
    std::vector<int16_t> weights;

  private:
    // Calls visit(old index, new index, weight). The filter is laid on the coarser of the two grids;
    // positions are in 1/256 of its pixels.
    template <class Visit>
    static void for_each_pair(int length, int new_length, Visit visit)
    {
        if (length <= 0 || new_length <= 0) return;
        const auto& table = lanczos_table();
        const bool enlarging = length < new_length;
        const int coarse = std::min(length, new_length);
        const int fine = std::max(length, new_length);
        const int64_t step = int64_t{coarse} * 65536 / fine;
        for (int f = 0; f < fine; ++f) {
            const int centre = static_cast<int>((step + 2 * step * f) >> 9);
            const int begin = centre >= 641 ? (centre - 641) >> 8 : 0;
            const int end = std::min(coarse, (centre + 896) >> 8);
            for (int c = begin; c < end; ++c) {
                const int weight = table[static_cast<size_t>(std::abs(centre - 256 * c - 128))];
                enlarging ? visit(c, f, weight) : visit(f, c, weight);
            }
        }
    }
};

// The loops below go across up to so many neighbouring lines at once.
constexpr int most_lines = 64;

// One new value of each of `count` neighbouring lines. `from` is the first old value that goes into the first
// line; the next values are `step` bytes further on.
[[gnu::always_inline]] inline void mix(const blend& b, const int16_t* weights, const uint8_t* from,
                                       std::ptrdiff_t step, uint8_t* to, int count)
{
    int sums[most_lines];
    const auto lines = static_cast<size_t>(count);
    each_value(lines, [&](size_t x) { sums[x] = 0; });
    for (int i = 0; i < b.count; ++i, from += step)
        each_value(lines, [&](size_t x) { sums[x] += weights[i] * from[x]; });

    // Half a unit more keeps whole quotients whole; the rest is rounded down, as in integers.
    const double inverse = b.total > 0 ? 1.0 / b.total : 0;
    const int most = 255 * b.total;
    each_value(lines, [&](size_t x) {
        to[x] = static_cast<uint8_t>(static_cast<int>((std::clamp(sums[x], 0, most) + 0.5) * inverse));
    });
}

// New rows begin to end - 1: each is mixed from whole old rows.
WIDE_LOOPS void resample_heights(const recipe& recipe, const uint8_t* from, uint8_t* to, int width, int begin,
                                 int end)
{
    for (int y = begin; y < end; ++y) {
        const blend& b = recipe.blends[static_cast<size_t>(y)];
        const int16_t* weights = recipe.weights.data() + b.weights;
        const uint8_t* source = from + std::ptrdiff_t{b.first} * width;
        uint8_t* row = to + std::ptrdiff_t{y} * width;
        for (int x = 0; x < width; x += most_lines)
            mix(b, weights, source + x, width, row + x, std::min(most_lines, width - x));
    }
}

// Up to `most_lines` rows, which are turned upright first so that the loops run across them.
WIDE_LOOPS void resample_widths(const recipe& recipe, const uint8_t* from, int width, uint8_t* to, int rows)
{
    std::vector<uint8_t> upright(static_cast<size_t>(width) * static_cast<size_t>(rows));
    for (int x = 0; x < width; ++x)
        for (int y = 0; y < rows; ++y)
            upright[static_cast<size_t>(x * rows + y)] = from[y * width + x];

    const int new_width = static_cast<int>(recipe.blends.size());
    for (int x = 0; x < new_width; ++x) {
        const blend& b = recipe.blends[static_cast<size_t>(x)];
        uint8_t column[most_lines];
        mix(b, recipe.weights.data() + b.weights, upright.data() + b.first * rows, rows, column, rows);
        for (int y = 0; y < rows; ++y)
            to[y * new_width + x] = column[y];
    }
}

bool is_resizable(const image& image)
{
    for (int i = 0; i < 8; ++i)
        if (image.names[i] && (image.bits[i] != 8 || image.planes[i].size() != image.pixel_count()))
            return false;
    return true;
}

// Gives every plane a new size. pass(old plane, new plane, begin, end) fills rows of a new plane, no more
// than `most_lines` at a time.
template <class Pass>
void resize_planes(image& target, int width, int height, Pass pass)
{
    std::array<byte_plane, 8> made;
    std::vector<int> used;
    for (int i = 0; i < 8; ++i) {
        if (!target.names[i]) continue;
        made[i].resize(static_cast<size_t>(width) * static_cast<size_t>(height));
        if (!made[i].empty() && !target.planes[i].empty()) used.push_back(i);
    }
    const int blocks = (height + most_lines - 1) / most_lines;
    const std::int64_t work = std::int64_t{std::max(width, target.width)} * std::max(height, target.height);
    parallel_ranges(blocks * static_cast<int>(used.size()), work, [&](int begin, int end) {
        for (int block = begin; block < end; ++block) {
            const int plane = used[static_cast<size_t>(block / blocks)];
            const int row = block % blocks * most_lines;
            pass(target.planes[plane].data(), made[plane].data(), row, std::min(height, row + most_lines));
        }
    });
    target.planes.swap(made);
    target.width = width;
    target.height = height;
    for (auto& spans : target.spans)
        spans.clear();
}

std::array<std::int32_t, 1024> build_lanczos_table()
{
    std::array<std::int32_t, 1024> table;
    table[0] = 256;
    for (size_t i = 1; i < table.size(); ++i) {
        const double x = static_cast<double>(i) / 256 * std::numbers::pi;
        const double y = static_cast<double>(i) / 256 / 3 * std::numbers::pi;
        table[i] = static_cast<std::int32_t>(std::lround(std::sin(x) / x * 256 * (std::sin(y) / y)));
    }
    return table;
}

} // namespace

const std::array<std::int32_t, 1024>& lanczos_table()
{
    static const std::array<std::int32_t, 1024> table = build_lanczos_table();
    return table;
}

void resample_column_lanczos(strided_line<const uint8_t> from, int length, strided_line<uint8_t> to,
                             int new_length)
{
    if (length == new_length) {
        for (int i = 0; i < length; ++i)
            to.first[i * to.step] = from.first[i * from.step];
        return;
    }
    const recipe recipe(length, new_length);
    for (int i = 0; i < new_length; ++i) {
        const blend& b = recipe.blends[static_cast<size_t>(i)];
        mix(b, recipe.weights.data() + b.weights, from.first + b.first * from.step, from.step,
            to.first + i * to.step, 1);
    }
}

void resample_row_lanczos(const uint8_t* from, int length, uint8_t* to, int new_length)
{
    resample_column_lanczos({from, 1}, length, {to, 1}, new_length);
}

void resize_image_width(image& target, int width)
{
    if (width == target.width || width < 0 || !is_resizable(target)) return;
    const recipe recipe(target.width, width);
    const int old_width = target.width;
    resize_planes(target, width, target.height, [&](const uint8_t* from, uint8_t* to, int begin, int end) {
        resample_widths(recipe, from + std::ptrdiff_t{begin} * old_width, old_width,
                        to + std::ptrdiff_t{begin} * width, end - begin);
    });
}

void resize_image_height(image& target, int height)
{
    if (height == target.height || height < 0 || !is_resizable(target)) return;
    const recipe recipe(target.height, height);
    const int width = target.width;
    resize_planes(target, width, height, [&](const uint8_t* from, uint8_t* to, int begin, int end) {
        resample_heights(recipe, from, to, width, begin, end);
    });
}

void resize_image(image& target, int width, int height)
{
    // What shrinks more goes first and leaves less to do.
    if (std::int64_t{height} * target.width < std::int64_t{width} * target.height) {
        resize_image_height(target, height);
        resize_image_width(target, width);
    } else {
        resize_image_width(target, width);
        resize_image_height(target, height);
    }
}

} // namespace img
