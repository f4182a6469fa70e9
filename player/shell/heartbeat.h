#pragma once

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

// Something may look different now. Any thread may call this.
void request_repaint();
