#include "player/media/layer_info_text.h"

#include "player/base/messages.h"
#include "player/base/text.h"

#include <cstdio>

namespace {

template <class... Values>
std::u16string print(const char* format, Values... values)
{
    char text[64];
    std::snprintf(text, sizeof text, format, values...);
    return widen_latin1(text);
}

std::u16string picture_format(const track_info& layer, const composition_context& at)
{
    std::u16string text;
    const std::int32_t width = layer.source_width(at.resolution, at.caching_disabled);
    const std::int32_t height = layer.source_height(at.resolution, at.caching_disabled);
    if (width > 0 && height > 0) text += print(", %dx%d", width, height);
    if (layer.fpcs2 != 0) text += print(", %.2f fps", layer.fpcs2 / 100.0);
    return text;
}

} // namespace

std::u16string layer_info_text(const track_info& layer, const composition_context& at)
{
    std::u16string text = utf8_to_wide(layer.name);
    if (const char* kind = source_type_info_key(layer.source_type)) text += u", " + translate(kind);
    if (layer.frames > 1) text += print(", %d ", layer.frames) + translate("ti_frames");
    if (layer.has_video() && layer.source_type != ti_source_type::adjustment)
        text += picture_format(layer, at);

    const std::int32_t frame = layer.source_frame_index_at(at.time);
    if (frame < 0 || frame >= layer.frames) return text;
    const std::string file = layer.frame_path(at.time, false);
    if (!file.empty()) text += u"\n\n" + utf8_to_wide(file);
    return text;
}
