#include "platform/system.h"
#include "player/base/parallel.h"
#include "player/image/conversions.h"
#include "player/image/frame_layout.h"
#include "player/media/channel_display.h"
#include "player/media/color_key_rows.h"
#include "player/media/frame_loaders.h"
#include "player/media/shared_image.h"
#include "player/media/track_info.h"

// How long a file is left alone after somebody has looked at it, in milliseconds.
static constexpr std::int64_t check_interval = 2000;

const img::image* track_info::frame_image_at(const composition_context& at)
{
    return load_frame(source_frame_index_at(at.time), at);
}

const img::image* track_info::load_frame(std::int32_t source_frame, const composition_context& at)
{
    if (source_frame < 0) return nullptr;
    try {
        if (is_image_like(source_type)) {
            load_stored_frame(source_frame, at);
            return held.current_image.get();
        }
        switch (source_type) {
        case ti_source_type::clipboard_image:
            if (!held.current_image && clipboard_image) show_image(*clipboard_image);
            break;
        case ti_source_type::shmem: {
            // Its renderer may have changed it. One that is gone leaves its picture.
            img::image published;
            if (shmem_source && shmem_source->load(published)) show_image(published);
            break;
        }
        case ti_source_type::adjustment:
            show_adjustment();
            break;
        case ti_source_type::brush:
        case ti_source_type::brush_sequence:
            render_brush_frame(source_frame);
            break;
        case ti_source_type::text:
            render_text_frame(at);
            break;
        default: // sound, and sources that have no picture
            return nullptr;
        }
    } catch (const std::exception&) {
        invalidate_image(); // the next request tries again
    }
    return held.current_image.get();
}

void track_info::load_stored_frame(std::int32_t source_frame, const composition_context& at)
{
    const shown_source wanted = wanted_source(source_frame, at);
    if (held.current_image && held.current_source == wanted &&
        !file_has_changed(*held.current_image, held.last_check_time))
        return;
    invalidate_image();
    if (wanted.name.empty() || failed_lately(source_frame)) return;

    if (reads_directly(at)) {
        if (const auto decoded = read_directly(source_frame)) show_image(*decoded);
    } else {
        held.image_generation++;
        const cache_key key = frame_cache_key(source_frame, at.resolution, load_transfer());
        shown_frame shown =
            is_reader_kind(source_type)
                ? cache_load_layer_frame(key, *this, source_frame, load_transfer(), channels,
                                         held.spare_image)
                : cache_load_file_frame(key, auto_update, load_transfer(), channels, held.spare_image);
        held.current_image = std::move(shown.image);
        held.current_is_cached = shown.is_cached;
        if (held.current_image) apply_color_keys();
    }
    held.current_source = wanted;
    held.last_check_time = platform::clock_ms();
    note_result(source_frame, held.current_image.get());
}

shown_source track_info::wanted_source(std::int32_t source_frame, const composition_context& at) const
{
    return {frame_source_name(source_frame), source_frame,
            reads_directly(at) ? cache_resolution_type::full : at.resolution};
}

// True once in an interval.
bool track_info::is_file_check_due(std::int64_t& last_check) const
{
    if (!auto_update || is_reader_kind(source_type)) return false;
    const std::int64_t now = platform::clock_ms();
    if (now - last_check < check_interval) return false;
    last_check = now;
    return true;
}

bool track_info::file_has_changed(const img::frame_source& held, std::int64_t& last_check) const
{
    return is_file_check_due(last_check) && file_is_newer(held);
}

// A missing or damaged file costs one attempt, not one at every redraw.
bool track_info::failed_lately(std::int32_t source_frame) const
{
    const auto i = static_cast<std::size_t>(source_frame);
    return source_frame == held.failed_frame && i < held.frame_states.size() &&
           held.frame_states[i] == frame_state_type::no_image &&
           platform::clock_ms() - held.failed_time < check_interval;
}

void track_info::note_result(std::int32_t source_frame, const img::frame_source* picture) const
{
    const auto i = static_cast<std::size_t>(source_frame);
    const bool has_state = i < held.frame_states.size();
    if (!picture) {
        if (has_state) held.frame_states[i] = frame_state_type::no_image;
        held.failed_frame = source_frame;
        held.failed_time = platform::clock_ms();
    } else if (has_state && !picture->fault.empty()) {
        held.frame_states[i] = frame_state_type::damaged;
        held.frame_faults[source_frame] = fault_line(*picture);
    } else if (has_state && (held.frame_states[i] == frame_state_type::no_image ||
                             held.frame_states[i] == frame_state_type::damaged)) {
        held.frame_states[i] = frame_state_type::unknown;
    }
}

// --- Making pictures

std::shared_ptr<img::image> track_info::take_spare_image()
{
    held.image_generation++;
    std::shared_ptr<img::image> spare = std::move(held.spare_image);
    return spare && spare.use_count() == 1 ? spare : std::make_shared<img::image>();
}

void track_info::show_image(const img::image& decoded)
{
    const std::shared_ptr<img::image> picture = take_spare_image();
    apply_view_to_image(*picture, decoded, load_transfer(), channels);
    held.current_image = picture;
    held.current_is_cached = false;
    apply_color_keys();
}

// Keys need three colours; a grey picture has one plane for all of them.
static void make_color(img::image& picture)
{
    const img::frame_layout at = img::layout_of(picture);
    if (at.color == std::array{0, 1, 2}) return;
    img::image colors;
    img::start_display_image(colors, picture);
    for (std::size_t k = 0; k < 3 && at.color[0] >= 0; k++)
        img::copy_plane(colors.planes[k], picture.planes[at.color[k]]);
    picture.swap(colors);
}

void track_info::apply_color_keys()
{
    if (!has_color_keys()) return;
    std::shared_ptr<img::image> picture;
    if (!held.current_is_cached && held.current_image.use_count() == 1)
        picture = std::const_pointer_cast<img::image>(held.current_image);
    else
        picture = std::make_shared<img::image>(*held.current_image);

    make_color(*picture);
    if (!picture->has_alpha() || picture->bits[3] != 8) {
        picture->names[3] = 'A';
        picture->bits[3] = 8;
        picture->planes[3].resize(picture->pixel_count());
    }

    const color_key& first = ck_primary.enabled ? ck_primary : ck_secondary;
    const auto row = static_cast<std::size_t>(picture->width);
    parallel_ranges(picture->height, static_cast<std::int64_t>(picture->pixel_count()),
                    [&](int begin, int end) {
                        const std::size_t from = row * static_cast<std::size_t>(begin);
                        const std::size_t count = row * static_cast<std::size_t>(end - begin);
                        std::uint8_t* planes[4];
                        for (std::size_t k = 0; k < 4; k++)
                            planes[k] = picture->planes[k].data() + from;
                        color_key_alpha(planes[0], planes[1], planes[2], planes[3], count, first.key,
                                        first.slope, first.tolerance);
                        if (ck_primary.enabled && ck_secondary.enabled)
                            color_key_alpha_min(planes[0], planes[1], planes[2], planes[3], count,
                                                ck_secondary.key, ck_secondary.slope, ck_secondary.tolerance);
                    });
    img::apply_transfer_in_place(*picture, transfer_no_lut);
    held.current_image = std::move(picture);
    held.current_is_cached = false;
}
