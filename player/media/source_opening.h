#pragma once

#include "player/media/track_info.h"

#include <cstdint>
#include <span>
#include <string>

// Binds a layer to a movie or a sound of the given kind, which a reader keeps open, and makes it a new layer
// by begin_source. `rate` is the composition's, in frames per 100 seconds. A failure has been reported, and
// the layer is as it was.
bool open_reader_source(track_info& layer, ti_source_type kind, const std::string& path, std::int32_t rate);

// The same for a layer of shared memory that a composition keeps with its block. Its renderer's own block
// comes first, if there is one. All else that the layer has read stays.
bool open_stored_shared_memory(track_info& layer, std::span<const unsigned char> block);

// Gives a layer its source and everything else that a new layer begins with: its name is that of the file,
// and it starts at 0. Size, rates and a sequence's names follow.
void begin_source(track_info& layer, ti_source_type kind, const std::string& path, std::int32_t frames);
