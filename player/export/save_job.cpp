#include "player/export/save_job.h"

#include "platform/thread.h"
#include "player/base/command_messages.h"
#include "player/base/memory_load.h"
#include "player/base/parallel.h"
#include "player/base/text.h"
#include "player/document/shell_services.h"
#include "player/export/pool_task.h"
#include "player/media/frame_cache.h"

#include <algorithm>
#include <chrono>
#include <list>
#include <new>
#include <thread>
#include <vector>

namespace {

// The saves that have threads of their own. Never destroyed: one may come back from a slow disk while the
// program ends.
struct running_saves {
    std::mutex mutex;
    std::condition_variable ended;
    std::list<std::shared_ptr<save_job>> jobs;
    int count = 0; // also those that are on their way out
};
running_saves& running = *new running_saves;

// Whoever works in the window shall notice nothing. They are never ended: at the program's end they are idle.
TUtils::ThreadManager* background_threads()
{
    static TUtils::ThreadManager* const threads = [] {
        TUtils::ThreadManager* const made = TUtils::createThreadManager();
        if (made) made->setPriority(1);
        return made;
    }();
    return threads;
}

std::u16string describe_current_exception()
{
    try {
        throw;
    } catch (const io::exception& error) {
        return utf8_to_wide(error.message());
    } catch (const std::bad_alloc&) {
        return u"Out of memory";
    } catch (const std::exception& error) {
        return utf8_to_wide(error.what());
    }
}

// Frames that are kept for playing make room.
void trim_cache()
{
    trim_frame_cache(20);
}

// One more than there are threads, as the oldest is waited for while the others go on.
int frames_at_once(std::int64_t bytes_per_frame)
{
    trim_cache();
    constexpr int most_memory = 90; // percent of the machine's
    const std::int64_t fit = memory_room(most_memory) / std::max<std::int64_t>(bytes_per_frame, 1);
    return static_cast<int>(std::clamp<std::int64_t>(fit, 1, TUtils::getNumThreads() + 1));
}

} // namespace

struct save_job::frame_place {
    save_job* job = nullptr;
    int index = 0;
    int frame = 0;
    bool lost = false;
    std::u16string problem;
    message_lines messages;
    pool_task making; // the last member: it ends before the others go

    // Keeps what is said for the frame's turn.
    template <class Work>
    void attempt(Work work)
    {
        const command_messages_kept kept;
        try {
            work();
        } catch (const failed&) {
            lost = true;
            problem = job->frame_problem(frame, {});
            if (kept.lines.empty())
                command_printf("\"%s\": Frame %d is missing\n", job->frame_name(frame).c_str(), frame);
        } catch (...) {
            lost = true;
            problem = job->frame_problem(frame, describe_current_exception());
            report_current_exception(job->frame_name(frame));
        }
        messages.append(kept.lines);
    }
};

// Work on the save's own thread. False when it fails, which has been reported.
template <class Work>
bool save_job::attempt(Work work)
{
    message_lines messages;
    bool done = false;
    {
        const command_messages_kept kept;
        try {
            work();
            done = true;
        } catch (const failed&) {
            if (kept.lines.empty()) command_printf("\"%s\": There is nothing to save\n", path_.c_str());
        } catch (...) {
            report_current_exception(path_);
        }
        messages = kept.lines;
    }
    report(messages);
    return done;
}

void save_job::report(const message_lines& messages)
{
    if (messages.empty()) return;
    report_lines(messages);
    constexpr std::size_t enough = 10000; // for a message box
    const std::lock_guard lock(mutex_);
    if (news_.messages.size() < enough) news_.messages += messages.shown;
}

bool save_job::run_with(TUtils::ThreadManager* threads)
{
    threads_ = threads;
    bool done = false;
    try {
        extent all;
        done = attempt([&] { all = begin(); }) && save_frames(all) && attempt([&] { finish(); });
    } catch (const std::bad_alloc&) {
        attempt([] { throw; });
    }
    release();
    const std::lock_guard lock(mutex_);
    news_.ended = true;
    return done && news_.messages.empty();
}

// False when it ends early.
bool save_job::save_frames(const extent& all)
{
    if (all.frames == 1) threads_ = nullptr; // it has all of them for itself
    std::vector<frame_place> places(
        static_cast<std::size_t>(std::min(frames_at_once(all.bytes_per_frame), std::max(all.frames, 1))));
    for (std::size_t i = 0; i < places.size(); i++) {
        places[i].job = this;
        places[i].index = static_cast<int>(i);
    }
    set_places(static_cast<int>(places.size()));
    const auto place_of = [&](int frame) -> frame_place& {
        return places[static_cast<std::size_t>(frame) % places.size()];
    };
    {
        const std::lock_guard lock(mutex_);
        news_.frames = all.frames;
    }
    bool going = true;
    for (int frame = 0, started = 0; going && frame < all.frames; frame++) {
        for (; started < all.frames && started < frame + std::ssize(places) && (going = may_go_on());
             started++)
            start_place(place_of(started), started);
        if (!going) break;
        show_frame(frame, all.frames);
        going = end_place(place_of(frame)) && may_go_on();
    }
    return going;
}

void save_job::start_place(frame_place& place, int frame)
{
    place.frame = frame;
    place.lost = false;
    place.problem.clear();
    place.messages = {};
    trim_cache();
    place.attempt([&] { start_frame(place.index, frame); });
    if (place.lost) return;
    place.making.start(threads_,
                       [&place] { place.attempt([&] { place.job->make_frame(place.index, place.frame); }); });
}

bool save_job::end_place(frame_place& place)
{
    place.making.wait();
    report(place.messages);
    if (!place.lost) return attempt([&] { take_frame(place.index, place.frame); });
    const std::lock_guard lock(mutex_);
    news_.lost++;
    news_.detail = place.problem;
    return true;
}

void save_job::show_frame(int frame, int frames)
{
    {
        const std::lock_guard lock(mutex_);
        news_.percent = static_cast<int>(std::int64_t{frame} * 100 / frames);
    }
    show_text(frame_text(frame));
}

void save_job::show_text(std::u16string text)
{
    {
        const std::lock_guard lock(mutex_);
        news_.text = std::move(text);
    }
    jiv::shell.wake();
}

bool save_job::may_go_on()
{
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [this] { return !paused_ || aborted_; });
    return !aborted_;
}

save_job::news save_job::latest() const
{
    const std::lock_guard lock(mutex_);
    return news_;
}

void save_job::pause(bool on)
{
    const std::lock_guard lock(mutex_);
    paused_ = on;
    changed_.notify_all();
}

void save_job::abort()
{
    const std::lock_guard lock(mutex_);
    aborted_ = true;
    changed_.notify_all();
}

void save_job::start(const std::shared_ptr<save_job>& job)
{
    const std::lock_guard lock(running.mutex);
    const auto entry = running.jobs.insert(running.jobs.end(), job);
    auto save = [entry, job = std::shared_ptr<save_job>(job)]() mutable {
        platform::name_thread("save");
        job->run_with(background_threads());
        jiv::shell.wake();
        std::unique_lock lock(running.mutex);
        running.jobs.erase(entry);
        lock.unlock();
        job.reset();
        lock.lock();
        running.count--;
        running.ended.notify_all();
    };
    try {
        std::thread(std::move(save)).detach();
        running.count++;
    } catch (...) {
        running.jobs.erase(entry);
        throw;
    }
}

bool save_job::stop_all()
{
    std::unique_lock lock(running.mutex);
    for (const auto& job : running.jobs)
        job->abort();
    return running.ended.wait_for(lock, std::chrono::seconds(4), [] { return running.count == 0; });
}
