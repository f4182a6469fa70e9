// PulseAudio, or PipeWire, which speaks its protocol.
#include "platform/system.h"
#include "player/movies/sound_device.h"
#include "player/movies/wave_context.h"

#include <pulse/pulseaudio.h>

#include <cstddef>
#include <mutex>

namespace {

// Everything that its thread does is done under its lock.
class server_thread
{
  public:
    server_thread() { pa_threaded_mainloop_start(loop_); }
    ~server_thread()
    {
        pa_threaded_mainloop_stop(loop_);
        pa_threaded_mainloop_free(loop_);
    }
    server_thread(const server_thread&) = delete;
    server_thread& operator=(const server_thread&) = delete;

    void lock() { pa_threaded_mainloop_lock(loop_); }
    void unlock() { pa_threaded_mainloop_unlock(loop_); }
    void wait() { pa_threaded_mainloop_wait(loop_); }
    void signal() { pa_threaded_mainloop_signal(loop_, 0); }
    pa_mainloop_api* api() { return pa_threaded_mainloop_get_api(loop_); }

  private:
    pa_threaded_mainloop* const loop_ = pa_threaded_mainloop_new();
};

constexpr auto wake_waiting = [](auto*, void* thread) { static_cast<server_thread*>(thread)->signal(); };

// While it's held, the sound card may sleep.
void hold(pa_stream* stream, bool on)
{
    if (pa_operation* const begun = pa_stream_cork(stream, on, nullptr, nullptr)) pa_operation_unref(begun);
}

// When the next sample is heard. The library's own answer goes on from what it was told earlier, and is wrong
// by 50 ms and more for some seconds after the stream was held.
std::int64_t next_heard(pa_stream* stream)
{
    const std::int64_t now = platform::clock_ns();
    const pa_timing_info* const told = pa_stream_get_timing_info(stream);
    if (!told) return now;
    const std::int64_t waiting = (told->write_index - told->read_index) / output_frame_bytes;
    const auto in_card = static_cast<std::int64_t>(told->sink_usec);
    const auto since = static_cast<std::int64_t>(pa_timeval_age(&told->timestamp));
    return now + waiting * 1'000'000 / 48 + (in_card - since) * 1000;
}

void play(pa_stream* stream, std::size_t bytes, void*)
{
    void* out = nullptr;
    if (pa_stream_begin_write(stream, &out, &bytes) < 0) return;
    const bool has_more =
        take_sound(next_heard(stream), {static_cast<std::int16_t*>(out), bytes / sizeof(std::int16_t)});
    pa_stream_write(stream, out, bytes, nullptr, 0, PA_SEEK_RELATIVE);
    if (!has_more) hold(stream, true);
}

class server_stream final : public sound_device
{
  public:
    ~server_stream() override;
    bool open();
    bool is_lost() override;
    void wake() override;

  private:
    server_thread thread_;
    pa_context* context_ = nullptr;
    pa_stream* stream_ = nullptr;
};

server_stream::~server_stream()
{
    const std::lock_guard lock(thread_);
    if (stream_) {
        pa_stream_disconnect(stream_);
        pa_stream_unref(stream_);
    }
    if (context_) {
        pa_context_disconnect(context_);
        pa_context_unref(context_);
    }
}

bool server_stream::open()
{
    constexpr const char* name = "Zantor Player"; // in the desktop's volume control
    const std::lock_guard lock(thread_);
    context_ = pa_context_new(thread_.api(), name);
    if (!context_) return false;
    pa_context_set_state_callback(context_, wake_waiting, &thread_);
    pa_context_connect(context_, nullptr, PA_CONTEXT_NOFLAGS, nullptr);
    while (PA_CONTEXT_IS_GOOD(pa_context_get_state(context_)) &&
           pa_context_get_state(context_) != PA_CONTEXT_READY)
        thread_.wait();

    constexpr pa_sample_spec format{PA_SAMPLE_S16LE, output_wave_format.rate, 2};
    stream_ = pa_stream_new(context_, name, &format, nullptr);
    if (!stream_) return false;
    pa_stream_set_state_callback(stream_, wake_waiting, &thread_);
    pa_stream_set_write_callback(stream_, play, nullptr);
    // With less ahead, a busy machine makes it click; with more, each pause and jump is heard later. Of what
    // it has taken last PipeWire doesn't tell, so it shall take little at a time.
    constexpr std::uint32_t ahead = output_wave_format.rate * 14 / 100 * output_frame_bytes;
    constexpr auto usual = static_cast<std::uint32_t>(-1);
    constexpr pa_buffer_attr buffer{usual, ahead, usual, ahead / 4, usual};
    constexpr auto flags =
        static_cast<pa_stream_flags_t>(PA_STREAM_ADJUST_LATENCY | PA_STREAM_AUTO_TIMING_UPDATE);
    pa_stream_connect_playback(stream_, nullptr, &buffer, flags, nullptr, nullptr);
    while (pa_stream_get_state(stream_) == PA_STREAM_CREATING)
        thread_.wait();
    return pa_stream_get_state(stream_) == PA_STREAM_READY;
}

bool server_stream::is_lost()
{
    const std::lock_guard lock(thread_);
    return pa_stream_get_state(stream_) != PA_STREAM_READY;
}

void server_stream::wake()
{
    const std::lock_guard lock(thread_);
    if (pa_stream_is_corked(stream_) == 1) hold(stream_, false);
}

} // namespace

std::unique_ptr<sound_device> open_sound_server()
{
    auto stream = std::make_unique<server_stream>();
    if (!stream->open()) return nullptr;
    return stream;
}
