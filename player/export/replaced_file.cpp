#include "player/export/replaced_file.h"

#include "platform/file.h"
#include "player/base/paths.h"
#include "player/document/sequence_pattern.h"
#include "player/media/frame_cache.h"

#include <set>

namespace {

bool may_show(const track_info& layer, const std::string& name)
{
    if (layer.source_type != ti_source_type::sequence) return path_filename(layer.path) == name;
    return layer.mask == "*" || match_number_pattern(name, layer.mask);
}

std::uint64_t identity_of(const std::string& folder)
{
    return platform::examine(folder).value_or(platform::file_info{}).identity;
}

} // namespace

void forget_replaced_file(const jiv::state& document, const std::string& path)
{
    const auto [folder, name] = split_path(full_path(path));
    forget_cached_file(folder + name);
    std::set<std::string> others;
    for (const track_info& layer : document.tracks_)
        if (may_show(layer, name)) others.insert(path_directory(layer.source_file()));
    others.erase(folder);
    for (const std::string& other : others)
        if (identity_of(other) == identity_of(folder)) forget_cached_file(other + name);
}
