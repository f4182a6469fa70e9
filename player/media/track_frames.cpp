#include "platform/system.h"
#include "player/image/conversions.h"
#include "player/image/float_runs.h"
#include "player/image/frame_layout.h"
#include "player/image/kernels.h"
#include "player/image/pixel_runs.h"
#include "player/media/channel_display.h"
#include "player/media/color_key_rows.h"
#include "player/media/frame_cache.h"
#include "player/media/frame_loaders.h"
#include "player/media/shared_image.h"
#include "player/media/track_info.h"

// How long a file is left alone after somebody has looked at it, in milliseconds.
static constexpr std::int64_t check_interval = 2000;

const img::image* track_info::frame_image_at(const composition_context& at)
{
    return load_frame(source_frame_index_at(at.time), at);
}

const img::image_fp* track_info::frame_image_fp_at(const composition_context& at)
{
    return load_frame_fp(source_frame_index_at(at.time), at);
}

const img::image* track_info::load_frame(std::int32_t source_frame, const composition_context& at)
{
    if (source_frame < 0) return nullptr;
    try {
        if (is_image_like(source_type)) {
            hold_decoded_frame(source_frame, at);
            if (!held.decoded_frame) return nullptr;
            if (channels == channel_view::rgb && !has_color_keys() &&
                img::transfer_is_neutral(*held.decoded_frame, tf))
                return held.decoded_frame.get();
            if (!held.current_image) show_image(*held.decoded_frame);
            if (!held.current_image) give_up(source_frame);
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
        drop_images(); // the next request tries again
    }
    return held.current_image.get();
}

const img::image_fp* track_info::load_frame_fp(std::int32_t source_frame, const composition_context& at)
{
    if (source_frame < 0) return nullptr;
    try {
        if (is_image_like(source_type)) {
            hold_decoded_frame(source_frame, at);
            if (!held.decoded_frame) return nullptr;
            if (!held.current_image_fp) show_image_fp(*held.decoded_frame);
            if (!held.current_image_fp) give_up(source_frame);
            return held.current_image_fp.get();
        }
        switch (source_type) {
        case ti_source_type::clipboard_image:
            if (!held.current_image_fp && clipboard_image) show_image_fp(*clipboard_image);
            break;
        case ti_source_type::shmem: {
            img::image published;
            if (shmem_source && shmem_source->load(published)) show_image_fp(published);
            break;
        }
        case ti_source_type::adjustment: // these are made in bytes
        case ti_source_type::brush:
        case ti_source_type::brush_sequence:
        case ti_source_type::text:
            if (load_frame(source_frame, at) && !held.current_image_fp) {
                const std::shared_ptr<img::image_fp> picture = picture_to_fill(held.spare_image_fp);
                img::image_to_image_fp(*picture, *held.current_image);
                held.current_image_fp = picture;
            }
            break;
        default:
            return nullptr;
        }
    } catch (const std::exception&) {
        drop_images();
    }
    return held.current_image_fp.get();
}

const img::image* track_info::load_decoded_frame(std::int32_t source_frame, const composition_context& at)
{
    try {
        hold_decoded_frame(source_frame, at);
    } catch (const std::exception&) {
        drop_images(); // the next request tries again
    }
    return held.decoded_frame.get();
}

const img::image* track_info::decoded_frame_at(const composition_context& at)
{
    const std::int32_t source_frame = source_frame_index_at(at.time);
    if (source_frame < 0 || channels != channel_view::rgb) return nullptr;
    if (can_be_painted()) {
        const img::image& canvas = *painting(source_frame); // the layer goes on holding it
        return canvas.width != 0 ? &canvas : nullptr;
    }
    if (has_color_keys()) return nullptr;
    if (is_image_like(source_type)) hold_decoded_frame(source_frame, at);
    const img::image* const decoded =
        source_type == ti_source_type::clipboard_image ? clipboard_image.get() : held.decoded_frame.get();
    return decoded && img::float_runs::can_convert(*decoded, tf) ? decoded : nullptr;
}

// --- The frame that pictures are made from

void track_info::hold_decoded_frame(std::int32_t source_frame, const composition_context& at)
{
    const shown_source wanted = wanted_source(source_frame, at);
    if (held.decoded_frame && held.decoded_source == wanted &&
        (at.from_memory || !is_file_check_due() || !file_is_newer(*held.decoded_frame)))
        return;
    drop_images();
    if (wanted.name.empty() || failed_lately(source_frame)) return;

    if (reads_directly(at)) {
        held.decoded_frame = read_directly(source_frame, at.from_memory);
        if (!held.decoded_frame && at.from_memory) return;
    } else {
        const cache_key key = frame_cache_key(source_frame, at.resolution, load_transfer());
        const cached_frame in_memory = at.from_memory ? find_frame_in_memory(key) : nullptr;
        if (!in_memory && at.from_memory) return;
        const bool check_stale = auto_update && !at.from_memory;
        held.decoded_frame = cache_fetch_frame(key, *this, source_frame, check_stale, load_transfer());
    }
    held.decoded_source = wanted;
    held.last_check_time = at.from_memory ? 0 : platform::clock_ms();
    note_result(source_frame, held.decoded_frame.get());
    if (held.decoded_frame) learn_size(source_frame);
}

// The first picture tells the size, also when it comes late: frames may be listed before they are rendered,
// and rendered anew after a composition was saved.
void track_info::learn_size(std::int32_t source_frame)
{
    // In a folder each picture may have a size of its own, and the first one counts.
    const bool is_open = held.has_stored_size && (mask != "*" || source_frame == 0);
    if (width != 0 && !is_open) return;
    held.has_stored_size = false;
    const picture_facts whole = facts_of(held.decoded_frame);
    set_source_size(whole.width, whole.height);
}

shown_source track_info::wanted_source(std::int32_t source_frame, const composition_context& at) const
{
    return {frame_source_name(source_frame), source_frame,
            reads_directly(at) ? cache_resolution_type::full : at.resolution};
}

// True once in an interval.
bool track_info::is_file_check_due()
{
    if (!auto_update || is_reader_kind(source_type)) return false;
    const std::int64_t now = platform::clock_ms();
    if (now - held.last_check_time < check_interval) return false;
    held.last_check_time = now;
    return true;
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

// --- Pictures

// There is no memory for it. Like a frame that can't be read, it is left alone for a while.
void track_info::give_up(std::int32_t source_frame)
{
    drop_images();
    note_result(source_frame, nullptr);
}

void track_info::show_image(const img::image& decoded)
{
    const auto picture = make_byte_picture(decoded, load_transfer(), channels, held.spare_image);
    if (picture && has_color_keys()) apply_color_keys(*picture);
    held.current_image = picture;
}

void track_info::show_image_fp(const img::image& decoded)
{
    const auto picture = make_float_picture(decoded, load_transfer(), channels, held.spare_image_fp);
    if (picture && has_color_keys()) apply_color_keys(*picture);
    held.current_image_fp = picture;
}

// --- Colour keys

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

void track_info::apply_color_keys(img::image& picture) const
{
    make_color(picture);
    if (!picture.has_alpha() || picture.bits[3] != 8) {
        picture.names[3] = 'A';
        picture.bits[3] = 8;
        picture.planes[3].resize(picture.pixel_count());
    }
    const auto apply = [&](auto rows, const color_key& key) {
        img::parallel_pixels(picture.width, picture.height, [&](std::size_t first, std::size_t count) {
            rows(picture.planes[0].data() + first, picture.planes[1].data() + first,
                 picture.planes[2].data() + first, picture.planes[3].data() + first, count, key.key,
                 key.slope, key.tolerance);
        });
    };
    apply(color_key_alpha, ck_primary.enabled ? ck_primary : ck_secondary);
    if (ck_primary.enabled && ck_secondary.enabled) apply(color_key_alpha_min, ck_secondary);
    img::apply_transfer_in_place(picture, transfer_no_lut);
}

void track_info::apply_color_keys(img::image_fp& picture) const
{
    if (!picture.has_alpha()) picture.planes[3].resize(picture.pixel_count());
    const auto apply = [&](auto rows, const color_key& key) {
        const img::color_fp color = img::color_fp_from_color(key.key);
        img::parallel_pixels(picture.width, picture.height, [&](std::size_t first, std::size_t count) {
            rows(picture.planes[0].data() + first, picture.planes[1].data() + first,
                 picture.planes[2].data() + first, picture.planes[3].data() + first, color,
                 static_cast<float>(key.slope), static_cast<float>(key.tolerance) / 255, count);
        });
    };
    apply(img::key_matte_fp, ck_primary.enabled ? ck_primary : ck_secondary);
    if (ck_primary.enabled && ck_secondary.enabled) apply(img::key_matte_min_fp, ck_secondary);
    img::apply_transfer_fp(picture, transfer_no_lut, false);
}
