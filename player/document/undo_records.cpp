#include "player/document/undo_records.h"

#include "player/base/messages.h"

#include <algorithm>

using jiv::state;

std::u16string reversible_edit::text() const
{
    std::string key = undo_key_;
    if (redo) key.replace(0, 2, "re");
    return translate(key);
}

bool reversible_edit::toggle(state& document)
{
    if (is_valid(document)) {
        exchange(document);
        redo = !redo;
    }
    return false;
}

selected_places places_of_selection(const state& document)
{
    selected_places places;
    for (const int index : document.selection())
        places.emplace(index, document.layer_at(index).id);
    return places;
}

// --- Alignment

undo_align_at_current::undo_align_at_current(const state& document, std::vector<std::int32_t> restore_begins)
    : reversible_edit("undo_align_at_current"), selection(places_of_selection(document)),
      restore_begins(std::move(restore_begins)), expected_begins(document.selected_layer_begins())
{
}

bool undo_align_at_current::is_valid(const state& document) const
{
    return places_of_selection(document) == selection && document.selected_layer_begins() == expected_begins;
}

void undo_align_at_current::exchange(state& document)
{
    document.set_selected_begins(restore_begins);
    restore_begins.swap(expected_begins);
}

// --- Alpha and blend type

template <class Mode>
bool undo_mode_change<Mode>::applies_to(const track_info& layer) const
{
    const auto previous = previous_values.find(layer.id);
    return previous != previous_values.end() && layer.*mode_ == (redo ? previous->second : new_value);
}

template <class Mode>
bool undo_mode_change<Mode>::is_valid(const state& document) const
{
    return std::ranges::any_of(document.tracks_, [this](const track_info& l) { return applies_to(l); });
}

template <class Mode>
bool undo_mode_change<Mode>::toggle(state& document)
{
    exchange(document);
    redo = !redo;
    return false;
}

template <class Mode>
void undo_mode_change<Mode>::exchange(state& document)
{
    for (track_info& layer : document.tracks_)
        if (applies_to(layer)) layer.*mode_ = redo ? new_value : previous_values.at(layer.id);
}

template class undo_mode_change<img::alpha_type>;
template class undo_mode_change<img::blend_type>;

// --- Painting

undo_painting::undo_painting(const char* undo_key, const track_info& layer, std::int32_t source_frame)
    : reversible_edit(undo_key), layer_id(layer.id), source_frame(source_frame),
      canvas(layer.painting(source_frame))
{
}

bool undo_painting::is_valid(const state& document) const
{
    const track_info* const layer = document.layer_by_id(layer_id);
    return layer && layer->can_be_painted() && source_frame < layer->frames;
}

void undo_painting::exchange(state& document)
{
    track_info& layer = *document.layer_by_id(layer_id);
    const lib::shared_value<img::image> present = layer.painting(source_frame);
    layer.set_painting(source_frame, canvas);
    canvas = present;
    document.strokes_++;
    show(document, layer);
}

// Whoever takes a stroke back sees which one it is.
void undo_painting::show(state& document, const track_info& layer) const
{
    document.select_layer(document.layer_index_by_id(layer_id));
    const auto shows = [&](double time) {
        return layer.is_brush_at(time) && (layer.source_type == ti_source_type::brush || // one for all frames
                                           layer.source_frame_index_at(time) == source_frame);
    };
    if (shows(document.current_position())) return;
    const int end = std::min(layer.timeline_out_point(), document.timeline_length());
    for (int time = std::max(layer.timeline_in_point(), 0); time < end; time++)
        if (shows(time)) return document.set_time(time);
}

// --- Deletion

undo_delete_layer::undo_delete_layer(const state& document, std::vector<std::int32_t> deleted_indices,
                                     std::vector<track_info> deleted_layers)
    : layer_count_after(document.layer_count()), deleted_indices(std::move(deleted_indices)),
      deleted_layers(std::move(deleted_layers))
{
    for (track_info& layer : this->deleted_layers)
        layer.detach_media();
}

std::u16string undo_delete_layer::text() const
{
    return translate(deleted_layers.size() == 1 ? "undo_delete_layer" : "undo_delete_layers");
}

bool undo_delete_layer::is_valid(const state& document) const
{
    return document.layer_count() == layer_count_after;
}

