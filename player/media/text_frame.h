#pragma once

#include "player/media/track_info.h"

// What all lines of a text layer take at its width, as the text reads at a time.
std::int32_t needed_text_height(const track_info& layer, const composition_context& at);
