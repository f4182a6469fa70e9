#include "installer/system/change_lock.h"

#include "platform/environment.h"

#include <cerrno>
#include <string>
#include <thread>

namespace {

thread_local int depth = 0;
thread_local platform::file held; // the system gives it back when a program is killed

} // namespace

// For root alone: whoever may open it can also keep everybody waiting.
int openLockFile(const char* name, platform::file& file)
{
    const std::string folder = platform::get_environment("ZANTOR_REGISTRY").value_or("/run");
    const std::string path = folder + "/" + name;
    platform::make_directories(folder);
    const int error = file.open(path, platform::open_mode::create_private);
    return error == EEXIST ? file.open(path, platform::open_mode::update) : error;
}

bool waitForLock(platform::file& file, bool exclusive, std::chrono::seconds limit)
{
    using namespace std::chrono;
    const auto end = steady_clock::now() + limit;
    while (!file.try_lock(exclusive)) {
        if (steady_clock::now() >= end) return false;
        std::this_thread::sleep_for(milliseconds(5));
    }
    return true;
}

ChangeLock::ChangeLock()
{
    if (depth++ == 0 && openLockFile("zantor-installer.lock", held) == 0) waitForLock(held, true);
}

ChangeLock::~ChangeLock()
{
    if (--depth == 0) held.close();
}
