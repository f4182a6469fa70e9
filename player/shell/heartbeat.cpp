#include "player/shell/heartbeat.h"

#include "platform/system.h"
#include "player/document/shell_services.h"
#include "player/document/state.h"
#include "player/media/awaited_frame.h"
#include "player/media/frame_cache.h"
#include "player/media/preload.h"
#include "player/movies/audio_output.h"
#include "player/shell/cache_marks.h"
#include "player/shell/main_window.h"
#include "player/shell/view.h"
#include "player/shell/window_areas.h"
#include "player/widgets/handlers.h"

#include <QBasicTimer>
#include <QCoreApplication>
#include <QTimerEvent>

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <list>
#include <mutex>
#include <utility>

namespace {

// Milliseconds between two beats while nothing happens. The window is in somebody's view, or it isn't.
constexpr int resting = 100;
constexpr int idle = 250;
// Some things change without anybody's doing, such as files that are watched.
constexpr int refresh = 1000;
// A window that is looked at keeps its frames while nothing moves. But a render beside it may need more and
// more memory, and without any the system ends one of the two: so much is left free, in percent.
constexpr int spared = 10;

std::int64_t frame_ns(const jiv::state& document)
{
    return 100'000'000'000 / document.fpcs();
}

class beating : public QObject
{
  public:
    beating() { timer_.start(0, this); }

  private:
    void timerEvent(QTimerEvent*) override { beat(); }
    void customEvent(QEvent*) override { beat(); }
    void beat();
    bool play(std::int64_t now);
    void open_sound();
    void push_sound();
    bool is_time_held() const;
    int time_to_next_frame(std::int64_t now) const;

    QBasicTimer timer_;
    std::int64_t last_beat_ = platform::clock_ms();
    std::int64_t last_play_ = platform::clock_ns(); // the moment to which the document's time belongs
    bool is_audible_ = false;
    bool is_playing_ = false;
    bool is_heard_ = false;
    std::int64_t next_refresh_ = 0;
};

class job
{
  public:
    explicit job(std::function<bool()> step) : step_(std::move(step)) {}

    // Returns whether there is more to do.
    bool run()
    {
        if (at_work_) return false; // the heart goes on under a dialog that it has opened
        const struct working {
            explicit working(bool& on) : on_(on) { on_ = true; }
            ~working() { on_ = false; }
            bool& on_;
        } now(at_work_);
        return step_();
    }

