#include "player/media/track_info.h"

std::string track_info::frame_source_name(std::int32_t source_frame) const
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
    if (!letter) return {};
    std::int64_t number = source_frame;
    if (source_type == ti_source_type::directshow) number *= directshow_frame_step;
    return path + '\\' + letter + ',' + std::to_string(number);
}
