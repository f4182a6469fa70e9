#include "player/media/frame_loaders.h"

#include "player/base/command_messages.h"
#include "player/base/parallel.h"
#include "player/base/paths.h"
#include "player/formats/format.h"
#include "player/image/conversions.h"
#include "player/media/channel_display.h"
#include "player/media/frame_cache.h"
#include "player/media/held_media.h"
#include "player/media/layer_record.h"
#include "player/media/unreadable_frames.h"
#include "utility/debug_print.h"

#include <chrono>
#include <new>

namespace {

// --- Cached frames

// How to come by a frame that isn't in the cache.
struct origin {
    const img::transfer& tf; // with the 3D table that the key tells of
    bool check_stale;
    const layer_record& layer;
    std::int32_t frame;
};

// Every `step`-th pixel of every `step`-th row.
template <class Value>
void thin_out(const img::image& full, const img::image& out, int plane, int step, void* to_plane)
{
    const auto* from = reinterpret_cast<const Value*>(full.planes[plane].data());
    auto* to = static_cast<Value*>(to_plane);
    parallel_ranges(out.height, std::int64_t{out.width} * out.height, [&](int begin, int end) {
        for (std::ptrdiff_t y = begin; y < end; ++y)
            for (std::ptrdiff_t x = 0; x < out.width; ++x)
                to[y * out.width + x] = from[y * step * full.width + x * step];
    });
}

void reduce_image(img::image& out, const img::image& full, cache_resolution_type resolution)
{
    const int step = cache_factor(resolution);
    img::allocate_image_as(out, full.names, 8, (full.width + step - 1) / step,
                           (full.height + step - 1) / step);
    out.copy_attributes(full);
    out.whole_width = full.width;
    out.whole_height = full.height;
    out.attributes[0] /= step;
    out.attributes[1] /= step;
    for (int k = 0; k < 8; ++k) {
        if (!full.names[k]) continue;
        out.bits[k] = full.bits[k];
        out.planes[k].resize(out.pixel_count() * out.bytes_per_value(k));
        const auto thin = full.bits[k] == 32   ? thin_out<std::uint32_t>
                          : full.bits[k] == 16 ? thin_out<std::uint16_t>
                                               : thin_out<std::uint8_t>;
        thin(full, out, k, step, out.planes[k].data());
    }
}

// Finds the frame or makes it, from one that is less far on its way if there is one. Only the result has to
// be kept by the caller. Null when the frame can't be read.
cached_frame build_frame(const cache_key& key, const origin& from)
{
    const cached_frame known = find_cached_frame(key);
    if (known && !(from.check_stale && cached_frame_is_stale(*known, key.name))) return known;

    frame_reading reading(key);
    if (reading.found) return reading.found;
    const auto made = std::make_shared<img::image>();
    cache_key before = key;
    if (key.has_lut3d) {
        before.has_lut3d = false;
        before.lut3d_hash = 0;
        const cached_frame plain = build_frame(before, from);
        if (!plain) return nullptr;
        from.tf.apply_lut3d_to_packed_image(*plain, *made);
    } else if (key.resolution != cache_resolution_type::full) {
        before.resolution = cache_resolution_type::full;
        const cached_frame full = build_frame(before, from);
        if (!full) return nullptr;
        reduce_image(*made, *full, key.resolution);
    } else if (!from.layer.read_frame(from.frame, key, *made)) {
        return nullptr;
    }
    reading.store(made);
    forget_unreadable_frame(key.name);
    return made;
}

cached_frame keep_frame(const cache_key& key, const origin& from)
{
    cached_frame frame = build_frame(key, from);
    if (frame) touch_cached_frame(key, frame);
    return frame;
}

bool can_be_read(const cache_key& key, const layer_record& layer)
{
    return is_reader_kind(layer.source_type) || img::is_supported_image(key.name);
}

// --- Pictures for display

// Calls load() until there is memory for it. The cache makes room as long as it has frames.
template <class Load>
auto load_reporting(const std::string& name, Load load) -> decltype(load())
{
    for (int tries = 0; tries < 16; ++tries) {
        try {
            return load();
        } catch (const std::bad_alloc&) {
            if (!evict_cached_frame()) break;
            evict_cached_frame();
        } catch (const io::exception& error) {
            report_io_exception(error);
            return {};
        } catch (const std::exception& error) {
            report_exception(name, error);
            return {};
        }
    }
    report_out_of_memory(name);
    return {};
}

} // namespace

