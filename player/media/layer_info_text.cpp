#include "player/media/layer_info_text.h"

#include "player/base/format_message.h"
#include "player/base/messages.h"
#include "player/base/printed.h"
#include "player/base/text.h"
#include "player/media/shared_image.h"
#include "player/movies/quicktime_reader.h"
#include "player/movies/wave_context.h"

namespace {

std::u16string picture_format(const track_info& layer)
{
    std::u16string text;
    const std::int32_t width = layer.source_width();
    const std::int32_t height = layer.source_height();
    if (width > 0 && height > 0) text += wide_printed(", %dx%d", width, height);
    if (layer.fpcs2 != 0) text += wide_printed(", %.2f fps", layer.fpcs2 / 100.0);
    return text;
}

std::u16string sound_format(const wave_context& clip)
{
    const wave_format format = wave_context_format(clip);
    const double duration = wave_context_duration(clip);
    const int seconds = static_cast<int>(duration);
    return wide_printed("\n%d kHz, %d bit, ", format.rate / 1000, format.bits) +
           translate(format.channels == 1 ? "ti_wave_mono" : "ti_wave_stereo") +
           wide_printed(", %d:%02d:%02d.%02d", seconds / 3600, seconds / 60 % 60, seconds % 60,
                        static_cast<int>((duration - seconds) * 100));
}

std::u16string sound_levels(const track_info& layer)
{
    const int peak = wave_context_peak_level(*layer.audio_clip);
    std::u16string text =
        u"\n\n" + format_message(translate("ti_peak_audio_volume"), peak / 32767.0, level_to_db(peak));
    if (layer.audible && layer.volume != 100) {
        const int heard = layer.volume * peak / 100;
        text += format_message(translate("ti_peak_audio_volume2"), heard / 32767.0, level_to_db(heard),
                               layer.volume);
    }
    return text;
}

// Each on a line of its own, below an empty one.
std::u16string renderer_details(const shmem_context& source)
{
    shmem_context::header block;
    if (!source.read_header(block)) return {};
    std::u16string text;
    const auto add = [&](const std::u16string& line) { text += (text.empty() ? u"\n\n" : u"\n") + line; };
    if (!block.project.empty()) add(format_message(translate("ti_shm_project"), utf8_to_wide(block.project)));
    if (block.frame_number != -1)
        add(format_message(translate("ti_shm_frame"), static_cast<std::uint32_t>(block.frame_number)));
    if (const auto time = static_cast<int>(block.render_time))
        add(format_message(translate("ti_shm_rtime"), time / 60000, time / 1000 % 60, time % 1000 / 10));
    return text;
}

} // namespace

std::u16string layer_info_text(const track_info& layer, const composition_context& at)
{
    std::u16string text = utf8_to_wide(layer.name);
    if (const char* kind = source_type_info_key(layer.source_type)) text += u", " + translate(kind);
    if (layer.frames > 1) text += wide_printed(", %d ", layer.frames) + translate("ti_frames");
    if (layer.has_video() && layer.source_type != ti_source_type::adjustment)
        text += picture_format(layer);
    else if (layer.audio_clip && !layer.has_video())
        text += sound_format(*layer.audio_clip);
    if (const std::uint32_t codec = layer.quicktime_source ? layer.quicktime_source->codec() : 0) {
        std::string letters;
        for (int shift = 24; shift >= 0; shift -= 8) {
            const char letter = static_cast<char>(codec >> shift);
            letters += letter >= ' ' && letter <= '~' ? letter : '.';
        }
        text += wide_printed(", codec: %s", letters.c_str());
    }
    if (layer.audio_clip) text += sound_levels(layer);
    if (layer.shmem_source) text += renderer_details(*layer.shmem_source);

    const std::int32_t frame = layer.source_frame_index_at(at.time);
    if (frame < 0 || frame >= layer.frames) return text;
    const std::string file = layer.frame_path(at.time, false);
    if (!file.empty()) text += u"\n\n" + utf8_to_wide(file);
    return text;
}
