#include "player/document/copied_layers.h"

#include <map>
#include <numeric>
#include <ranges>
#include <utility>

namespace jiv {

// Layers that take their alpha from each other go on doing so.
static void renew_ids(std::vector<track_info>& layers)
{
    std::map<std::int32_t, std::int32_t> ids;
    for (track_info& layer : layers) {
        const std::int32_t id = layer.id;
        layer.renew_id();
        ids.emplace(id, layer.id);
    }
    for (track_info& layer : layers)
        if (const auto source = ids.find(layer.alpha_source_id); source != ids.end())
            layer.alpha_source_id = source->second;
}

copied_layers copy_selected_layers(const state& document)
{
    copied_layers copied{document.new_composition(), composition_number};
    std::vector<track_info>& layers = copied.composition.tracks_;
    for (const int index : document.selection())
        layers.push_back(document.layer_at(index));
    renew_ids(layers); // or letting go of files would stop what is being read for the originals
    for (track_info& layer : layers) {
        const auto block = layer.shmem_source; // which goes with its renderer
        layer.detach_media();
        layer.shmem_source = block;
    }
    return copied;
}

void add_copied_layers(state& document, copied_layers copied)
{
    state& from = copied.composition;
    renew_ids(from.tracks_);
    for (track_info& layer : from.tracks_)
        if (copied.from != composition_number && from.alpha_source_of(layer) == from.layer_count())
            layer.alpha_source_id = 0; // here the id is another layer's
    for (const auto& [name, table] : from.lookup_tables())
        if (!document.lookup_tables().contains(name)) document.set_lookup_table(name, table);

    const bool is_new = document.layer_count() == 0 && !document.timeline_length_fixed_;
    std::vector<std::int32_t> added(from.tracks_.size());
    std::iota(added.begin(), added.end(), 0);
    for (track_info& layer : from.tracks_ | std::views::reverse)
        document.add_layer(std::move(layer), false);
    document.set_selection(added);
    if (!is_new) return;
    document.work_area_to_selection(); // the whole film, not its first layer
    document.go_to_work_area_begin();
}

} // namespace jiv