std::string fault_line(const img::frame_source& frame)
{
    const std::string& name = frame.source_path;
    // Behind a movie's path stands which of its frames it is: \F,7
    const std::size_t comma = name.find_last_not_of("0123456789");
    if (comma != std::string::npos && comma > 2 && name[comma] == ',' && name[comma - 2] == '\\')
        return '"' + name.substr(0, comma - 2) + "\": " + frame.fault + " (frame " + name.substr(comma + 1) +
               ")\n";
    return '"' + name + "\": " + frame.fault + '\n';
}

void report_fault(const img::frame_source& frame)
{
    if (!frame.fault.empty()) command_printf("%s", fault_line(frame).c_str());
}

void read_frame_file(img::image& out, const cache_key& key)
{
    using seconds = std::chrono::seconds;
    TUtils::debugPrint("[Frames] Reading %s\n", key.name.c_str());
    const std::int32_t time = file_mtime(key.name);
    const auto now = std::chrono::floor<seconds>(std::chrono::system_clock::now()).time_since_epoch();
    img::load_image(out, key.name, {}, key.layer);
    out.source_path = key.name;
    // A renderer may be writing the file just now, and times count whole seconds. An earlier time than the
    // file's has it read again when a layer looks for changes. A time that is far ahead comes from a clock
    // that is wrong, and stays.
    const std::int64_t ahead = time - now.count();
    out.file_time = ahead == 0 || ahead == 1 ? time - 1 : time;
}

std::shared_ptr<img::image> make_byte_picture(const img::image& source, const img::transfer& tf,
                                              channel_view channels, std::shared_ptr<img::image>& spare)
{
    return load_reporting(source.source_path, [&] {
        auto out = picture_to_fill(spare);
        apply_view_to_image(*out, source, tf, channels);
        return out;
    });
}

std::shared_ptr<img::image_fp> make_float_picture(const img::image& source, const img::transfer& tf,
                                                  channel_view channels,
                                                  std::shared_ptr<img::image_fp>& spare)
{
    return load_reporting(source.source_path, [&] {
        auto out = picture_to_fill(spare);
        apply_view_to_image_fp(*out, source, tf, channels);
        return out;
    });
}

std::shared_ptr<const img::image> find_frame_in_memory(cache_key key)
{
    cached_frame frame = find_cached_frame(key);
    if (!frame && key.has_lut3d) {
        key.has_lut3d = false;
        key.lut3d_hash = 0;
        frame = find_cached_frame(key);
    }
    if (!frame && key.resolution != cache_resolution_type::full) {
        key.resolution = cache_resolution_type::full;
        frame = find_cached_frame(key);
    }
    return frame;
}

std::shared_ptr<const img::image> cache_fetch_frame(const cache_key& key, const layer_record& layer,
                                                    std::int32_t frame, bool check_stale,
                                                    const img::transfer& tf)
{
    if (!can_be_read(key, layer)) return nullptr;
    const origin from{tf, check_stale && !is_reader_kind(layer.source_type), layer, frame};
    const cached_frame kept = load_reporting(key.name, [&] { return keep_frame(key, from); });
    if (kept) report_fault(*kept);
    return kept;
}

std::shared_ptr<const img::image> cache_preload_frame(const cache_key& key, const layer_record& layer,
                                                      std::int32_t frame, const img::transfer& tf)
{
    if (!can_be_read(key, layer)) return nullptr;
    const command_messages_kept told;
    try {
        if (cached_frame kept = keep_frame(key, {tf, false, layer, frame})) return kept;
    } catch (const std::bad_alloc&) {
        return nullptr; // which says nothing about the frame
    } catch (const std::exception&) {
        report_current_exception(key.name);
    }
    note_unreadable_frame(key.name, told.lines.shown);
    return nullptr;
}
