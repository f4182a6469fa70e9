#pragma once

#include "player/base/command_messages.h"
#include "player/base/parallel.h"

#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <utility>

// A save on its way: several frames are made at once, by the threads of the pool, and told of in their order.
// A frame that can't be saved is left out and the others go on. What goes wrong is reported, as commands do
// it.
class save_job
{
  public:
    virtual ~save_job() = default;

    // Saves everything, from this thread. False unless all of it is there.
    bool run() { return run_with(global_thread_manager); }
    // On threads that let the window go first. There will be news; then jiv::shell.wake() is called.
    static void start(const std::shared_ptr<save_job>& job);
    // For the program's end: gives up what is still being saved. False when that takes too long.
    static bool stop_all();

    // --- For the window that shows how far it is

    struct news {
        std::u16string text;   // what is being saved
        std::u16string detail; // what went wrong last
        int percent = 0;
        bool ended = false;
        int frames = 0;
        int lost = 0;
        std::string messages; // the first ones of all that has been reported
    };
    news latest() const;
    void pause(bool on);
    void abort(); // doesn't wait; what is done so far is removed soon

  protected:
    struct extent {
        int frames = 0;
        std::int64_t bytes_per_frame = 0; // of memory, while a frame is on its way
    };
    // Thrown for a picture or a sound that there isn't. Why has been reported by then, where it is known.
    struct failed {
    };

    explicit save_job(std::string path) : path_(std::move(path)) {}
    const std::string& path() const { return path_; }
    void show_text(std::u16string text);
    bool may_go_on(); // waits while the save rests; false when it has been given up
    TUtils::ThreadManager* threads() const { return threads_; } // for what goes on beside the save

    // These run on the save's own thread. What begin() and finish() throw ends the save.
    virtual extent begin() = 0;
    virtual void finish() = 0;
    virtual void release() noexcept = 0; // the last thing, whether the save was finished or not

    // While a frame is on its way it has a place of its own; frames that come later get the same place again.
    virtual void set_places(int count) = 0;
    virtual void start_frame(int /*place*/, int /*frame*/) {} // on the save's own thread, in order
    virtual void make_frame(int place, int frame) = 0;        // on any thread, for several frames at once
    virtual void take_frame(int /*place*/, int /*frame*/) {}  // as the first; what it throws ends the save

    virtual std::string frame_name(int frame) const = 0; // the file that failures are about
    virtual std::u16string frame_text(int frame) const = 0;
    virtual std::u16string frame_problem(int frame, const std::u16string& reason) const = 0;

  private:
    struct frame_place;
    bool run_with(TUtils::ThreadManager* threads);
    template <class Work>
    bool attempt(Work work);
    bool save_frames(const extent& all);
    void show_frame(int frame, int frames);
    void start_place(frame_place& place, int frame);
    bool end_place(frame_place& place);
    void report(const message_lines& messages);

    const std::string path_;
    TUtils::ThreadManager* threads_ = nullptr;
    mutable std::mutex mutex_; // guards what follows
    std::condition_variable changed_;
    news news_;
    bool paused_ = false;
    bool aborted_ = false;
};