  private:
    std::function<bool()> step_;
    bool at_work_ = false;
};
std::list<job> jobs;

bool run_jobs()
{
    bool more = false;
    for (job& one : jobs)
        more |= one.run();
    return more;
}

std::atomic<bool> woken = false;
std::atomic<bool> repaint_requested = false;
std::mutex target_mutex; // for threads that ask while the window closes
beating* target = nullptr;

bool is_user_holding_time()
{
    return ui_drag_in_progress() || ui::has_focus();
}

// Where every frame is to be seen, time stands still until the next one can be shown.
bool beating::is_time_held() const
{
    const jiv::state& document = jiv::document();
    return document.playing() && !document.can_drop_frames_ && !document.plays_sound() &&
           areas().preview.is_waiting();
}

// Returns whether another frame has its turn.
bool beating::play(std::int64_t now)
{
    if (is_time_held()) return false;
    jiv::state& document = jiv::document();
    const std::int64_t frame = frame_ns(document);
    std::int64_t elapsed = now - last_play_;
    last_play_ = now;
    if (!document.playing()) return false;
    if (document.plays_sound()) {
        // Time moves by whole samples, so that each second goes on exactly where the last one was.
        constexpr std::int64_t three_samples = 62'500;
        const std::int64_t rest = elapsed % three_samples;
        last_play_ -= rest;
        elapsed -= rest;
    } else if (!document.can_drop_frames_ && elapsed > frame) {
        // A beat that comes late shows one frame all the same. The next one comes earlier for it.
        last_play_ -= std::min(elapsed - frame, frame);
        elapsed = frame;
    }
    const double before = std::floor(document.current_position());
    document.advance_playback(static_cast<double>(elapsed) / 1e9, is_user_holding_time());
    return std::floor(document.current_position()) != before;
}

// When there is something to be heard that wasn't before. Who switches the sound off later wants silence.
void beating::open_sound()
{
    const bool was_audible = std::exchange(is_audible_, jiv::document().has_audible_audio());
    if (is_audible_ && !was_audible) audio_output_open();
    const bool was_playing = std::exchange(is_playing_, jiv::document().playing());
    if (is_audible_ && is_playing_ && !was_playing) audio_output_begin();
}

// Once more when the sound ends, with silence.
void beating::push_sound()
{
    const jiv::state& document = jiv::document();
    const bool is_heard = document.plays_sound() && !is_user_holding_time();
    if (!is_heard && !is_heard_) return;
    is_heard_ = is_heard;
    if (is_heard) audio_output_renew();
    static std::array<std::int16_t, audio_output_samples> samples;
    if (is_heard)
        document.mix_sound_ahead(samples);
    else
        samples.fill(0);
    audio_output_push(last_play_, samples);
}

// In milliseconds.
int beating::time_to_next_frame(std::int64_t now) const
{
    if (is_time_held()) return resting; // its arrival is a beat of its own
    const jiv::state& document = jiv::document();
    const double part = document.time() - std::floor(document.time());
    const double left =
        (document.playing_forward() ? 1 - part : part) * static_cast<double>(frame_ns(document));
    return std::clamp(static_cast<int>(std::ceil((left - static_cast<double>(now - last_play_)) / 1e6)), 0,
                      resting);
}

void beating::beat()
{
    timer_.start(resting, this); // the heart goes on, also when something below throws
    woken = false;
    const bool at_work = run_jobs();
    const std::int64_t now = platform::clock_ms();
    const int elapsed = static_cast<int>(std::min<std::int64_t>(now - last_beat_, 60'000));
    last_beat_ = now;
    bool paint = repaint_requested.exchange(false);

    paint |= advance_hint_clock(elapsed);
    paint |= play(platform::clock_ns());
    open_sound();
    push_sound();
    // Drags remember where they began, and frames that arrive may move everything.
    if (!ui_drag_in_progress()) paint |= jiv::document().rescan_sequences();
    paint |= has_cache_news();
    set_preload_cache_resolution(jiv::document().cache_resolution());

    int wait = resting;
    if (at_work) {
        wait = 0;
    } else if (jiv::document().playing()) {
        wait = time_to_next_frame(platform::clock_ns());
    } else if (!main_window_is_active()) {
        trim_frame_cache_idle();
        wait = idle;
    } else {
        trim_frame_cache(spared);
    }
    // A drag may go on without the pointer's moving, and rows show how much of a sound has been loaded.
    paint |= ui_drag_in_progress() || areas().tracks.is_loading_sound() || now >= next_refresh_;
    if (paint) {
        next_refresh_ = now + refresh;
        repaint_view();
    }
    timer_.start(wait, Qt::PreciseTimer, this);
}

} // namespace

heartbeat::heartbeat()
{
    jiv::shell.open_sound = audio_output_open;
    awaited_frame_arrived = request_repaint;
    window_fetches_results = true;
    const std::lock_guard lock(target_mutex);
    target = new beating;
}

heartbeat::~heartbeat()
{
    jiv::shell.open_sound = [] {};
    audio_output_close();
    const std::lock_guard lock(target_mutex);
    delete target;
    target = nullptr;
}

void add_heartbeat_job(std::function<bool()> step)
{
    jobs.emplace_back(std::move(step));
}

void request_repaint()
{
    repaint_requested = true;
    wake();
}

void wake()
{
    if (woken.exchange(true)) return;
    const std::lock_guard lock(target_mutex);
    if (target) QCoreApplication::postEvent(target, new QEvent(QEvent::User));
}
