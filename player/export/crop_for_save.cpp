#include "player/export/crop_for_save.h"

#include "player/base/parallel.h"

#include <algorithm>

namespace {

using box = track_info::box;

box crop_in_frame(const track_info& layer, std::int32_t width, std::int32_t height)
{
    const auto side = [](std::int32_t center, std::int32_t length, std::int32_t frame, std::int32_t& from,
                         std::int32_t& to) {
        const std::int64_t first = std::int64_t{center} + frame / 2 - length / 2;
        from = static_cast<std::int32_t>(std::clamp<std::int64_t>(first, 0, frame));
        to = static_cast<std::int32_t>(std::clamp<std::int64_t>(first + length, from, frame));
    };
    box kept;
    side(layer.crop_xy.x, layer.crop_wh.x, width, kept.left, kept.right);
    side(layer.crop_xy.y, layer.crop_wh.y, height, kept.top, kept.bottom);
    return kept;
}

bool is_empty(const box& kept)
{
    return kept.left == kept.right || kept.top == kept.bottom;
}

template <class Plane>
void copy_box(Plane& to, const Plane& from, std::size_t value_size, std::int32_t width, const box& kept)
{
    const auto columns = static_cast<std::size_t>(kept.right - kept.left) * value_size;
    parallel_ranges(kept.bottom - kept.top, static_cast<std::int64_t>(to.size()), [&](int begin, int end) {
        for (int y = begin; y < end; y++) {
            const std::size_t row = static_cast<std::size_t>(y + kept.top) * static_cast<std::size_t>(width);
            const auto* const source = from.data() + (row + static_cast<std::size_t>(kept.left)) * value_size;
            std::copy_n(source, columns, to.data() + static_cast<std::size_t>(y) * columns);
        }
    });
}

} // namespace

void crop_image_for_save(img::image& out, const track_info& layer, const img::image& frame)
{
    if (!layer.crop) {
        out = frame;
        return;
    }
    const box kept = crop_in_frame(layer, frame.width, frame.height);
    if (is_empty(kept)) {
        out = img::construct_image("BGR", 8, 1, 1);
        return;
    }
    img::allocate_image_as(out, frame.names, frame.bits[0], kept.right - kept.left, kept.bottom - kept.top);
    for (std::size_t i = 0; i < frame.planes.size(); i++)
        if (frame.names[i])
            copy_box(out.planes[i], frame.planes[i], frame.bytes_per_value(static_cast<int>(i)), frame.width,
                     kept);
}

void crop_image_fp_for_save(img::image_fp& out, const track_info& layer, const img::image_fp& frame)
{
    if (!layer.crop) {
        out = frame;
        return;
    }
    const box kept = crop_in_frame(layer, frame.width, frame.height);
    if (is_empty(kept)) {
        out = img::construct_image_fp(1, 1, frame.has_alpha());
        return;
    }
    img::allocate_image_fp(out, kept.right - kept.left, kept.bottom - kept.top, frame.has_alpha());
    for (std::size_t i = 0; i < frame.planes.size(); i++)
        if (!frame.planes[i].empty()) copy_box(out.planes[i], frame.planes[i], 1, frame.width, kept);
}
