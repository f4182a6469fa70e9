#pragma once

#include "player/formats/qivf.h"
#include "player/movies/wave_context.h"

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// The player's own movies as layers.

// Takes the frame's pixels. What the movie and the frame say of it becomes the picture's metadata.
void qivf_frame_to_image(const std::vector<std::string>& movie_attributes, img::qivf_frame& frame,
                         img::image& out);
void add_attribute_text(std::map<std::string, std::string>& metadata, std::string_view text); // name=value

// False when the frame can't be read.
bool read_qivf_frame(const img::qivf_load_context& movie, std::int32_t number, img::image& out);

// The movie's sound, which loads in the background; null when it has none.
std::shared_ptr<wave_context> start_qivf_audio(const std::string& path,
                                               const std::shared_ptr<const img::qivf_load_context>& movie);
