#include "player/export/lookup_names.h"

#include "player/base/paths.h"
#include "player/base/text.h"

#include <array>

// Folders may have commas in their names: the configuration's path ends with its extension.
static std::size_t path_length(const std::string& name)
{
    const std::string extension = ".ocio", lower = to_lower(name);
    for (std::size_t at = lower.find(extension); at != lower.npos; at = lower.find(extension, at + 1)) {
        const std::size_t end = at + extension.size();
        if (end == name.size() || name[end] == ',') return end;
    }
    return name.npos;
}

std::optional<ocio_lookup_name> parse_ocio_lookup_name(const std::string& name)
{
    const std::size_t end = path_length(name);
    if (end == name.npos) return {};
    std::vector<std::string> parts = split_at_char(std::string_view(name).substr(end), ',');
    parts.resize(4); // the first one is what stands before the first comma: nothing
    ocio_lookup_name result{name.substr(0, end), parts[1], parts[1].starts_with('@'), parts[2], parts[3]};
    if (result.logarithmic) result.color_space.erase(0, 1);
    return result;
}

std::string absolute_lookup_name(const std::string& name)
{
    const std::string path = name.substr(0, path_length(name));
    return is_regular_file(path) ? full_path(path) + name.substr(path.size()) : name;
}
