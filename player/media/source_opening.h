#pragma once

#include "player/media/track_info.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>

// Binds a layer to a movie or a sound of the given kind, which a reader keeps open, and makes it a new layer
// by begin_source. `rate` is the composition's, in frames per 100 seconds. A failure has been reported, and
// the layer is as it was.
bool open_reader_source(track_info& layer, ti_source_type kind, const std::string& path, std::int32_t rate);

// The same for a layer of shared memory that a composition keeps with its block. Its renderer's own block
// comes first, if there is one. All else that the layer has read stays.
bool open_stored_shared_memory(track_info& layer, std::span<const unsigned char> block);

// A movie whose file isn't the one that the layer has open; null when it's the same, or can't be read. Takes
// as long as somebody still writes over the open one, unless `is_wanted` says no.
std::shared_ptr<track_info> open_newer_movie(const layer_record& layer,
                                             const std::function<bool()>& is_wanted);

// Gives a layer its source and everything else that a new layer begins with: its name is that of the file,
// and it starts at 0. Size, rates and a sequence's names follow.
void begin_source(track_info& layer, ti_source_type kind, const std::string& path, std::int32_t frames);

// Whether the file is where the layer looks for it, or any one of a sequence's.
bool has_source_file(const layer_record& layer);
