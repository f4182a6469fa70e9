#include "player/document/state.h"

#include "player/document/patient_work.h"
#include "player/document/shell_services.h"
#include "player/document/stereo_pairing.h"

#include "player/base/format_message.h"
#include "player/base/messages.h"
#include "player/base/text.h"
#include "player/base/usage.h"

#include <algorithm>
#include <memory>

namespace jiv {

namespace {

constexpr int most_rows = 6; // the layer stack grows by itself up to here
constexpr int longest_generated_layer = 10'000'000;

bool can_generate(int width, int height, int length)
{
    constexpr int longest_side = 65536;
    return width > 0 && height > 0 && width <= longest_side && height <= longest_side &&
           img::checked_image_size(width, height, 4) && length > 0 && length <= longest_generated_layer;
}

// A layer that makes its picture itself.
track_info generated_layer(ti_source_type kind, const char* name_key, int width, int height, int length)
{
    track_info layer;
    layer.source_type = kind;
    layer.name = wide_to_utf8(format_message(translate(name_key), layer.id));
    layer.width = width;
    layer.height = height;
    layer.frames = 1;
    layer.held.frame_states.resize(1);
    layer.retime = length;
    layer.visible = true;
    return layer;
}

track_info adjustment_layer(int width, int height, int length)
{
    return generated_layer(ti_source_type::adjustment, "ti_adjustment_name", width, height, length);
}

track_info brush_layer(int width, int height, int length)
{
    usage.brush_layer_used = true;
    track_info layer = generated_layer(ti_source_type::brush, "ti_brush_name", width, height, length);
    layer.brush_image = blank_canvas(width, height);
    return layer;
}

track_info brush_sequence_layer(int width, int height, int length)
{
    usage.brush_layer_used = true;
    track_info layer =
        generated_layer(ti_source_type::brush_sequence, "ti_brush_sequence_name", width, height, 1);
    layer.frames = length;
    layer.held.frame_states.resize(static_cast<std::size_t>(length));
    return layer;
}

track_info text_layer(int width, int height, int length, const text_style& style)
{
    usage.text_layer_used = true;
    track_info layer = generated_layer(ti_source_type::text, "ti_text_name", width, height, length);
    layer.text = utf8_to_wide(layer.name);
    layer.text_attr = style;
    return layer;
}

} // namespace

// --- Layers that make their pictures themselves

bool state::add_adjustment_layer(int width, int height, int length)
{
    return can_generate(width, height, length) && add_layer(adjustment_layer(width, height, length), false);
}

bool state::add_brush_layer(int width, int height, int length)
{
    return can_generate(width, height, length) && add_layer(brush_layer(width, height, length), false);
}

bool state::add_brush_sequence_layer(int width, int height, int length)
{
    return can_generate(width, height, length) &&
           add_layer(brush_sequence_layer(width, height, length), false);
}

bool state::add_text_layer(int width, int height, int length)
{
    return can_generate(width, height, length) &&
           add_layer(text_layer(width, height, length, default_text_attr_), false);
}

bool state::add_text_layer(const std::u16string& text)
{
    track_info layer = text_layer(360, 180, tm_n_, default_text_attr_);
    layer.text = text;
    return add_layer(std::move(layer), false);
}

// A canvas of its own size in place of the mask's, so that it covers the layer that it is for.
bool state::add_covering_layer(track_info (*make)(int width, int height, int length))
{
    track_info place;
    place.width = mask_size_.width;
    place.height = mask_size_.height;
    copy_reference_geometry(place);
    if (!can_generate(place.width, place.height, tm_n_)) return false;
    track_info layer = make(place.width, place.height, tm_n_);
    layer.pos = place.pos;
    layer.scale_x = place.scale_x;
    layer.scale_y = place.scale_y;
    layer.update_uniform_scale();
    layer.aspect = place.aspect;
    return add_layer(std::move(layer), false);
}

bool state::add_adjustment_layer()
{
    return add_covering_layer(adjustment_layer);
}

bool state::add_brush_layer()
{
    return add_covering_layer(brush_layer);
}

bool state::add_brush_sequence_layer()
{
    return add_covering_layer(brush_sequence_layer);
}

bool state::add_image_layer(std::shared_ptr<const img::image> image)
{
    if (!image || !can_generate(image->width, image->height, 1)) return false;
    track_info layer = generated_layer(ti_source_type::clipboard_image, "ti_clipboard_image_name",
                                       image->width, image->height, still_length());
    layer.path = image->source_path;
    layer.clipboard_image = std::move(image);
    return add_layer(std::move(layer), true);
}

// --- The stack

bool state::add_layer(track_info layer, bool apply_default_aspect)
{
    if (apply_default_aspect && layer.width >= 1 && layer.height >= 1) {
        const auto found = default_aspect_.find({layer.width, layer.height});
        layer.set_pixel_aspect(found == default_aspect_.end() ? 1 : found->second);
    }
    if (layer.crop_wh.x < 1) layer.crop_wh.x = std::max(layer.width, 1);
    if (layer.crop_wh.y < 1) layer.crop_wh.y = std::max(layer.height, 1);

    insert_layer_at(0, std::move(layer));
    track_info& added = layer_at(0);
    const int end = added.timeline_end();
    if (layer_count() == 1 && !timeline_length_fixed_) {
        set_timeline_length(end, true);
        set_work_area_begin(added.begin);
        set_work_area_end(end);
        set_time(added.begin);
        if (added.fpcs2) {
            set_fpcs(added.fpcs2);
            added.fpcs = fpcs_;
        }
    } else if (end > tm_n_) {
        set_timeline_length(end, true);
    }

    if (added.has_audio()) shell.open_sound();
    preload_opened_layer(added);
    enter_comparison(added);
    return true;
}

void state::insert_layer_at(int index, track_info layer)
{
    tracks_.insert(tracks_.begin() + std::clamp(index, 0, layer_count()), std::move(layer));
    select_layer(index);
    show_more_rows(1);
}

void state::show_more_rows(int rows)
{
    while (rows-- > 0 && track_max_ < std::min(layer_count(), most_rows))
        track_max_++;
}

void state::swap_layers(int a, int b)
{
    std::swap(layer_at(a), layer_at(b));
}

bool state::can_split_image_layers() const
{
    const track_info* const layer = selected_layer();
    return layer && !layer->layers.empty() && layer->layer == img::layer();
}

void state::split_image_layers()
{
    if (!can_split_image_layers()) return;
    const int index = selected_layer_index();
    std::vector<track_info> parts;
    for (const img::layer& part : layer_at(index).layers) {
        track_info& layer = parts.emplace_back(layer_at(index));
        layer.renew_id();
        layer.release_media();
        layer.select_image_layer(part);
    }
    const auto at = tracks_.erase(tracks_.begin() + index);
    tracks_.insert(at, std::make_move_iterator(parts.begin()), std::make_move_iterator(parts.end()));
    select_layer(index);
    rebuild_comparison_slots();
    show_more_rows(static_cast<int>(parts.size()));
}

bool state::pair_stereo_layer()
{
    const track_info* const selected = selected_layer();
    if (!selected) return false;
    struct views {
        track_info layer, partner;
    };
    const auto paired = std::make_shared<views>(*selected, *selected);
    auto& [layer, partner] = *paired;
    partner.renew_id();
    partner.release_media();
    const auto open_partner = [paired] {
        track_info& other = paired->partner;
        if (!pair_stereo_views(paired->layer, other)) return false;
        other.clear_frame_states();
        other.open_source();
        return other.source_type != ti_source_type::none;
    };
    if (!work_patiently(layer.path, open_partner)) return false;
    if (layer.has_audio() || !partner.has_audio()) { // both films have the same sound, or will have
        partner.audible = false;
        partner.held.has_sounded = true;
    }

    const int index = selected_layer_index();
    layer_at(index) = std::move(layer);
    insert_layer_at(index, std::move(partner));
    preload_opened_layer(layer_at(index));
    return true;
}

// --- Questions about layers

bool state::can_embed_selected_layer() const
{
    const track_info* const layer = selected_layer();
    return layer &&
           (layer->source_type == ti_source_type::image || layer->source_type == ti_source_type::wave);
}

void state::embed_selected_layer()
{
    if (can_embed_selected_layer()) change_patiently(*selected_layer(), &track_info::embed_source);
}

bool state::selected_layer_is_image_like() const
{
    const track_info* const layer = selected_layer();
    return layer && is_image_like(layer->source_type);
}

// The first layer from `index` on that a new one can take as its measure.
const track_info* state::reference_layer(int index) const
{
    for (; index < layer_count(); index++) {
        const track_info& layer = layer_at(index);
        const size shown = layer.scaled_size(1, 1);
        if (layer.source_type != ti_source_type::text && shown.width > 0 && shown.height > 0) return &layer;
    }
    return nullptr;
}

void state::copy_reference_geometry(track_info& layer) const
{
    std::vector<const track_info*> references;
    for (const int index : selection_)
        if (const track_info* const reference = reference_layer(index)) references.push_back(reference);
    if (references.empty()) return;
    const auto shown = [this](const track_info* reference) { return reference->scaled_size(1, 1); };
    const auto area = [&](const track_info* reference) {
        return std::int64_t{shown(reference).width} * shown(reference).height;
    };
    const track_info& largest = **std::ranges::max_element(references, {}, area);
    layer.width = largest.source_width();
    layer.height = largest.source_height();
    layer.scale_x = largest.scale_x;
    layer.scale_y = largest.scale_y;
    layer.aspect = largest.aspect;

    // Shots of a film may differ in shape and place, and nobody can paint beyond the canvas.
    const track_info::factors scale = largest.scale_factors(1, 1);
    const auto cover = [&](auto axis, auto side, std::int32_t& length, std::int64_t factor) {
        std::int64_t first = INT32_MAX, end = INT32_MIN;
        for (const track_info* const reference : references) {
            const std::int64_t begin = std::int64_t{reference->pos.*axis} - shown(reference).*side / 2;
            first = std::min(first, begin);
            end = std::max(end, begin + shown(reference).*side);
        }
        layer.pos.*axis = math::saturated(first + (end - first) / 2);
        length = std::max(length, math::saturated((end - first) * 1000 / factor));
    };
    cover(&point::x, &size::width, layer.width, scale.nx);
    cover(&point::y, &size::height, layer.height, scale.ny);
}

state::size state::new_layer_size() const
{
    const track_info* const selected = selected_layer();
    if (!selected) return {};
    if (selected->source_type == ti_source_type::text) return {360, 180};
    const track_info* const reference = reference_layer(selected_layer_index() + 1);
    return reference ? reference->scaled_size(1, 1) : mask_size_;
}

state::box state::extents() const
{
    if (tracks_.empty()) return {-160, -120, 160, 120};
    box all;
    bool any = false;
    for (const track_info& layer : tracks_) {
        const box one = layer.bounds();
        if (!layer.visible || one.right <= one.left || one.bottom <= one.top) continue;
        if (!std::exchange(any, true)) all = one;
        all = {std::min(all.left, one.left), std::min(all.top, one.top), std::max(all.right, one.right),
               std::max(all.bottom, one.bottom)};
    }
    return all;
}

// --- The timeline

void state::trim_leading_frames()
{
    if (tracks_.empty()) return;
    shift_frames(std::ranges::min(tracks_, {}, &track_info::begin).begin);
}

void state::fit_timeline_to_layers()
{
    if (tracks_.empty()) return;
    int end = INT32_MIN;
    for (const track_info& layer : tracks_)
        end = std::max(end, layer.timeline_end());
    set_timeline_length(end, true);
}

// --- What all layers do

void state::release_layer_media()
{
    for (track_info& layer : tracks_)
        layer.release_media();
}

void state::file_changed(const std::string& path)
{
    for (track_info& layer : tracks_)
        layer.forget_cached_frame(path);
}

void state::file_forgotten(const std::string& path)
{
    for (track_info& layer : tracks_)
        layer.reload_forgotten_file(path);
}

void state::clear_all_frame_states()
{
    for (track_info& layer : tracks_)
        layer.clear_frame_states();
}

void state::find_all_versions()
{
    for (track_info& layer : tracks_)
        layer.find_versions();
}

void state::reload_current_frames()
{
    for (track_info& layer : tracks_) {
        layer.reload_files();
        layer.reload_frame_file(current_position());
    }
}

} // namespace jiv
