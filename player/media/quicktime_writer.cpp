#include "player/media/quicktime_writer.h"

#include <cerrno>

int qt_save_context::write_audio(bool compressed, const wave_context& clip)
{
    wave_context_wait(clip);
    return write_audio(compressed, wave_context_format(clip), wave_context_samples(clip));
}

int start_movie_writer(const std::string&, int, int, int, std::uint32_t, int,
                       std::shared_ptr<qt_save_context>& context)
{
    context.reset();
    return ENOSYS;
}
