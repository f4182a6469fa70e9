#include "platform/named_event.h"

#include <semaphore.h>

#include <string>

namespace platform {

bool signal_event(std::string_view name)
{
    sem_t* event = sem_open(("/" + std::string(name)).c_str(), 0);
    if (event == SEM_FAILED) return false;
    const bool done = sem_post(event) == 0;
    sem_close(event);
    return done;
}

} // namespace platform
