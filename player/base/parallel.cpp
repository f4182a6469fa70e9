/*
 * Counts on each thread the guards alive there, so that nested ones add up, and lets only threads
 * from outside an existing pool split their work.
 */
#include "player/base/parallel.h"

TUtils::ThreadManager* global_thread_manager = nullptr;

static thread_local int in_place = 0;

loops_in_place::loops_in_place()
{
    in_place++;
}

loops_in_place::~loops_in_place()
{
    in_place--;
}

bool can_run_parallel()
{
    return in_place == 0 && global_thread_manager && global_thread_manager->getCurrentThreadIndex() < 0;
}
