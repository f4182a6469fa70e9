#include "installer/window/picture_scaling.h"

#include "installer/payload/parallel_steps.h"
#include "installer/window/ui_scale.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdlib>
#include <vector>

namespace {

// The source values that make one target value, and their shares.
struct Taps {
    int first = 0;
    std::vector<float> weights;
};

// Each source value goes to the two targets beside it, the nearer the more.
std::vector<Taps> weigh(int from, int to)
{
    std::vector<Taps> targets(static_cast<std::size_t>(to));
    const auto add = [&](std::int64_t target, int source, float weight) {
        if (weight == 0 || target >= to) return;
        Taps& taps = targets[static_cast<std::size_t>(target)];
        if (taps.weights.empty()) taps.first = source;
        taps.weights.push_back(weight);
    };
    const std::int64_t steps = std::max(from - 1, 1);
    for (int source = 0; source < from; ++source) {
        const std::int64_t position = std::int64_t(source) * (to - 1);
        const float share = static_cast<float>(position % steps) / static_cast<float>(steps);
        add(position / steps, source, 1 - share);
        add(position / steps + 1, source, share);
    }
    for (Taps& taps : targets) {
        float total = 0;
        for (const float weight : taps.weights)
            total += weight;
        for (float& weight : taps.weights)
            weight /= total;
    }
    return targets;
}

// Red, green and blue times the opacity, and the opacity: transparent pixels lend their neighbours no colour.
using Pixel = std::array<float, 4>;

void add(Pixel& sum, const Pixel& pixel, float weight)
{
    for (std::size_t i = 0; i < 4; ++i)
        sum[i] += pixel[i] * weight;
}

void addRow(std::vector<Pixel>& sum, const unsigned char* rgb, const unsigned char* alpha, float weight)
{
    for (Pixel& pixel : sum) {
        const float opacity = alpha ? static_cast<float>(*alpha++) / 255 : 1;
        const float share = weight * opacity / 255;
        for (std::size_t i = 0; i < 3; ++i)
            pixel[i] += static_cast<float>(*rgb++) * share;
        pixel[3] += weight * opacity;
    }
}

unsigned char toByte(float value)
{
    return static_cast<unsigned char>(std::clamp(value * 256, 0.0f, 255.0f));
}

} // namespace

wxImage downscaleImage(const wxImage& picture, int width, int height)
{
    const int fromWidth = picture.GetWidth(), fromHeight = picture.GetHeight();
    if (fromWidth < width || fromHeight < height) return picture.Scale(width, height, wxIMAGE_QUALITY_HIGH);

    wxImage result(width, height, false);
    if (picture.HasAlpha()) result.SetAlpha();
    const unsigned char *const rgb = picture.GetData(), *const alpha = picture.GetAlpha();
    unsigned char *const toRgb = result.GetData(), *const toAlpha = result.GetAlpha();
    const std::vector<Taps> columns = weigh(fromWidth, width), rows = weigh(fromHeight, height);

    const auto scaleRow = [&](std::size_t y) {
        std::vector<Pixel> line(static_cast<std::size_t>(fromWidth));
        std::size_t from = static_cast<std::size_t>(rows[y].first) * line.size();
        for (const float weight : rows[y].weights) {
            addRow(line, rgb + 3 * from, alpha ? alpha + from : nullptr, weight);
            from += line.size();
        }
        std::size_t to = y * columns.size();
        for (const Taps& taps : columns) {
            Pixel sum = {};
            const Pixel* pixel = &line[static_cast<std::size_t>(taps.first)];
            for (const float weight : taps.weights)
                add(sum, *pixel++, weight);
            const float opacity = alpha && sum[3] > 0 ? sum[3] : 1;
            for (std::size_t i = 0; i < 3; ++i)
                toRgb[3 * to + i] = toByte(sum[i] / opacity);
            if (alpha) toAlpha[to] = toByte(sum[3]);
            ++to;
        }
    };
    // Threads cost more than a small picture.
    const std::size_t bands = std::int64_t(fromWidth) * fromHeight > 500'000 ? 32 : 1;
    (void)runParallelSteps(bands, [&](std::size_t band) {
        for (std::size_t y = rows.size() * band / bands; y < rows.size() * (band + 1) / bands; ++y)
            scaleRow(y);
        return TUtils::ErrorCode();
    });
    return result;
}

wxBitmap sharpBitmap(const wxImage& picture)
{
    return {picture, wxBITMAP_SCREEN_DEPTH, static_cast<double>(dotsPerPixel)};
}

wxImage fitImageToBox(const wxImage& picture, int boxWidth, int boxHeight)
{
    if (!picture.IsOk()) return picture;
    boxWidth *= dotsPerPixel;
    boxHeight *= dotsPerPixel;
    const int width = picture.GetWidth(), height = picture.GetHeight();
    const auto fit = [](int side, int box) { return box > 0 ? std::min(dots(side), box) : dots(side); };
    int newWidth = fit(width, boxWidth), newHeight = fit(height, boxHeight);
    const auto follow = [](int other, int side, int otherSide) {
        return static_cast<int>(std::int64_t(other) * side / otherSide);
    };
    if (boxWidth == 0 && boxHeight > 0) newWidth = follow(newHeight, width, height);
    if (boxHeight == 0 && boxWidth > 0) newHeight = follow(newWidth, height, width);
    if (std::abs(width - newWidth) <= 2 && std::abs(height - newHeight) <= 2) return picture;
    return downscaleImage(picture, std::max(newWidth, 1), std::max(newHeight, 1));
}