bool undo_delete_layer::toggle(state& document)
{
    if (!is_valid(document)) return false;
    std::vector<track_info> restored = deleted_layers;
    for (track_info& layer : restored)
        layer.open_source();
    document.tracks_.reserve(document.tracks_.size() + restored.size()); // all of them or none
    for (std::size_t i = 0; i < restored.size(); i++)
        document.insert_layer_at(deleted_indices[i], std::move(restored[i]));
    document.set_selection(deleted_indices);
    return true;
}

// --- Place on the canvas

undo_layer_move::undo_layer_move(std::set<std::int32_t> layer_ids, state::point offset)
    : reversible_edit("undo_layer_move"), layer_ids(std::move(layer_ids)), offset(offset)
{
}

bool undo_layer_move::is_valid(const state& document) const
{
    return document.selected_layer_ids() == layer_ids;
}

void undo_layer_move::exchange(state& document)
{
    document.move_selected_layers(offset);
    offset = opposite(offset);
}

undo_layer_move_crop::undo_layer_move_crop(const track_info& layer, state::point restore_xy,
                                           state::point restore_wh)
    : reversible_edit("undo_layer_move_crop"), layer_id(layer.id), restore_crop_xy(restore_xy),
      restore_crop_wh(restore_wh), expected_crop_xy(layer.crop_xy), expected_crop_wh(layer.crop_wh)
{
}

bool undo_layer_move_crop::is_valid(const state& document) const
{
    const track_info* const layer = document.selected_layer();
    return layer && layer->id == layer_id && layer->crop && layer->crop_xy == expected_crop_xy &&
           layer->crop_wh == expected_crop_wh;
}

void undo_layer_move_crop::exchange(state& document)
{
    track_info& layer = *document.selected_layer();
    layer.crop_xy = restore_crop_xy;
    layer.crop_wh = restore_crop_wh;
    std::swap(restore_crop_xy, expected_crop_xy);
    std::swap(restore_crop_wh, expected_crop_wh);
}

// --- Place in time

undo_move_in_timeline::undo_move_in_timeline(std::int32_t layer_id, std::int32_t frames, std::int32_t rows)
    : reversible_edit("undo_move_in_timeline"), layer_id(layer_id), frames(frames), rows(rows)
{
}

bool undo_move_in_timeline::is_valid(const state& document) const
{
    const track_info* const layer = document.selected_layer();
    const std::int64_t row = std::int64_t{document.selected_layer_index()} + rows;
    return layer && layer->id == layer_id && row >= 0 && row < document.layer_count();
}

void undo_move_in_timeline::exchange(state& document)
{
    const int index = document.selected_layer_index();
    document.shift_layer(index, frames);
    document.move_layer_in_stack(index, rows);
    frames = opposite(frames);
    rows = opposite(rows);
}

undo_multiple_move_in_timeline::undo_multiple_move_in_timeline(const state& document, std::int32_t frames)
    : reversible_edit("undo_multiple_move_in_timeline"), selection(places_of_selection(document)),
      frames(frames)
{
}

bool undo_multiple_move_in_timeline::is_valid(const state& document) const
{
    return places_of_selection(document) == selection;
}

void undo_multiple_move_in_timeline::exchange(state& document)
{
    document.shift_selected_layers(frames);
    frames = opposite(frames);
}

undo_position_after::undo_position_after(const state& document, std::vector<std::int32_t> restore_begins,
                                         std::int32_t restore_tm_n, std::int32_t restore_tm_l)
    : reversible_edit("undo_position_after"), selection(places_of_selection(document)),
      restore_begins(std::move(restore_begins)), expected_begins(document.selected_layer_begins()),
      restore_tm_n(restore_tm_n), restore_tm_l(restore_tm_l)
{
}

bool undo_position_after::is_valid(const state& document) const
{
    return places_of_selection(document) == selection && document.selected_layer_begins() == expected_begins;
}

void undo_position_after::exchange(state& document)
{
    const int length = document.timeline_length();
    document.set_selected_begins(restore_begins);
    std::swap(document.tm_l_, restore_tm_l);
    document.set_timeline_length(restore_tm_n, true);
    std::swap(restore_begins, expected_begins);
    restore_tm_n = length;
}
