#include "platform/system.h"
#include "player/base/parallel.h"
#include "player/image/conversions.h"
#include "player/image/float_runs.h"
#include "player/image/kernels.h"
#include "player/media/channel_display.h"
#include "player/media/frame_cache.h"
#include "player/media/frame_loaders.h"
#include "player/media/shared_image.h"
#include "player/media/track_info.h"

const img::image_fp* track_info::frame_image_fp_at(const composition_context& at)
{
    return load_frame_fp(source_frame_index_at(at.time), at);
}

const img::image_fp* track_info::load_frame_fp(std::int32_t source_frame, const composition_context& at)
{
    if (source_frame < 0) return nullptr;
    try {
        if (is_image_like(source_type)) {
            load_stored_frame_fp(source_frame, at);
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
        case ti_source_type::adjustment:
            show_adjustment_fp();
            break;
        case ti_source_type::brush:
        case ti_source_type::brush_sequence:
        case ti_source_type::text:
            load_frame(source_frame, at);
            convert_current_image();
            break;
        default:
            return nullptr;
        }
    } catch (const std::exception&) {
        invalidate_image_fp();
    }
    return held.current_image_fp.get();
}

const img::image* track_info::decoded_frame_at(const composition_context& at)
{
    const std::int32_t source_frame = source_frame_index_at(at.time);
    if (source_frame < 0 || channels != channel_view::rgb) return nullptr;
    if (can_be_painted()) {
        const img::image& canvas = *painting(source_frame); // the layer goes on holding it
        return canvas.width != 0 ? &canvas : nullptr;
    }
    if (!is_image_like(source_type) || has_color_keys()) return nullptr;
    hold_decoded_frame(source_frame, at);
    return held.decoded_frame && img::float_runs::can_convert(*held.decoded_frame, tf)
               ? held.decoded_frame.get()
               : nullptr;
}

void track_info::hold_decoded_frame(std::int32_t source_frame, const composition_context& at)
{
    const shown_source wanted = wanted_source(source_frame, at);
    if (held.decoded_frame && held.current_source_fp == wanted &&
        (at.from_memory || !file_has_changed(*held.decoded_frame, held.last_check_time_fp)))
        return;
    invalidate_image_fp();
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
    held.current_source_fp = wanted;
    held.last_check_time_fp = at.from_memory ? 0 : platform::clock_ms();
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

void track_info::load_stored_frame_fp(std::int32_t source_frame, const composition_context& at)
{
    hold_decoded_frame(source_frame, at);
    if (!held.decoded_frame || held.current_image_fp) return;
    held.current_image_fp =
        make_float_picture(*held.decoded_frame, load_transfer(), channels, held.spare_image_fp);
    if (held.current_image_fp) {
        apply_color_keys_fp();
    } else {
        held.decoded_frame.reset();
        note_result(source_frame, nullptr);
    }
}

std::shared_ptr<img::image_fp> track_info::take_spare_image_fp()
{
    std::shared_ptr<img::image_fp> spare = std::move(held.spare_image_fp);
    return spare && spare.use_count() == 1 ? spare : std::make_shared<img::image_fp>();
}

void track_info::show_image_fp(const img::image& decoded)
{
    const std::shared_ptr<img::image_fp> picture = take_spare_image_fp();
    apply_view_to_image_fp(*picture, decoded, load_transfer(), channels);
    held.current_image_fp = picture;
    apply_color_keys_fp();
}

// What painting and text make is 8-bit; the float picture follows it.
void track_info::convert_current_image()
{
    if (held.current_image && held.current_image_fp && held.image_fp_generation == held.image_generation)
        return;
    invalidate_image_fp();
    if (!held.current_image) return;
    const std::shared_ptr<img::image_fp> picture = take_spare_image_fp();
    img::image_to_image_fp(*picture, *held.current_image);
    held.current_image_fp = picture;
    held.image_fp_generation = held.image_generation;
}

void track_info::apply_color_keys_fp()
{
    if (!has_color_keys()) return;
    const std::shared_ptr<img::image_fp> picture =
        held.current_image_fp.use_count() == 1 ? std::const_pointer_cast<img::image_fp>(held.current_image_fp)
                                               : std::make_shared<img::image_fp>(*held.current_image_fp);
    if (!picture->has_alpha()) picture->planes[3].resize(picture->pixel_count());

    const auto apply = [&](auto kernel, const color_key& key) {
        const img::color_fp color = img::color_fp_from_color(key.key);
        const auto row = static_cast<std::size_t>(picture->width);
        parallel_ranges(picture->height, static_cast<std::int64_t>(picture->pixel_count()),
                        [&](int begin, int end) {
                            const std::size_t from = row * static_cast<std::size_t>(begin);
                            kernel(picture->planes[0].data() + from, picture->planes[1].data() + from,
                                   picture->planes[2].data() + from, picture->planes[3].data() + from, color,
                                   static_cast<float>(key.slope), static_cast<float>(key.tolerance) / 255,
                                   row * static_cast<std::size_t>(end - begin));
                        });
    };
    apply(img::key_matte_fp, ck_primary.enabled ? ck_primary : ck_secondary);
    if (ck_primary.enabled && ck_secondary.enabled) apply(img::key_matte_min_fp, ck_secondary);
    img::apply_transfer_fp(*picture, transfer_no_lut, false);
    held.current_image_fp = picture;
}
