#pragma once

#include "player/media/track_info.h"

// A source frame in 8 bits as it's written to files, copied and mailed: with the colours that the composition
// shows, and cut to the layer's crop. Null when there is none, which has been reported. `made` may hold it.
const img::image* load_frame_for_save(track_info& layer, std::int32_t source_frame,
                                      const composition_context& at, img::image& made);
