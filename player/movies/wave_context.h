#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>

// One clip of sound in memory, in the format of its source. Whatever that is, it reads as 16-bit stereo at
// 48 kHz. Any thread may read while a loader still brings the samples; what isn't there yet is silent.
class wave_context;

struct wave_format {
    std::int32_t rate = 48000; // sample frames per second
    std::int32_t bits = 16;    // per sample; 8 bits are unsigned, more are signed and little-endian
    std::int32_t channels = 2;

    std::int64_t frame_bytes() const { return std::int64_t{bits / 8} * channels; }
    friend bool operator==(const wave_format&, const wave_format&) = default;
};
// Whether a clip can be made of it. Formats from files may hold anything.
bool is_valid(const wave_format& format);

inline constexpr wave_format output_wave_format{48000, 16, 2};
inline constexpr int output_frame_bytes = 4; // left and right

// ---- Making. These two return null when there is no memory or the format isn't valid. ----

std::shared_ptr<wave_context> make_wave_context(const wave_format& format,
                                                std::span<const unsigned char> samples);
std::shared_ptr<wave_context> make_wave_context_sized(const wave_format& format,
                                                      std::int64_t bytes); // silent

// WAV files of whole numbers. These throw io::exception and std::bad_alloc. Saving replaces the file whole
// and waits for samples that are still loading.
std::shared_ptr<wave_context> load_wave_file(const std::string& path);
void wave_context_save(const wave_context& clip, const std::string& path);

// ---- What it holds ----

wave_format wave_context_format(const wave_context& clip);
// All of them, loaded or not. To be written only while no other thread has the clip.
std::span<unsigned char> wave_context_samples(wave_context& clip);
std::span<const unsigned char> wave_context_samples(const wave_context& clip);
double wave_context_duration(const wave_context& clip); // in seconds
double wave_context_loaded_duration(const wave_context& clip);
std::size_t wave_context_loaded_size(const wave_context& clip); // in bytes
// The highest one yet, as 0 to 32768.
int wave_context_peak_level(const wave_context& clip);

// Fills `output` with stereo frames from a time in seconds on. `speed` is 1 for the clip's own. Beyond the
// clip's end the output stays as it was. With `wait` it waits for what is still loading, as saving has to.
void wave_context_read(const wave_context& clip, double start, double speed, std::span<std::int16_t> output,
                       bool wait);

// ---- Loading in the background ----

// Runs on a thread of its own. It hands over one block after another and ends as soon as one isn't taken;
// what it hasn't brought stays silent.
using wave_loader = std::function<void(const std::weak_ptr<wave_context>& clip)>;
void wave_context_start_load(const std::shared_ptr<wave_context>& clip, wave_loader loader);
// Blocks come in the order of their positions, and may leave gaps. False when the clip is gone
// or the program ends.
bool wave_context_write_block(const std::weak_ptr<wave_context>& clip, std::int64_t position,
                              std::span<const unsigned char> block);
void wave_context_wait(const wave_context& clip); // until it is loaded
// Ends all loaders, for the program's end. False when one doesn't end at once, since it waits for a disk or
// opens a long movie: its thread would meet what destructors leave.
bool stop_wave_loaders();
