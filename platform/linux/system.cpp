#include "platform/system.h"

#include <fcntl.h>
#include <sched.h>
#include <unistd.h>

#include <chrono>
#include <clocale>
#include <csignal>
#include <cstring>
#include <thread>

namespace platform {

int processor_count()
{
    cpu_set_t allowed[8]; // 8192 processors
    if (sched_getaffinity(0, sizeof allowed, allowed) != 0) return 1;
    return CPU_COUNT_S(sizeof allowed, allowed);
}

std::int64_t clock_ns()
{
    return std::chrono::steady_clock::now().time_since_epoch() / std::chrono::nanoseconds(1);
}

void sleep_ms(std::int64_t milliseconds)
{
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

std::tm local_time()
{
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    return local;
}

std::string error_text(int error)
{
    const char* text = strerrordesc_np(error); // never translated
    return text ? text : "Unknown error " + std::to_string(error);
}

void prepare_process()
{
    std::signal(SIGPIPE, SIG_IGN);
    // Started without standard streams, the first files we open would take their numbers, and whatever is
    // printed would end up in them.
    int null;
    do {
        null = open("/dev/null", O_RDWR);
    } while (null >= 0 && null <= 2);
    if (null > 2) close(null);
}

void use_point_in_numbers()
{
    std::setlocale(LC_NUMERIC, "C");
}

} // namespace platform
