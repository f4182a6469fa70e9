#pragma once

#include "utility/thread_manager.h"

#include <atomic>
#include <cstdint>
#include <functional>

// Something that a thread of a pool does meanwhile; loops in it run in place. What it throws ends the
// program.
class pool_task final : TUtils::ThreadProcedure
{
  public:
    ~pool_task() override { wait(); }

    // Once the last one is done. Without a pool the work is done here, and its loops have all threads.
    void start(TUtils::ThreadManager* pool, std::function<void()> work);
    void wait() const;

  private:
    void run(void*) override;

    std::function<void()> work_;
    std::atomic<std::uint32_t> done_{1};
};
