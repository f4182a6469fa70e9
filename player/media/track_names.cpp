#include "player/base/format_message.h"
#include "player/base/messages.h"
#include "player/base/paths.h"
#include "player/base/text.h"
#include "player/media/shared_image.h"
#include "player/media/track_info.h"

#include <cstdio>

std::string layer_record::frame_source_name(std::int32_t source_frame) const
{
    switch (source_type) {
    case ti_source_type::none:
    case ti_source_type::image:
    case ti_source_type::clipboard_image:
    case ti_source_type::shmem:
        return path;
    case ti_source_type::sequence: {
        const auto i = static_cast<std::size_t>(source_frame);
        return source_frame >= 0 && i < names->size() ? path + (*names)[i] : std::string();
    }
    default:
        break;
    }
    const char letter = reader_letter(source_type);
    return letter ? path + '\\' + letter + ',' + std::to_string(source_frame) : std::string();
}

std::vector<std::string> layer_record::frame_source_names() const
{
    std::vector<std::string> all;
    for (std::int32_t i = 0; i < frames; i++)
        all.push_back(frame_source_name(i));
    return all;
}

std::string layer_record::source_file() const
{
    if (source_type == ti_source_type::sequence) return names->empty() ? path : path + names->front();
    const bool has_file = is_image_like(source_type) || source_type == ti_source_type::wave ||
                          source_type == ti_source_type::none;
    return has_file ? path : std::string();
}

std::string layer_record::frame_path(double time, bool hide_shared_memory) const
{
    if (source_type == ti_source_type::sequence) return frame_source_name(source_frame_index_at(time));
    if (source_type == ti_source_type::shmem) return hide_shared_memory ? std::string() : path;
    return source_file();
}

std::string layer_record::frame_export_stem(double time) const
{
    if (source_type == ti_source_type::image) return replace_extension(path, {});
    const std::int32_t frame = source_frame_index_at(time);
    if (source_type == ti_source_type::sequence) return replace_extension(frame_source_name(frame), {});
    if (frame < 0 || (!is_reader_kind(source_type) && source_type != ti_source_type::wave)) return {};
    char number[16];
    std::snprintf(number, sizeof number, "_%05d", frame);
    return replace_extension(path, {}) + number;
}

std::string trailing_digits(std::string_view path)
{
    const std::string stem = path_stem(path);
    const std::size_t last = stem.find_last_not_of("0123456789");
    return last == stem.npos ? stem : stem.substr(last + 1);
}

std::string layer_record::file_frame_number(const composition_context& at) const
{
    if (source_type != ti_source_type::image && source_type != ti_source_type::sequence) return {};
    const std::int32_t frame = source_frame_index_at(at.time);
    return frame < 0 ? std::string() : trailing_digits(frame_source_name(frame));
}

// With the layer that was chosen from a file of several.
static std::string with_image_layer(const layer_record& record, const std::string& name)
{
    const bool has_layers =
        record.source_type == ti_source_type::image || record.source_type == ti_source_type::sequence;
    return has_layers && record.layer.key != 0 ? name + " [" + record.layer.name + "]" : name;
}

std::string layer_record::display_name() const
{
    return with_image_layer(*this, name);
}

static std::u16string shared_label(const layer_record& layer)
{
    shmem_context::header block;
    if (!layer.shmem_source->read_header(block) || block.project.empty() || block.frame_number == -1)
        return utf8_to_wide(layer.name);
    const auto frame = static_cast<std::uint32_t>(block.frame_number);
    std::u16string label =
        utf8_to_wide(block.project) + format_message(translate("ti_shm_caption_frame"), frame);
    if (const std::uint32_t time = block.render_time)
        label += format_message(translate("ti_shm_caption_rtime"), time / 60000, time / 1000 % 60,
                                time % 1000 / 10);
    return label;
}

std::u16string layer_record::label_at(double time) const
{
    if (shmem_source) return shared_label(*this);
    std::string shown = name;
    if (source_type == ti_source_type::sequence) {
        const std::int32_t frame = source_frame_index_at(time);
        if (frame >= 0 && frame < std::ssize(*names))
            shown = path_filename(strip_trailing_separator(path)) + "/" + (*names)[frame];
    }
    std::string label = with_image_layer(*this, shown);
    if (const char* letters = channel_letters(channels); *letters) label += std::string(" [") + letters + "]";
    if (versions.size() > 1) label += " [" + version + "]";
    return utf8_to_wide(label);
}
