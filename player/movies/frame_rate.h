#pragma once

#include <cstdint>

// Frames a second, as a fraction.
struct frame_rate {
    std::int32_t num = 25;
    std::int32_t den = 1;

    double per_second() const { return static_cast<double>(num) / den; }
};

// Compositions and layers count frames in 100 seconds. Playing and QIVF movies take that number as it is.
frame_rate rounded_frame_rate(std::int32_t fpcs);
// What the number stands for, and all other files have: 2398 is film on television, 24000/1001.
frame_rate exact_frame_rate(std::int32_t fpcs);

// The first sample at 48 kHz that belongs to a frame.
std::int64_t frame_to_audio_sample(std::int64_t frame, frame_rate rate);
