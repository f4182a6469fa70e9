#include "player/document/copied_layers.h"
#include "player/document/state.h"
#include "player/document/undo_action.h"

#include "player/base/messages.h"
#include "player/base/usage.h"
#include "player/media/frame_cache.h"

#include <algorithm>
#include <cmath>

namespace jiv {

void state::clear_composition()
{
    composition_number++;
    begin_composition();
    flush_frame_cache();
}

state state::new_composition() const
{
    state copy = *this;
    copy.begin_composition();
    return copy;
}

void state::begin_composition()
{
    path_.clear();
    forget_layers();
    set_undo_action(nullptr); // it would bring layers of the old composition into this one
    reset_pan();
    reset_zoom();
    set_fpcs(default_cfps_);
    back_color_ = default_back_color_;
    if (back_color_ == back_color_type::custom) back_custom_color_ = default_back_custom_color_;
    aspect_enabled_ = false;
    set_frame_base(default_frame_base_);

    set_work_area_begin(0);
    set_work_area_end(tm_n_);
    set_time(0);
}

void state::note_layer_features() const
{
    if (target_view_ == target_view_type::both) usage.stereo_mode_used = true;
    for (const track_info& layer : tracks_)
        layer.note_usage();
}

void state::relink_all_layers(const std::string& folder, bool force)
{
    for (track_info& layer : tracks_)
        layer.relocate_source(folder, force);
}

bool state::has_audible_audio() const
{
    return std::ranges::any_of(tracks_, [](const track_info& l) { return l.audible && l.has_audio(); });
}

void state::set_undo_action(std::shared_ptr<undo_action> action)
{
    undo_slot_ = std::move(action);
    if (undo_slot_) edited_work_ = work();
}

std::span<track_info> state::deleted_layers()
{
    return undo_slot_ ? undo_slot_->deleted() : std::span<track_info>();
}

void state::forget_undoable_places()
{
    if (deleted_layers().empty()) set_undo_action(nullptr);
}

bool state::can_undo() const
{
    return undo_slot_ && undo_slot_->is_valid(*this);
}

std::u16string state::undo_text() const
{
    return undo_slot_ ? undo_slot_->text() : translate("undo");
}

void state::undo()
{
    const bool applies = can_undo();
    if (undo_slot_ && undo_slot_->toggle(*this)) undo_slot_.reset();
    if (applies) edited_work_ = work();
}

void state::set_lookup_table(const std::string& name, const img::lookup_table& table)
{
    if (!name.empty()) lookup_table_map_.insert_or_assign(name, table);
}

void state::merge_lookup_tables(const std::map<std::string, img::lookup_table>& tables)
{
    for (const auto& [name, table] : tables)
        set_lookup_table(name, table);
}

void state::prune_lookup_table_map(std::map<std::string, img::lookup_table>& map) const
{
    std::set<std::string> used;
    for (const track_info& layer : tracks_)
        used.insert(layer.tf.lookup_table_name());
    used.erase("");
    std::erase_if(map, [&](const auto& entry) { return !used.contains(entry.first); });
}

void state::set_default_back_color(back_color_type type, lib::color color)
{
    default_back_color_ = type;
    if (type != back_color_type::custom) return;
    default_back_custom_color_ = color;
    default_back_custom_color_.alpha = 255;
}

void state::set_default_aspect(int width, int height, double aspect)
{
    if (!(aspect > 0) || aspect == 1 || std::isinf(aspect))
        default_aspect_.erase({width, height});
    else if (width > 0 && height > 0)
        default_aspect_.insert_or_assign({width, height}, aspect);
}

void state::prune_default_aspect()
{
    std::erase_if(default_aspect_, [](const auto& entry) {
        const auto& [size, aspect] = entry;
        return size.first <= 0 || size.second <= 0 || !(aspect >= 0.001) || std::abs(aspect - 1) <= 0.001;
    });
}

} // namespace jiv
