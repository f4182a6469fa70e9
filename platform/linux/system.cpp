#include "platform/system.h"

#include "platform/unfinished_file.h"

#include <fcntl.h>
#include <malloc.h>
#include <sched.h>
#include <unistd.h>

#include <cerrno>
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
    // Otherwise every thread gets a heap of its own, up to eight for each processor, and each takes 64 MB of
    // address space.
    mallopt(M_ARENA_MAX, 8);
    std::signal(SIGPIPE, SIG_IGN);
    std::signal(SIGXFSZ, SIG_IGN);
    remove_unfinished_files_at_termination();
    // Started without standard streams, the first files we open would take their numbers, and whatever is
    // printed would end up in them.
    int null;
    do {
        null = open("/dev/null", O_RDWR);
    } while (null >= 0 && null <= 2);
    if (null > 2) close(null);
}

bool is_administrator()
{
    return geteuid() == 0;
}

int watch_for_termination()
{
    static int ends[2] = {-1, -1};
    if (ends[0] < 0 && pipe2(ends, O_CLOEXEC | O_NONBLOCK) != 0) return -1;
    for (const int signal : {SIGINT, SIGTERM, SIGHUP}) {
        struct sigaction action = {}, old = {};
        action.sa_flags = SA_RESTART | SA_RESETHAND;
        action.sa_handler = [](int) {
            const int error = errno;
            if (write(ends[1], "", 1) < 0) errno = error;
        };
        // Whoever started us with nohup wants us to go on.
        sigaction(signal, nullptr, &old);
        if (old.sa_handler != SIG_IGN) sigaction(signal, &action, nullptr);
    }
    return ends[0];
}

void call_on_termination(void (*handler)())
{
    sigset_t signals;
    sigemptyset(&signals);
    for (const int signal : {SIGINT, SIGTERM, SIGHUP}) {
        struct sigaction now = {};
        sigaction(signal, nullptr, &now);
        if (now.sa_handler != SIG_IGN) sigaddset(&signals, signal);
    }
    pthread_sigmask(SIG_BLOCK, &signals, nullptr); // the threads to come inherit it
    std::thread([signals, handler] {
        for (int signal = 0;;)
            if (sigwait(&signals, &signal) == 0) handler();
    }).detach();
}

void use_point_in_numbers()
{
    std::setlocale(LC_NUMERIC, "C");
}

} // namespace platform
