#include "player/commands/command_table.h"
#include "player/document/patient_work.h"
#include "player/media/awaited_frame.h"
#include "player/shell/commands.h"
#include "player/shell/on_layers.h"

namespace {

using jiv::state;

bool is_sequence(const track_info& layer)
{
    return layer.source_type == ti_source_type::sequence && !layer.mask.empty();
}

bool is_image(const track_info& layer)
{
    return layer.source_type == ti_source_type::image;
}

bool has_versions(const track_info& layer)
{
    return !layer.versions.empty();
}

auto patiently(void (track_info::*change)())
{
    return [change](track_info& layer) { change_patiently(layer, change); };
}

auto step_image(bool backwards)
{
    return [backwards](state& s) {
        const auto step = [backwards, at = s.context(), alpha = s.default_alpha_type_](track_info& layer) {
            layer.step_image(backwards, at, alpha);
        };
        if (track_info* const layer = s.selected_layer()) change_patiently(*layer, step);
    };
}

void rescan(state& s)
{
    if (selected_layer_is(is_sequence)(s)) s.rescan_sequence_layer(s.selected_layer_index());
}

void watch(state& s)
{
    track_info* const layer = s.selected_layer();
    if (!layer) return;
    layer->toggle_directory_watch();
    if (layer->held.watcher && !window_fetches_results) rescan(s); // nobody else will
}

void preload(state& s)
{
    if (const track_info* const layer = s.selected_layer())
        layer->request_preload(s.caching_disabled(), s.work_area_begin(), s.work_area_end(),
                               s.parallel_preload());
}

} // namespace

void register_layer_source_commands()
{
    register_commands({
        {"layer_next_version", "Switch to the next version of the selected layer",
         on_selected_layer(patiently(&track_info::next_version)), selected_layer_is(has_versions)},
        {"layer_previous_version", "Switch to the previous version of the selected layer",
         on_selected_layer(patiently(&track_info::previous_version)), selected_layer_is(has_versions)},
        {"layer_scan_for_new_versions", "Reinitialize version list for the selected layer",
         on_selected_layers(patiently(&track_info::find_versions)), &state::has_selection},
        {"layer_replace_with_previous", "Replace an image layer with the previous image in the directory",
         step_image(true), selected_layer_is(is_image)},
        {"layer_replace_with_next", "Replace an image layer with the next image in the directory",
         step_image(false), selected_layer_is(is_image)},
        {"layer_rescan_sequence",
         "Rescan the sequence of the selected layer, looking for new or removed frames", rescan,
         selected_layer_is(is_sequence)},
        {"layer_watch_sequence",
         "Enable/disable watch on the sequence of the selected layer,\n  looking for new or removed frames",
         watch, selected_layer_is([](const track_info& l) { return is_sequence(l) && l.range.empty(); }),
         selected_layer_is([](const track_info& l) { return l.held.watcher != nullptr; })},
        {"embed_layer", "Embed a still image or an audio layer into the composition",
         &state::embed_selected_layer, &state::can_embed_selected_layer},
        {"expand_into_layers", "Expand the current layer into its corresponding image layers",
         &state::split_image_layers, &state::can_split_image_layers},
        {"add_other_stereo_view", "Add the other stereo view", &state::pair_stereo_layer,
         &state::selected_layer_is_image_like},

        {"layer_update_frame", "Update current frame",
         [](state& s) {
             if (track_info* const layer = s.selected_layer()) layer->reload_frame_file(s.current_position());
         },
         &state::single_selection},
        {"layer_update_modified", "Remove modified frames from cache",
         on_selected_layer(&track_info::reload_files), &state::single_selection},
        {"update_all_layers",
         "Update all layers as if by using --layer_update_frame and\n  --layer_update_modified on each",
         &state::reload_current_frames, [](state& s) { return s.layer_count() > 0; }},
        {"layer_remove_from_cache", "Remove selected layer from cache",
         on_selected_layer(&track_info::invalidate_all), &state::single_selection},
        {"layer_preload_into_cache", "Preload the selected layer into cache", preload,
         [](state& s) { return !s.caching_disabled() && selected_layer_is(&track_info::can_preload)(s); }},
        {"layer_toggle_disablecache", "Toggle caching for the selected layer",
         on_selected_layer(&track_info::toggle_disable_caching), &state::single_selection,
         selected_layer_is(&track_info::disable_cache)},
        {"layer_toggle_autoupdate", "Toggle automatic update for the selected layer",
         on_selected_layer(&track_info::auto_update), &state::single_selection,
         selected_layer_is(&track_info::auto_update)},
    });
}
