#pragma once

#include "player/image/image.h"

#include <OpenEXR/ImfAttribute.h>
#include <OpenEXR/ImfHeader.h>

#include <string>

namespace img {

// An attribute of any type as people read it: "{1920,1080}", "24000/1001", "ZIP_COMPRESSION".
std::string exr_attribute_text(const Imf::Attribute& attribute);

// Frame rate, timecode, keycode, and every attribute as text in the metadata.
void exr_header_to_image(const Imf::Header& header, image& out);
// Frame rate, timecode and keycode, as far as they are set.
void exr_image_to_header(Imf::Header& header, int rate_num, int rate_den, const timecode& time,
                         const keycode& code);

} // namespace img
