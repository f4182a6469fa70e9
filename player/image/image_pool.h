#pragma once

#include "player/image/image.h"
#include "player/image/image_fp.h"

// Large images that are needed anew for every frame go round: a pool keeps their memory, which is much faster
// than asking the system for it each time. Any thread may call these.
namespace img {

// Leaves an empty image behind. Images without pixels stay where they are.
void image_pool_put(image& used) noexcept;
void image_fp_pool_put(image_fp& used) noexcept;
// Gives the image that was put last, with all that it held; an empty pool leaves the argument as it is.
void image_pool_take(image& out);
void image_fp_pool_take(image_fp& out);

// Frees what the pools hold, for when memory runs short. Otherwise each keeps up to an eighth of the
// machine's.
void empty_image_pools() noexcept;

} // namespace img
