#pragma once

#include "utility/float_mode.h"
#include "utility/multi_threaded_for.h"

#include <atomic>
#include <cstdint>
#include <type_traits>

// The player's one pool of threads. Null before start and after the end: loops then run on the calling
// thread, with the same results.
extern TUtils::ThreadManager* global_thread_manager;

// Work below this many pixels isn't worth waking other threads for.
inline constexpr std::int64_t parallel_threshold = 4096;

// True when a loop started here may use other threads: a worker never splits its work again.
bool can_run_parallel();

// The same for a thread that isn't one of the pool, while one of these lives on it.
class loops_in_place
{
  public:
    loops_in_place();
    ~loops_in_place();
    loops_in_place(const loops_in_place&) = delete;
    loops_in_place& operator=(const loops_in_place&) = delete;
};

// Calls body(begin, end) for ranges that together cover 0 .. count - 1: on all threads when `work` (pixels,
// say) is worth it, else once on this one. An exception in a body reaches the caller.
template <class Body>
void parallel_ranges(int count, std::int64_t work, Body&& body, int grain = 0)
{
    if (count <= 0) return;
    if (count == 1 || work < parallel_threshold || !can_run_parallel()) {
        const TUtils::FastFloatScope floats; // as on the pool's threads: the same results here and there
        body(0, count);
        return;
    }
    struct job final : TUtils::MultiThreadedFor {
        explicit job(std::remove_reference_t<Body>& f) : call(f) {}
        void body(int begin, int end, std::atomic<int>*, int, int) override { call(begin, end); }
        std::remove_reference_t<Body>& call;
    } loop(body);
    loop.grain = grain;
    loop.run(global_thread_manager, count, 0, nullptr, 1);
}
