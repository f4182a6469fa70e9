#pragma once

#include "player/document/state.h"

#include <functional>
#include <type_traits>

// What commands do with the selected layer, with every selected one, and what they ask the selected layer.
// The work is an operation of the layer, or a switch that changes sides. Without a layer nothing happens, and
// the answer is no.

template <class Work>
void work_on(track_info& layer, Work work)
{
    // Whichever base class the switch comes from: &track_info::flip_x is none of track_info's own type.
    if constexpr (std::is_member_object_pointer_v<Work>)
        layer.*work = !(layer.*work);
    else
        std::invoke(work, layer);
}

template <class Work>
auto on_selected_layer(Work work)
{
    return [work](jiv::state& document) {
        if (track_info* const layer = document.selected_layer()) work_on(*layer, work);
    };
}

template <class Work>
auto on_selected_layers(Work work)
{
    return [work](jiv::state& document) {
        for (const int index : document.selection())
            work_on(document.layer_at(index), work);
    };
}

template <class Question>
auto selected_layer_is(Question question)
{
    return [question](jiv::state& document) {
        const track_info* const layer = document.selected_layer();
        return layer && std::invoke(question, *layer);
    };
}
