#include "player/media/track_info.h"

#include <algorithm>
#include <cmath>

namespace {

// Well beyond what anybody edits; sums and products of two such numbers still fit where they are made.
constexpr std::int32_t most_frames = 10'000'000;
constexpr double longest = 100'000'000;      // timeline frames
constexpr std::int32_t farthest = 1'000'000; // pixels, percent

void limit(std::int32_t& value, std::int32_t least, std::int32_t most)
{
    value = std::clamp(value, least, most);
}

void limit(double& value, double least, double most, double otherwise)
{
    value = std::isfinite(value) ? std::clamp(value, least, most) : otherwise;
}

void limit(color_key& key)
{
    limit(key.slope, 0, 42);
    limit(key.tolerance, 0, 765);
}

} // namespace

void track_info::finish_reading()
{
    // The next id would be beyond all numbers.
    if (id <= 0 || id > INT32_MAX / 2)
        renew_id();
    else
        reserve_id(id);

    limit(frames, 0, most_frames);
    if (source_type == ti_source_type::sequence)
        frames = static_cast<std::int32_t>(std::min<std::size_t>(names->size(), most_frames));
    held.frame_states.assign(static_cast<std::size_t>(frames), frame_state_type::unknown);
    held.waveform_peaks.clear();
    held.has_stored_size = source_type == ti_source_type::image || source_type == ti_source_type::sequence;
    fpcs2 = std::max(fpcs2, 0);
    const bool has_rate = is_reader_kind(source_type) || source_type == ti_source_type::wave;
    if (fpcs <= 0) fpcs = !has_rate ? 0 : fpcs2 > 0 ? fpcs2 : 2500;

    limit(begin, static_cast<std::int32_t>(-longest), static_cast<std::int32_t>(longest));
    limit(retime, 1.0 / most_frames, longest / std::max(frames, 1), 1);
    limit(sbegin_f, 0, 1, 0);
    limit(send_f, 0, longest / length(), 1);
    limit(fade_in, 0, most_frames);
    limit(fade_out, 0, most_frames);

    if (width < 0 || height < 0 || (width && height && !img::checked_image_size(width, height, 16)))
        width = height = 0;
    for (std::int32_t* place : {&pos.x, &pos.y, &crop_xy.x, &crop_xy.y})
        limit(*place, -farthest, farthest);
    limit(crop_wh.x, 0, farthest);
    limit(crop_wh.y, 0, farthest);
    limit(scale_x, 1, farthest);
    limit(scale_y, 1, farthest);
    limit(aspect, 0.001, 1000, 1);
    limit(blur_radius, 0, 10'000);
    limit(opacity, 0, 100);
    limit(volume, 0, 100);
    limit(text_attr.size, 6, 4096);
    limit(ck_primary);
    limit(ck_secondary);

    refresh_processing();
    for (const color_setting* setting : color_settings())
        update_linked(*setting);
    update_uniform_scale();
}
