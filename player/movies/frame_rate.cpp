#include "player/movies/frame_rate.h"

#include "player/movies/wave_context.h"

extern "C" {
#include <libavutil/mathematics.h>
}

#include <algorithm>

frame_rate rounded_frame_rate(std::int32_t fpcs)
{
    return {std::max(fpcs, 1), 100};
}

frame_rate exact_frame_rate(std::int32_t fpcs)
{
    const std::int32_t whole = fpcs / 100 + (fpcs % 100 >= 50);
    if (fpcs % 100 != 0 && (whole * std::int64_t{100000} + 500) / 1001 == fpcs) return {whole * 1000, 1001};
    return rounded_frame_rate(fpcs);
}

std::int64_t frame_to_audio_sample(std::int64_t frame, frame_rate rate)
{
    return av_rescale(frame, std::int64_t{output_wave_format.rate} * rate.den, rate.num);
}
