#pragma once

extern "C" {
#include <libavformat/avformat.h>
#include <libavutil/mathematics.h>
}

#include <cstdint>

// A movie's frames lie at even distances. Of pictures that stand longer there are several.
struct frame_times {
    AVRational unit{1, 1}; // of the stream's times
    AVRational rate{1, 1};
    std::int64_t start = 0;
    std::int64_t late = 0; // some pictures come late: they still have their frame

    std::int64_t number_at(std::int64_t time) const
    {
        return av_rescale_q_rnd(time - start - late, unit, av_inv_q(rate), AV_ROUND_NEAR_INF);
    }
    std::int64_t time_of(std::int64_t number) const
    {
        return start + av_rescale_q_rnd(number, av_inv_q(rate), unit, AV_ROUND_NEAR_INF);
    }
};

struct frame_counts {
    std::int32_t shown = 0;
    // What earlier players took for it, and their compositions hold: first with what was cut off before the
    // first frame, later as files state it, even where that can't be, and at last at the average rate.
    std::int32_t uncut = 0;
    std::int32_t stated = 0;
    std::int32_t averaged = 0;
};

// Completes the times, which have their unit and the first picture's start, and counts. Most files tell all
// that it takes; of others packets are read: the reader stands elsewhere then, and this returns true.
bool measure_movie(AVFormatContext& input, AVStream& stream, const AVFrame& first, frame_times& times,
                   frame_counts& counts);
