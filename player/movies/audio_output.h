#pragma once

#include <cstdint>
#include <span>

// The composition's sound, on the system's usual device: 16-bit stereo at 48 kHz.
//
// While it plays, the document mixes the second to come again and again and pushes it here. The device takes
// from the last one what belongs to the time at which it will be heard, so it stays in step with the pictures
// however unevenly they come, and falls silent when nothing is pushed.

// Begins to look for a device. Where there is one, the output is open some frames later.
void audio_output_open();
void audio_output_close();
// When playback begins: where no device was found so far, there may be one now.
void audio_output_begin();
bool audio_output_is_open();
// For as long as something is to be heard: when the sound server has gone, this finds the next one. Until
// then the output counts as open.
void audio_output_renew();

inline constexpr int audio_output_samples = 2 * 48000; // left and right, a second of them

// The first sample belongs to this moment of platform::clock_ns(). Samples beyond a second are left out.
void audio_output_push(std::int64_t moment, std::span<const std::int16_t> samples);

// Which part of the pushed second belongs to each request of the device.
class audio_clock
{
  public:
    void push(std::int64_t moment) { pushed_ = moment; }
    // The first sample frame for a request of so many that will be heard at this moment, by the device's
    // word.
    std::int64_t frame_for(std::int64_t count, std::int64_t heard);

  private:
    std::int64_t pushed_ = 0;
    std::int64_t begin_ = 0; // when the first sample is heard since the last correction
    std::int64_t asked_ = 0; // sample frames since then
};
