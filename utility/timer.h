#pragma once

#include "platform/system.h"

namespace TUtils {

// A stopwatch that starts when it is made.
class Timer
{
  public:
    enum Unit { milliseconds = 1, microseconds, nanoseconds };

    std::int64_t elapsed(Unit unit) const
    {
        const std::int64_t passed = platform::clock_ns() - start_;
        switch (unit) {
        case milliseconds:
            return passed / 1000000;
        case microseconds:
            return passed / 1000;
        case nanoseconds:
            return passed;
        }
        return 0;
    }

  private:
    std::int64_t start_ = platform::clock_ns();
};

} // namespace TUtils
