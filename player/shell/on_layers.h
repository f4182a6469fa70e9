#pragma once

#include "player/document/state.h"

#include <functional>

// What commands do with the selected layer, with every selected one, and what they ask the selected layer.
// The work is an operation of the layer, or a switch that changes sides. Without a layer nothing happens, and
// the answer is no.

// The flag's own class has to stand here: for a pointer into another one the template below is the better
// match and changes nothing.
inline void work_on(track_info& layer, bool layer_record::*flag)
{
    layer.*flag = !(layer.*flag);
}
template <class Operation>
void work_on(track_info& layer, Operation operation)
{
    std::invoke(operation, layer);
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
