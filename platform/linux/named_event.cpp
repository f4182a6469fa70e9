#include "platform/named_event.h"

#include <fcntl.h>
#include <semaphore.h>

#include <cerrno>
#include <ctime>

namespace platform {

bool signal_event(std::string_view name)
{
    sem_t* event = sem_open(("/" + std::string(name)).c_str(), 0);
    if (event == SEM_FAILED) return false;
    const bool done = sem_post(event) == 0;
    sem_close(event);
    return done;
}

named_event::named_event(const std::string& name) : name_("/" + name)
{
    sem_t* event = sem_open(name_.c_str(), O_CREAT, 0600, 0);
    if (event == SEM_FAILED) return;
    while (sem_trywait(event) == 0) {
    } // one that a program left behind when it was ended
    event_ = event;
}

named_event::~named_event()
{
    if (!event_) return;
    sem_close(static_cast<sem_t*>(event_));
    sem_unlink(name_.c_str());
}

bool named_event::wait(int milliseconds)
{
    if (!event_) return false;
    timespec end;
    clock_gettime(CLOCK_REALTIME, &end);
    end.tv_sec += milliseconds / 1000;
    end.tv_nsec += milliseconds % 1000 * 1000000L;
    if (end.tv_nsec >= 1000000000L) {
        end.tv_nsec -= 1000000000L;
        ++end.tv_sec;
    }
    int result = 0;
    while ((result = sem_timedwait(static_cast<sem_t*>(event_), &end)) != 0 && errno == EINTR) {
    }
    return result == 0;
}

} // namespace platform
