#include "player/media/ffmpeg_save.h"

#include "platform/system.h"

extern "C" {
#include <libavutil/error.h>
}

#include <array>
#include <cerrno>

std::shared_ptr<ffmpeg_save_context> ffmpeg_save_context::open(const std::string&, const std::string&, int,
                                                               int, int, int, int& error)
{
    error = AVERROR(ENOSYS);
    return nullptr;
}

std::string ffmpeg_error_text(int error)
{
    if (error > 0) return platform::error_text(error);
    std::array<char, AV_ERROR_MAX_STRING_SIZE> text{};
    av_strerror(error, text.data(), text.size());
    return text.data();
}
