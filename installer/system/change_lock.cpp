#include "installer/system/change_lock.h"

#include "platform/environment.h"
#include "platform/file.h"

#include <cerrno>
#include <chrono>
#include <string>
#include <thread>

namespace {

thread_local int depth = 0;
thread_local platform::file held; // the system gives it back when a program is killed

// For root alone: whoever may open it can also keep everybody waiting.
int openLock(platform::file& file)
{
    const std::string folder = platform::get_environment("ZANTOR_REGISTRY").value_or("/run");
    const std::string path = folder + "/zantor-installer.lock";
    platform::make_directories(folder);
    const int error = file.open(path, platform::open_mode::create_private);
    return error == EEXIST ? file.open(path, platform::open_mode::update) : error;
}

} // namespace

ChangeLock::ChangeLock()
{
    using namespace std::chrono;
    if (depth++ > 0 || openLock(held) != 0) return;
    const auto end = steady_clock::now() + minutes(1);
    while (!held.try_lock(true) && steady_clock::now() < end)
        std::this_thread::sleep_for(milliseconds(5));
}

ChangeLock::~ChangeLock()
{
    if (--depth == 0) held.close();
}
