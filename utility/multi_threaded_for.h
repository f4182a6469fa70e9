#pragma once

#include "utility/thread_manager.h"

#include <atomic>
#include <cstdint>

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
