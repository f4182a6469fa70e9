#pragma once

#include "player/media/track_info.h"

#include <string>

// What a layer shows, line by line, for the tooltip of its track: the kind of source, its length, size and
// rate, and the file under the current time.
std::u16string layer_info_text(const track_info& layer, const composition_context& at);
