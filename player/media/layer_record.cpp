#include "player/media/layer_record.h"

bool layer_record::has_video() const
{
    return source_type != ti_source_type::wave && source_type != ti_source_type::embedded_audio;
}

bool layer_record::is_brush_or_text() const
{
    switch (source_type) {
    case ti_source_type::brush:
    case ti_source_type::brush_sequence:
    case ti_source_type::text:
    case ti_source_type::text_sequence:
        return true;
    default:
        return false;
    }
}

bool layer_record::has_settable_size() const
{
    return source_type == ti_source_type::adjustment || source_type == ti_source_type::text;
}

bool layer_record::is_image_source() const
{
    return is_image_like(source_type) || source_type == ti_source_type::clipboard_image ||
           source_type == ti_source_type::shmem || source_type == ti_source_type::video;
}
