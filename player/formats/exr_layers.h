#pragma once

#include "player/formats/exr_file.h"
#include "player/formats/format.h"

#include <string>
#include <string_view>
#include <utility>
#include <vector>

// How the channels of an OpenEXR file form layers: "diffuse.R", "diffuse.G" and "diffuse.B" are the layer
// "diffuse". In a file whose parts have names a layer is called "part:layer".
namespace img {

// ("a.b", ".R") for "a.b.R"; the second is empty without a dot.
std::pair<std::string_view, std::string_view> split_at_last_dot(std::string_view name);
// Empty for the plain channels R, G, B and A.
std::string_view exr_channel_layer(std::string_view channel);

// Everything but the default picture, by part and name.
std::vector<layer> exr_list_layers(const exr_file& file);

// Takes the part's name off the layer's; the first part where no part has that name.
int exr_select_part(const Imf::MultiPartInputFile& parts, std::string& layer_name);

// The channels that make a layer's picture. `red` alone, with no other name, is shown grey.
struct exr_channel_group {
    std::string red, green, blue, alpha;
    bool single = false;
};
// The layer's name is without that of its part. Throws io::invalid_format when no group of channels fits, or
// when its channels can't be read together.
exr_channel_group exr_find_group(const std::string& path, const Imf::ChannelList& channels,
                                 const std::string& layer_name);

} // namespace img
