#pragma once

#include "player/base/archive.h"
#include "player/image/image.h"

// Images as records of a binary archive: pictures inside compositions, frames on their way to helper
// programs, and the pictures of the interface.

namespace img {

void write_image_record(io::binary_archive_writer& archive, const img::image& image);
void write_image_map(io::binary_archive_writer& archive, const std::map<std::string, img::image>& map);

// Fields that an older record lacks keep the values of the image given, so hand in a new one. An image that
// contradicts itself throws io::invalid_format: who works on pixels may rely on planes of the right size.
void read_image(io::binary_archive_reader& archive, img::image& image);
// Replaces the map. A name that occurs twice keeps the later image.
void read_image_map(io::binary_archive_reader& archive, std::map<std::string, img::image>& map);

} // namespace img
