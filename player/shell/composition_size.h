#pragma once

#include "player/document/state.h"

#include <optional>
#include <string>

// How large the composition is for those who get it: as the mask, whose size nobody has chosen at first.

// The text with that width and height, for menus and titles.
std::u16string with_composition_size(const std::string& text_key, const jiv::state& document);
inline auto named_with_size(const std::string& command) // what menus call it
{
    return [command](const jiv::state& document) { return with_composition_size(command, document); };
}

// The composition as it is now, for somebody who saves it in the window. Where the mask shows only a part of
// the picture, or not in its own size, they choose whether to save all of it instead; the document keeps its
// mask. Nothing when they have given up.
std::optional<jiv::state> choose_composition_size(const jiv::state& document);
