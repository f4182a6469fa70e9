#include "player/base/paths.h"
#include "player/image/frame_layout.h"
#include "player/media/folder_watch.h"
#include "player/media/source_versions.h"
#include "player/media/track_info.h"

#include <algorithm>

namespace {

struct version_list {
    std::string current;
    std::vector<std::string> all;
};

// The versions among names, of which files carry an extension. What stands before the token must be the same;
// what follows may differ.
std::vector<std::string> versions_among(const std::vector<std::string>& names, const std::string& prefix,
                                        const std::string& extension)
{
    std::vector<std::string> versions;
    for (const std::string& name : names) {
        if (!name.ends_with(extension)) continue;
        const versioned_name found =
            find_version_token(std::string_view(name).substr(0, name.size() - extension.size()));
        if (found && found.prefix == prefix) versions.push_back(found.version());
    }
    std::sort(versions.begin(), versions.end());
    return versions;
}

} // namespace

void track_info::find_versions()
{
    const bool is_sequence = source_type == ti_source_type::sequence;
    const std::string folder = find_versioned_folder(is_sequence ? path : path_directory(path));
    if (folder.empty() && is_sequence) return;

    const path_parts parts = split_path_parts(folder.empty() ? path : folder);
    const std::string extension = folder.empty() ? parts.extension : std::string();
    const versioned_name name =
        find_version_token(folder.empty() ? parts.stem : parts.stem + parts.extension);
    if (!name) return;
    std::vector<std::string> files, folders;
    list_directory(parts.directory, "*", &files, &folders);
    versions = versions_among(folder.empty() ? files : folders, name.prefix, extension);
    version = name.version();
}

bool track_info::set_version(std::string wanted)
{
    if (wanted == version) return false;
    // From a version that was only passed on the way nothing has been learnt.
    const std::shared_ptr<const files_look> passed = held.files && held.files->before ? held.files : nullptr;
    const layer_record before = passed ? *passed->before : *this;
    std::string new_path = path;
    // Names that somebody has given stay.
    std::string& own_name = default_name.empty() ? name : default_name;
    const bool shows_own_name = own_name == name;
    if (source_type == ti_source_type::sequence) {
        const std::string old = replace_version_in_folders(new_path, wanted);
        if (old.empty()) return false;
        for (std::string& file : names.edit())
            file = replace_version_text(file, old, wanted);
        mask = replace_version_text(mask, old, wanted);
        own_name = replace_version_text(own_name, old, wanted);
    } else {
        auto [folder, file] = split_path(path);
        const std::string old = replace_version_in_folders(folder, wanted);
        if (!old.empty())
            new_path = folder + replace_version_text(file, old, wanted);
        else if (replace_version_in_file_name(new_path, wanted).empty())
            return false;
        if (own_name == file) own_name = path_filename(new_path);
    }
    if (shows_own_name) name = own_name;
    path = new_path;
    version = wanted;
    open_source();
    version = wanted;
    source_changed();
    invalidate_images();
    clear_direct_source();
    clear_frame_states();
    look_at_other_files(before);
    if (passed && passed->was_watched) held.files->was_watched = true;
    return true;
}

void track_info::next_version()
{
    if (versions.empty()) return;
    const auto at = std::find(versions.begin(), versions.end(), version);
    const bool wraps = at == versions.end() || at + 1 == versions.end();
    set_version(wraps ? versions.front() : *(at + 1));
}

void track_info::previous_version()
{
    if (versions.empty()) return;
    const auto at = std::find(versions.begin(), versions.end(), version);
    const bool wraps = at == versions.end() || at == versions.begin();
    set_version(wraps ? versions.back() : *(at - 1));
}

void track_info::step_image(bool backwards, const composition_context& at, img::alpha_type default_alpha_type)
{
    if (source_type != ti_source_type::image) return;
    const auto [folder, current] = split_path(path);
    std::vector<std::string> files;
    list_directory(folder, "*", &files, nullptr);
    std::erase_if(files, [](const std::string& file) { return !img::is_supported_image(file); });
    if (files.empty()) return;
    auto next = std::find(files.begin(), files.end(), current);
    if (backwards)
        next = next == files.begin() ? files.end() - 1 : next - 1;
    else if (next == files.end() || ++next == files.end())
        next = files.begin();

    path = folder + *next;
    name = *next;
    source_changed();
    invalidate_images();
    clear_direct_source();
    clear_frame_states();
    find_versions();
    list_image_layers();

    // Source frame 0, wherever the layer stands on the timeline; whole, as its size counts.
    composition_context whole = at;
    whole.resolution = cache_resolution_type::full;
    const img::image* const picture = load_decoded_frame(0, whole);
    if (!picture) return;
    set_source_size(picture->width, picture->height);
    if (picture->names[img::layout_of(*picture).extra] != 0 && alpha_type == img::alpha_type::ignore)
        alpha_type = default_alpha_type;
}

// The layer chosen in the last file stays chosen where this one has it too.
void track_info::list_image_layers()
{
    try {
        layers = img::read_layers(path);
    } catch (const std::exception&) { // loading the picture tells what is wrong with the file
        layers.clear();
    }
    const img::layer* const chosen = chosen_among(layers);
    layer = chosen ? *chosen : img::layer();
}
