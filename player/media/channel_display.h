#pragma once

#include "player/image/image.h"
#include "player/image/image_fp.h"
#include "player/image/transfer.h"
#include "player/media/layer_types.h"

// Shows one channel, the alpha channel or the luma in place of the full colours. Alpha itself stays as it is.
void channel_display_filter(img::image& picture, channel_view channels);
void channel_display_filter_fp(img::image_fp& picture, channel_view channels);

// A decoded frame as a layer shows it: its channels first, then the colour correction.
void apply_view_to_image(img::image& out, const img::image& frame, const img::transfer& tf,
                         channel_view channels);
void apply_view_to_image_fp(img::image_fp& out, const img::image& frame, const img::transfer& tf,
                            channel_view channels);
