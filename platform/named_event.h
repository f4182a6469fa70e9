#pragma once

#include <string>
#include <string_view>

namespace platform {

// Tells another program, which made an event of this name and waits for it. False when there is none.
bool signal_event(std::string_view name);

// The other side: an event for another program to signal. It isn't signalled at first, and exists as long as
// this object.
class named_event
{
  public:
    explicit named_event(const std::string& name);
    ~named_event();
    named_event(const named_event&) = delete;
    named_event& operator=(const named_event&) = delete;

    // False when the time is over, and at once when the event couldn't be made.
    bool wait(int milliseconds);

  private:
    std::string name_;
    void* event_ = nullptr;
};

} // namespace platform
