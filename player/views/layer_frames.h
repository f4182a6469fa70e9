#pragma once

#include "player/image/image_fp.h"
#include "player/image/transfer.h"
#include "player/media/layer_types.h"
#include "player/views/rectangles.h"

#include <array>
#include <cstdint>

// Frames of layers on their way into a composite: their alpha may come from another layer, and their colours
// may be inverted.
namespace views {

// A picture that lies somewhere else, maybe as part of a larger one: in planes of floats, or as a decoded
// frame whose colours have yet to be converted.
struct picture {
    int width = 0; // 0: no picture
    int height = 0;
    int origin_x = 0;
    int origin_y = 0;
    bool has_alpha = false;
    bool invert_color = false; // has yet to be done to the rows that are shown
    bool invert_alpha = false;
    std::size_t start = 0;                // of the first pixel, in all planes
    std::size_t stride = 0;               // values from one row to the next
    std::array<const float*, 4> planes{}; // blue, green, red and alpha, which may be null
    const img::image* decoded = nullptr;  // instead of planes, with the transfer that it needs
    const img::transfer* transfer = nullptr;
    bool through_bytes = false; // the transfer gives 8-bit colours, as for whatever layers make themselves

    picture() = default;
    explicit picture(const img::image_fp& whole);
    picture(const img::image& frame, const img::transfer& tf);
    explicit operator bool() const { return width > 0 && height > 0; }
    std::size_t index(std::int64_t x, std::int64_t y) const
    {
        return start + static_cast<std::size_t>(y) * stride + static_cast<std::size_t>(x);
    }
    // For pictures that have planes.
    std::array<const float*, 4> row(std::int64_t y, std::int64_t x = 0) const;
    friend bool operator==(const picture&, const picture&) = default;
};

// The left or the right half of two views side by side; an odd width loses its last column.
picture half_of(const picture& whole, bool right);

// What is to be done to a frame. Equal recipes make equal pictures.
struct frame_recipe {
    picture frame;
    std::uint64_t serial = 0; // tells pictures apart that lay at the same address one after the other
    int reduction = 1;        // pixels of the layer that one of the frame stands for, in each direction
    bool invert_color = false;
    bool invert_alpha = false;

    // The layer that lends its channel, as an index into the list of recipes; -1: none. One that comes later
    // in the list lends it as it is, before its own recipe is followed.
    int source = -1;
    bool source_cropped = false;
    rect source_crop; // in pixels of the source layer, from its middle
    alpha_source_channel channel = alpha_source_channel::alpha;
    alpha_source_range range = alpha_source_range::none;
    alpha_source_mode mode = alpha_source_mode::replace;
    alpha_source_channel own_channel = alpha_source_channel::alpha; // what the borrowed one is combined with
    bool invert_source = false;
    bool stretch_source = false;

    friend bool operator==(const frame_recipe&, const frame_recipe&) = default;
};

// Follows a recipe; frames that borrow and those that they borrow from have planes. `lender` is the source's
// picture, maybe prepared itself. Planes that change are made in `made`, which comes from the pool then; the
// others are those of the frame. Unless the picture itself lends, inverting is left to who reads its rows.
picture prepare_frame(const frame_recipe& recipe, const frame_recipe* source, const picture& lender,
                      bool lends, img::image_fp& made);

} // namespace views
