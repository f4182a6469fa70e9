#include "player/export/pool_task.h"

#include "platform/thread.h"
#include "player/base/parallel.h"

#include <utility>

void pool_task::start(TUtils::ThreadManager* pool, std::function<void()> work)
{
    work_ = std::move(work);
    done_ = 0;
    if (pool && pool->startProcedure(this, nullptr) == 0) return;
    work_();
    done_ = 1;
}

void pool_task::run(void*)
{
    {
        const loops_in_place alone;
        work_();
    }
    done_ = 1;
    platform::wake_all(&done_);
}

void pool_task::wait() const
{
    while (done_ == 0)
        platform::wait_on(done_, 0);
}
