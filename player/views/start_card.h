#pragma once

#include "player/image/image_fp.h"

namespace views {

// What an empty composition shows, drawn when it is first asked for.
const img::image_fp& start_card();

} // namespace views
