#pragma once

#include <functional>

// Time passes for the composition and the window while one of these lives. Between two beats the program
// sleeps; it paints when something may have changed.
class heartbeat
{
  public:
    heartbeat();
    ~heartbeat();
    heartbeat(const heartbeat&) = delete;
    heartbeat& operator=(const heartbeat&) = delete;
};

// Work for the interface thread that goes on beside everything else, such as a save that a dialog shows. Each
// beat takes one step of every job; a step returns whether there is more to do now, and the heart doesn't
// rest then. A job that waits for somebody returns false and is called again after wake().
void add_heartbeat_job(std::function<bool()> step);

// Any thread may call these. The next beat comes at once.
void wake();
void request_repaint(); // something may look different now
