#pragma once

#include "player/document/state.h"

#include <cstdint>

namespace jiv {

// Layers on their way through the clipboard: a composition of these alone. Painted canvases are shared with
// the originals until one side paints, and no movie stays open.
struct copied_layers {
    state composition;
    std::uint32_t from = 0; // the composition_number; 0 for another player's
};

copied_layers copy_selected_layers(const state& document);
// On top of all others, and selected. Their movies have to be open.
void add_copied_layers(state& document, copied_layers copied);

// Of the compositions that this player has worked on. state::clear_composition() begins the next.
inline std::uint32_t composition_number = 1;

} // namespace jiv
