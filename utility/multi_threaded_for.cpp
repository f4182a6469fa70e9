/*
 * Shares out a loop through one atomic counter: run resets it and starts the workers, by the
 * manager or on the calling thread, and each runWorker takes ranges until none are left or the
 * stop flag is set.
 */
#include "utility/multi_threaded_for.h"

#include "utility/float_mode.h"

#include <algorithm>

namespace TUtils {

int MultiThreadedFor::run(ThreadManager* manager, int total, int threadCount, ProgressCallback* progress,
                          int reportProgress)
{
    count = total;
    nextIndex.store(0);
    if (manager) return manager->run(threadCount, this, progress, reportProgress);
    useFastFloats();
    std::atomic<int> stop{0};
    std::atomic<int> processed{0};
    return runWorker(&stop, &processed, 0, 1);
}

int MultiThreadedFor::runWorker(std::atomic<int>* stopFlag, std::atomic<int>* processedCount, int threadIndex,
                                int threadCount)
{
    // Eight ranges for each thread even out rows that take longer than others.
    const int step = grain > 0 ? grain : std::max(1, count / (std::max(1, threadCount) * 8));
    while (*stopFlag == 0) {
        const int begin = nextIndex.fetch_add(step);
        // Each worker's last request pushes the counter further past count, so it may even wrap to
        // a negative number.
        if (begin >= count || begin < 0) break;
        const int end = std::min(count, begin + step);
        body(begin, end, stopFlag, threadIndex, threadCount);
        processedCount->fetch_add(end - begin, std::memory_order_relaxed);
    }
    return *stopFlag;
}

} // namespace TUtils
