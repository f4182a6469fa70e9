#include "player/persistence/composition_file.h"

#include "platform/path.h"
#include "player/base/paths.h"
#include "player/persistence/composition_reader.h"
#include "player/persistence/settings_record.h"
#include "player/persistence/stream_file.h"

namespace {

bool is_relative(const std::string& path)
{
    return !path.empty() && path[0] != '/' && path[0] != '\\' && !platform::is_windows_path(path);
}

// Whoever wrote a composition by hand means files beside it, wherever the player was started.
void join_relative_paths(jiv::state& document, const std::string& folder)
{
    for (track_info& layer : document.tracks_)
        if (!layer.path.starts_with("shm:/") && is_relative(layer.path))
            layer.path = join_path(folder, layer.path);
}

bool is_media_of_composition(const track_info& layer)
{
    switch (layer.source_type) {
    case ti_source_type::clipboard_image:
    case ti_source_type::brush:
    case ti_source_type::brush_sequence:
    case ti_source_type::embedded_audio:
        return true;
    default:
        return false;
    }
}

} // namespace

void write_composition_stream(const std::string& path, const jiv::composition_view& from,
                              const std::string& root_name)
{
    write_stream(path, [&](auto& to) { to(root_name.c_str(), *from.document); });
}

void write_settings_stream(const std::string& path, const jiv::settings_view& from,
                           const std::string& root_name)
{
    write_stream(path, [&](auto& to) { to(root_name.c_str(), from); });
}

void read_composition_stream(const std::string& path, const jiv::composition_view& to)
{
    read_stream(path, [&](auto& from) { from.read_root(*to.document); });
    join_relative_paths(*to.document, path_directory(full_path(path)));
    to.document->finish_reading();
}

void read_settings_stream(const std::string& path, const jiv::settings_view& to)
{
    jiv::settings_view view = to;
    read_stream(path, [&](auto& from) { from.read_root(view); });
    to.document->finish_reading_settings();
}

bool holds_composition(const std::string& path)
{
    try {
        if (is_xml_file_name(path)) {
            std::istringstream text(read_whole_file(path));
            io::xml_stream_reader(text, path).read_header();
        } else {
            io::file file(path, "rb");
            io::unpacker unpacked(file);
            io::binary_archive_reader(unpacked).read_header();
        }
        return true;
    } catch (const std::exception&) {
        return false;
    }
}

std::vector<unsigned char> pack_composition(const jiv::state& document)
{
    io::memory_writer packed;
    write_packed(packed, [&](auto& to) { to("", document); });
    return std::move(packed.bytes());
}

void unpack_composition(std::span<const unsigned char> packed, jiv::state& document)
{
    io::memory_reader from(packed);
    read_packed(from, [&](auto& source) { source.read_root(document); });
    document.finish_reading();
}

std::vector<std::string> layers_without_media(const std::string& path, const jiv::state& document)
{
    std::vector<std::string> names;
    if (is_xml_file_name(path))
        for (const track_info& layer : document.tracks_)
            if (is_media_of_composition(layer)) names.push_back(layer.name);
    return names;
}
