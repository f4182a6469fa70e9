#pragma once

#include "player/document/state.h"

#include <cstdint>
#include <span>

namespace jiv {

// After others have come between a film's frames: notes and what else lies over one of them goes with it, and
// so does who looks at it. Shots that follow end to end make room. `places` has for each frame of before
// where it is now.
void follow_moved_frames(state& document, const layer_record& before, const track_info& film,
                         std::span<const std::int32_t> places);

} // namespace jiv
