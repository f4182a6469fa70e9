#pragma once

#include "player/media/track_info.h"

#include <functional>
#include <string>

// Calls open(layer), which may read from a disk that hangs. In a window a thread does so, and the window goes
// on living: whoever calls this asks the document again for whatever they held. False also when the user has
// given up; then the layer stays as it is.
bool open_patiently(track_info& layer, const std::string& path, std::function<bool(track_info& layer)> open);
