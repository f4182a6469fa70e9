#include "player/formats/format.h"

#include "player/base/exceptions.h"
#include "player/image/conversions.h"
#include "utility/ascii.h"

#include <map>

namespace img {

namespace {

struct registered {
    const format* entry = nullptr;
    file_colors colors = file_colors::screen;
};
using format_registry = std::map<std::string, registered, std::less<>>;

// Made on first use: source files register in no particular order.
format_registry& registry()
{
    // Never destroyed: a preload thread may still read a file while the program ends.
    static format_registry& formats = *new format_registry;
    return formats;
}

registered look_up(std::string_view path, std::string_view type)
{
    std::string key(type);
    if (type.empty()) {
        const auto dot = path.rfind('.');
        if (dot == path.npos) return {};
        key = path.substr(dot + 1);
    }
    std::ranges::transform(key, key.begin(), TUtils::lowerCase);
    const auto found = registry().find(key);
    return found == registry().end() ? registered() : found->second;
}

const format& require_format(const std::string& path, std::string_view type)
{
    const format* found = find_format(path, type);
    if (!found) throw io::invalid_format(path, "Unrecognized file type");
    return *found;
}

} // namespace

std::vector<layer> format::layers(const std::string&) const
{
    return {};
}

void format::save(const image&, const std::string& path, const export_options&) const
{
    throw io::logic_error(path, "Unsupported functionality");
}

void format::load_with_transfer(image& out, const std::string& path, const layer& which,
                                const transfer& colors, image* scratch) const
{
    if (!scratch) {
        load(out, path, which);
        apply_transfer_in_place(out, colors);
        return;
    }
    load(*scratch, path, which);
    if (scratch->bits[0] == 8) {
        apply_transfer_in_place(*scratch, colors);
        out.swap(*scratch);
    } else {
        transfer_image(out, *scratch, colors);
    }
}

void format::load_fp(image_fp& out, const std::string& path, const layer& which, const transfer& colors,
                     bool srgb_saturation, image* scratch) const
{
    image own;
    image& loaded = scratch ? *scratch : own;
    load(loaded, path, which);
    image_to_image_fp_via_transfer(out, loaded, colors, srgb_saturation);
}

void format::save_fp(const image_fp& in, const std::string& path, const export_options& options) const
{
    image converted;
    image_fp_to_image(in, converted, true);
    save(converted, path, options);
}

format_registration::format_registration(const format& entry, std::initializer_list<const char*> extensions,
                                         file_colors colors)
{
    for (const char* extension : extensions)
        register_format(extension, entry, colors);
}

void register_format(const char* extension, const format& entry, file_colors colors)
{
    registry()[extension] = {&entry, colors};
}

const format* find_format(std::string_view path, std::string_view type)
{
    return look_up(path, type).entry;
}

file_colors colors_of_file(std::string_view path)
{
    return look_up(path, {}).colors;
}

bool is_supported_image(std::string_view path, std::string_view type)
{
    return find_format(path, type) != nullptr;
}

std::vector<layer> read_layers(const std::string& path, std::string_view type)
{
    return require_format(path, type).layers(path);
}

void load_image(image& out, const std::string& path, std::string_view type, const layer& which)
{
    require_format(path, type).load(out, path, which);
}

void save_image(const image& in, const std::string& path, std::string_view type,
                const export_options& options)
{
    const format& to = require_format(path, type);
    if (!in.names[0] || in.bits[0] == 8) return to.save(in, path, options);
    // Writers take 8 bits or floats.
    image_fp converted;
    image_to_image_fp_via_transfer(converted, in, transfer(), false);
    to.save_fp(converted, path, options);
}

void save_image_fp(const image_fp& in, const std::string& path, std::string_view type,
                   const export_options& options)
{
    require_format(path, type).save_fp(in, path, options);
}

} // namespace img
