#pragma once

#include <sys/resource.h>

// The work of this program's threads, or of the programs that it has run: RUSAGE_SELF or RUSAGE_CHILDREN. It
// tells more than a rate while others use the machine.
inline double processor_milliseconds(int whose)
{
    rusage usage;
    getrusage(whose, &usage);
    const auto ms = [](const timeval& time) {
        return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_usec) / 1e3;
    };
    return ms(usage.ru_utime) + ms(usage.ru_stime);
}
