#include "player/movies/qivf_source.h"

#include "platform/file.h"
#include "player/movies/ffmpeg_handles.h"

#include <algorithm>
#include <utility>

void add_attribute_text(std::map<std::string, std::string>& metadata, std::string_view text)
{
    const std::size_t equals = text.find('=');
    const std::string name(text.substr(0, equals));
    metadata[name] = equals == text.npos ? std::string() : std::string(text.substr(equals + 1));
}

void qivf_frame_to_image(const std::vector<std::string>& movie_attributes, img::qivf_frame& frame,
                         img::image& out)
{
    img::allocate_image(out, "BGR", 8, 0, 0);
    out.width = frame.width;
    out.height = frame.height;
    for (std::size_t k = 0; k < 3; k++)
        out.planes[k].swap(frame.planes[2 - k]);
    out.attributes[0] = frame.width / 2;
    out.attributes[1] = frame.height / 2;

    if (!frame.timecodes.empty()) out.timecode = frame.timecodes[0];
    if (frame.timecodes.size() > 1) out.timecode2 = frame.timecodes[1];
    for (const std::string& text : movie_attributes)
        add_attribute_text(out.metadata, text);
    for (const std::string& text : frame.attributes)
        add_attribute_text(out.metadata, text);
    for (std::size_t i = 0; i < frame.timecodes.size(); i++)
        if (frame.timecodes[i].is_valid())
            out.metadata[i ? "timecode" + std::to_string(i + 1) : "timecode"] =
                img::timecode_to_string(frame.timecodes[i]);
}

bool read_qivf_frame(const img::qivf_load_context& movie, std::int32_t number, img::image& out)
{
    img::qivf_frame frame;
    // Its memory serves the new frame.
    for (std::size_t k = 0; k < 3; k++)
        frame.planes[2 - k].swap(out.planes[k]);
    const int result = img::qivf_read_frame(movie, number, frame);
    if (result != 0 && result != img::qivf_not_decoded) return false;
    qivf_frame_to_image(img::qivf_get_attributes(movie), frame, out);
    if (result == img::qivf_not_decoded) out.fault = "Some of the picture can't be decoded";
    out.frame = number;
    out.rate_num = static_cast<std::int32_t>(img::qivf_get_header(movie).rate_num);
    out.rate_den = static_cast<std::int32_t>(img::qivf_get_header(movie).rate_den);
    return true;
}

static void load_qivf_audio(const img::qivf_load_context& movie, const wave_format& format,
                            const std::weak_ptr<wave_context>& clip)
{
    const img::qivf_header& header = img::qivf_get_header(movie);
    std::vector<unsigned char> samples;
    std::int64_t position = 0;
    for (std::int64_t i = 0; i < header.frame_count; i++) {
        if (img::qivf_read_audio(movie, i, samples) != 0) {
            samples.clear(); // this one is silent, and what follows keeps its time
            position = std::max(
                position, av_rescale(i + 1, std::int64_t{header.rate_den} * format.rate, header.rate_num) *
                              format.frame_bytes());
        }
        if (!wave_context_write_block(clip, position, samples)) return;
        position += std::ssize(samples);
    }
}

std::shared_ptr<wave_context> start_qivf_audio(const std::string& path,
                                               const std::shared_ptr<const img::qivf_load_context>& movie)
{
    const img::qivf_header& header = img::qivf_get_header(*movie);
    const auto file = platform::examine(path);
    if (header.has_audio != 1 || !file) return nullptr;
    const wave_format format{static_cast<std::int32_t>(header.audio_rate),
                             static_cast<std::int32_t>(header.audio_bits),
                             static_cast<std::int32_t>(header.audio_channels)};
    // A header may tell of more sound than the file can hold.
    const std::int64_t frames =
        std::min(av_rescale_rnd(header.frame_count, std::int64_t{header.rate_den} * format.rate,
                                header.rate_num, AV_ROUND_UP),
                 file->size / std::max<std::int64_t>(format.frame_bytes(), 1));
    auto clip = make_wave_context_sized(format, frames * format.frame_bytes());
    if (clip)
        wave_context_start_load(clip, [=](const std::weak_ptr<wave_context>& target) {
            load_qivf_audio(*movie, format, target);
        });
    return clip;
}
