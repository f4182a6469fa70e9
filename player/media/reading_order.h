#pragma once

#include <cstdint>
#include <deque>
#include <list>
#include <memory>
#include <string>

struct frame_request;
struct layer_record;

// The one place that decides what is read next, for all layers, and what leaves memory for it. The preload
// threads ask; a lock of theirs guards this.
//
// - Frames that the window waits for come first, then those that will be shown, in the order in which layers
//   asked for them.
// - Frames are read ahead as long as there is room below the limit that the user has set. For those that
//   playing comes to, others make room: the ones used longest ago, but none that is shown sooner.
// - A disk that hangs costs a few threads, and only layers that read from there wait for it.
class reading_order
{
  public:
    // Timeline frames ahead of playing, or whatever a user wants to have in memory.
    struct range {
        std::shared_ptr<const layer_record> layer;
        std::int64_t next = 0; // source frames
        std::int64_t end = 0;
        std::int32_t step = 1;
        std::uint64_t makes_go = 0; // frames last used before this moment of frame_use_time()
        bool in_hand = false;       // by one thread at a time
    };
    // What a thread does. A reader may bring further frames into the cache on the way: those are found there
    // when it is their turn.
    struct task {
        std::shared_ptr<const layer_record> layer;
        std::shared_ptr<frame_request> request; // null for a frame ahead
        bool is_look = false;                   // the request only asks whether a file has changed
        std::int32_t frame = 0;
        std::string folder;
        std::int64_t since = 0; // it waits, or is in hand
        std::shared_ptr<range> from;
    };
    using place = std::list<task>::iterator;

    void add(task request);
    void add(range ahead);

    // Takes the next task into hand, until done(). False when there is none that may begin now.
    bool next(place& taken);
    // Whether the thread may go on with a frame ahead. Called without the lock, as frames may have to go.
    static bool make_room(const task& ahead, std::int64_t bytes);
    // The bytes that a frame ahead needs, with those that are on their way.
    std::int64_t bytes_ahead() const;
    // `bytes` is the size of a frame that was read ahead; 0 for others.
    void done(place finished, std::int64_t bytes);

    // Takes out the ranges that fit, to be let go without the lock: the last to hold a layer closes its
    // files.
    template <class Fits>
    std::list<std::shared_ptr<range>> remove(Fits fits)
    {
        std::list<std::shared_ptr<range>> gone;
        for (auto at = ranges_.begin(); at != ranges_.end();) {
            const auto next = std::next(at);
            if (fits(*(*at)->layer)) gone.splice(gone.end(), ranges_, at);
            at = next;
        }
        return gone;
    }

    // Nothing is left to read ahead, except where a disk hangs.
    bool is_idle() const;
    // Nothing waits for a thread.
    bool is_empty() const { return requests_.empty() && ranges_.empty(); }
    // How long the window has waited for a frame that a further thread could read, in milliseconds.
    std::int64_t longest_wait() const;
    int hanging_threads() const;

  private:
    bool may_begin(const std::string& folder) const;

    std::deque<task> requests_;
    std::list<std::shared_ptr<range>> ranges_;
    std::list<task> in_hand_;
    std::int64_t frame_bytes_ = 0; // of the last one read ahead
};
