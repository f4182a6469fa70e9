#pragma once

#include "player/image/image_fp.h"
#include "player/image/transfer.h"
#include "player/media/cache_key.h"
#include "player/media/layer_types.h"

#include <memory>
#include <string>

struct layer_record;

// The road from a frame's name to a picture for display, by way of the frame cache. These report what fails,
// once, and never throw.

// A frame as a layer shows it, with the colour correction and the channels chosen; null when there is no
// memory for that. The result may take the memory of `spare`.
std::shared_ptr<img::image> make_byte_picture(const img::image& source, const img::transfer& tf,
                                              channel_view channels, std::shared_ptr<img::image>& spare);
std::shared_ptr<img::image_fp> make_float_picture(const img::image& source, const img::transfer& tf,
                                                  channel_view channels,
                                                  std::shared_ptr<img::image_fp>& spare);

// A frame from which the one of this key can be made without reading a file: itself, or one that is less far
// on its way. Null when there is none in memory.
std::shared_ptr<const img::image> find_frame_in_memory(cache_key key);
// Brings a frame into the cache; null when that fails.
std::shared_ptr<const img::image> cache_fetch_frame(const cache_key& key, const layer_record& layer,
                                                    std::int32_t frame, bool check_stale,
                                                    const img::transfer& tf);

// Only bring a frame into the cache; failures are silent, as the frame will be asked for again.
std::shared_ptr<const img::image> cache_preload_frame(const cache_key& key, const layer_record& layer,
                                                      std::int32_t frame, const img::transfer& tf);

// What there is to say of a picture that isn't whole, as a line of text.
std::string fault_line(const img::frame_source& frame);
void report_fault(const img::frame_source& frame); // nothing when it's whole

// Decodes a file and nothing else. Throws as the file's format does.
void read_frame_file(img::image& out, const cache_key& key);
