#pragma once

#include "utility/float_mode.h"
#include "utility/thread_manager.h"

#include <atomic>
#include <cstdint>
#include <type_traits>

// The player's one pool of threads. Null before start and after the end: loops then run on the calling
// thread, with the same results.
extern TUtils::ThreadManager* global_thread_manager;

namespace TUtils {

// A loop over 0 .. count - 1 that hands out ranges of indices to whichever thread asks next.
class MultiThreadedFor : public MultiThreaded
{
  public:
    // Returns the stop code, 0 when every index was done. Without a manager the loop runs here, and the
    // thread keeps the floating-point mode of useFastFloats().
    int run(ThreadManager* manager, int count, int threadCount, ProgressCallback* progress,
            int reportProgress);
    int runWorker(std::atomic<int>* stopFlag, std::atomic<int>* processedCount, int threadIndex,
                  int threadCount) override;
    bool oneShareMayDoAll() const override { return true; }

    // Works on the indices begin .. end - 1 and touches no data of others.
    virtual void body(int begin, int end, std::atomic<int>* stopFlag, int threadIndex, int threadCount) = 0;

    // Indices handed out at a time; 0 lets the loop choose by their number and that of the threads.
    int grain = 0;

  private:
    std::atomic<std::int32_t> nextIndex{0};
    std::int32_t count = 0;
};

} // namespace TUtils

// Work below this many pixels isn't worth waking other threads for.
inline constexpr std::int64_t parallel_threshold = 4096;

// True when a loop started here may use other threads: a worker never splits its work again.
bool can_run_parallel();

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
