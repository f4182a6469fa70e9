#include "player/export/qivf_save.h"

#include "platform/file.h"

#include <algorithm>
#include <cstdio>
#include <utility>

namespace {

constexpr std::size_t batch = 25;

img::qivf_header make_header(int width, int height, int quality, const wave_format* sound, int rate)
{
    img::qivf_header header;
    header.width = static_cast<std::uint32_t>(width);
    header.height = static_cast<std::uint32_t>(height);
    header.tile_width = 480;
    header.tile_height = 288;
    header.quality = static_cast<std::uint32_t>(quality);
    if (sound) {
        header.has_audio = 1;
        header.audio_rate = static_cast<std::uint32_t>(sound->rate);
        header.audio_bits = static_cast<std::uint32_t>(sound->bits);
        header.audio_channels = static_cast<std::uint32_t>(sound->channels);
    }
    header.rate_num = static_cast<std::uint32_t>(rate);
    header.rate_den = 100;
    return header;
}

} // namespace

void write_frame_metadata(img::qivf_frame& to, const img::image& frame)
{
    to.timecodes.clear();
    if (!is_unset(frame.timecode2))
        to.timecodes = {frame.timecode, frame.timecode2};
    else if (!is_unset(frame.timecode))
        to.timecodes = {frame.timecode};

    to.attributes.clear();
    if (frame.frame >= 0) to.attributes.push_back("source_frame=" + std::to_string(frame.frame));
    if (frame.rate_num > 0 && frame.rate_den > 0) {
        char rate[32];
        std::snprintf(rate, sizeof rate, "%.2f", static_cast<double>(frame.rate_num) / frame.rate_den);
        to.attributes.push_back(std::string("source_frame_rate=") + rate);
    }
    if (frame.keycode.film_mfc_code != -1)
        to.attributes.push_back("source_keycode=" + keycode_to_string(frame.keycode));
}

qivf_save_context2::qivf_save_context2(const std::string& path, int width, int height, int quality,
                                       const std::string& creator, const wave_format* sound, int rate,
                                       int& result)
{
    const img::qivf_header header = make_header(width, height, quality, sound, rate);
    result = img::qivf_check_header(header);
    if (result) return;
    replaces_ = platform::examine(path).has_value();
    result = img::qivf_result_from_errno(file_.open(path));
    if (result) return;
    writer_ = img::qivf_create(file_.temporary_path(), header,
                               {"creator=" + creator, "quality=" + std::to_string(quality)}, result);
}

qivf_save_context2::~qivf_save_context2()
{
    if (writer_ && has_frames_ && !replaces_ && result_ == 0) commit();
}

int qivf_save_context2::add_frame(const img::image& frame, std::vector<unsigned char> audio)
{
    if (result_) return result_;
    if (pending_ == frames_.size()) {
        frames_.emplace_back();
        sounds_.emplace_back();
    }
    img::qivf_frame& to = frames_[pending_];
    to.width = frame.width;
    to.height = frame.height;
    for (std::size_t k = 0; k < 3; k++)
        img::copy_plane(to.planes[k], frame.planes[2 - k]);
    write_frame_metadata(to, frame);
    sounds_[pending_] = std::move(audio);
    return ++pending_ == batch ? flush() : 0;
}

int qivf_save_context2::flush()
{
    if (pending_ == 0 || result_) return result_;
    std::vector<img::qivf_write_item> items(pending_);
    for (std::size_t i = 0; i < pending_; i++)
        items[i] = {&frames_[i], sounds_[i]};
    pending_ = 0;
    has_frames_ = true;
    return result_ = img::qivf_write_frames(*writer_, items);
}

int qivf_save_context2::commit()
{
    result_ = img::qivf_finish(*std::exchange(writer_, nullptr));
    if (result_ == 0) result_ = img::qivf_result_from_errno(file_.commit());
    return result_;
}

int qivf_save_context2::finish()
{
    if (!writer_) return result_;
    return flush() ? result_ : commit();
}
