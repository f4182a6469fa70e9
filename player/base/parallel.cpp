#include "player/base/parallel.h"

TUtils::ThreadManager* global_thread_manager = nullptr;

bool can_run_parallel()
{
    return global_thread_manager && global_thread_manager->getCurrentThreadIndex() < 0;
}
