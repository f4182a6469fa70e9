#include "player/formats/exr_layers.h"

#include <algorithm>
#include <array>
#include <optional>
#include <set>

namespace img {

namespace {

struct suffix_group {
    std::array<const char*, 4> suffixes; // red, green, blue, alpha
    bool position = false;               // a vector whose members may also stand alone
};

// The first group with a member in the file is taken.
constexpr suffix_group suffix_groups[] = {
    {{".R", ".G", ".B", ".A"}},     {{".r", ".g", ".b", ".a"}},     {{".red", ".green", ".blue", ".alpha"}},
    {{".X", ".Y", ".Z", ""}, true}, {{".x", ".y", ".z", ""}, true}, {{".MX", ".MY", ".MZ", ""}},
    {{".U", ".V", ".W", ""}},       {{".u", ".v", ".w", ""}},
};

// All channels of a group are read with one type.
void exr_check_group_channel(const Imf::Channel* channel, const std::string& path,
                             std::optional<Imf::PixelType>& type)
{
    if (!channel) return;
    if (channel->xSampling != 1 || channel->ySampling != 1)
        throw io::invalid_format(path, "Unsupported sampling rate");
    if (channel->type == Imf::UINT) throw io::invalid_format(path, "Unsupported channel type within a layer");
    if (type && *type != channel->type)
        throw io::invalid_format(path, "Channel type mismatch within a layer");
    type = channel->type;
}

exr_channel_group check_group(const std::string& path, const Imf::ChannelList& channels,
                              exr_channel_group group)
{
    std::optional<Imf::PixelType> type;
    for (const std::string* name : {&group.red, &group.green, &group.blue, &group.alpha})
        exr_check_group_channel(channels.findChannel(*name), path, type);
    if (!type) throw io::invalid_format(path, "Empty layer");
    if (!channels.findChannel(group.alpha)) group.alpha.clear();
    return group;
}

exr_channel_group single_channel(const std::string& path, const Imf::ChannelList& channels,
                                 const std::string& name)
{
    const Imf::Channel& channel = channels[name];
    if (channel.xSampling != 1 || channel.ySampling != 1)
        throw io::invalid_format(path, "Unsupported sampling rate");
    return {.red = name, .single = true};
}

} // namespace

std::pair<std::string_view, std::string_view> split_at_last_dot(std::string_view name)
{
    const std::size_t dot = std::min(name.rfind('.'), name.size());
    return {name.substr(0, dot), name.substr(dot)};
}

std::string_view exr_channel_layer(std::string_view channel)
{
    if (channel == "R" || channel == "G" || channel == "B" || channel == "A") return {};
    return split_at_last_dot(channel).first;
}

std::vector<layer> exr_list_layers(const exr_file& file)
{
    std::vector<layer> found;
    for (int part = 0; part < file.parts.parts(); part++) {
        const Imf::Header& header = file.parts.header(part);
        std::set<std::string, std::less<>> names;
        for (auto c = header.channels().begin(); c != header.channels().end(); ++c)
            if (c.channel().xSampling == 1 && c.channel().ySampling == 1)
                names.emplace(exr_channel_layer(c.name()));
        if (part == 0) names.erase("");

        const std::string prefix = header.hasName() ? header.name() + ":" : "";
        int index = 1;
        for (const std::string& name : names)
            found.push_back({2, index++, prefix + name});
    }
    return found;
}

int exr_select_part(const Imf::MultiPartInputFile& parts, std::string& layer_name)
{
    const std::size_t colon = layer_name.find(':');
    if (colon == layer_name.npos) return 0;
    const std::string part_name = layer_name.substr(0, colon);
    for (int part = 0; part < parts.parts(); part++) {
        const Imf::Header& header = parts.header(part);
        if (!header.hasName() || header.name() != part_name) continue;
        layer_name.erase(0, colon + 1);
        return part;
    }
    return 0;
}

exr_channel_group exr_find_group(const std::string& path, const Imf::ChannelList& channels,
                                 const std::string& layer_name)
{
    if (layer_name.empty()) return check_group(path, channels, {"R", "G", "B", "A"});
    if (channels.findChannel(layer_name)) return single_channel(path, channels, layer_name);

    Imf::ChannelList::ConstIterator first, last;
    channels.channelsInLayer(layer_name, first, last);
    if (first == last) throw io::invalid_format(path, "Empty layer");
    const std::string only = first.name();
    if (++first == last) return single_channel(path, channels, only);

    for (const suffix_group& group : suffix_groups) {
        std::array<std::string, 4> names;
        std::array<bool, 4> exists{};
        for (std::size_t i = 0; i < names.size(); i++) {
            if (!*group.suffixes[i]) continue;
            names[i] = layer_name + group.suffixes[i];
            exists[i] = channels.findChannel(names[i]) != nullptr;
        }
        if (!exists[0] && !exists[1] && !exists[2]) continue;
        if (group.position && !exists[0] && exists[1] != exists[2])
            return single_channel(path, channels, names[exists[1] ? 1 : 2]);
        return check_group(path, channels, {names[0], names[1], names[2], names[3]});
    }
    throw io::invalid_format(path, "Unsupported layer");
}

} // namespace img
