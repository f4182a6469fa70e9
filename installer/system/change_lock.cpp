#include "installer/system/change_lock.h"

#include "platform/environment.h"

#include <cerrno>
#include <chrono>
#include <string>
#include <thread>

namespace {

thread_local int depth = 0;
thread_local platform::file held; // the system gives it back when a program is killed

// Whoever gets the lock leaves the time in its file. So others see whether it's still the same one who has
// it.
void leaveMark()
{
    const std::string now = std::to_string(std::chrono::steady_clock::now().time_since_epoch().count());
    held.write_at(0, now.data(), std::ssize(now));
}

std::string readMark()
{
    std::string mark;
    held.read_whole(mark);
    return mark;
}

// For whom this run has waited in vain. Programs that it starts know it, too.
constexpr const char* stuckHolder = "ZANTOR_STUCK_INSTALLER";

} // namespace

std::function<void(const char* text)> tellOfWaiting;

// For root alone: whoever may open it can also keep everybody waiting.
int openLockFile(const char* name, platform::file& file)
{
    const std::string folder = platform::get_environment("ZANTOR_REGISTRY").value_or("/run");
    const std::string path = folder + "/" + name;
    platform::make_directories(folder);
    const int error = file.open(path, platform::open_mode::create_private);
    return error == EEXIST ? file.open(path, platform::open_mode::update) : error;
}

bool waitForLock(platform::file& file, bool exclusive, const char* reason)
{
    using namespace std::chrono;
    const auto tryFor = [&](seconds limit) {
        const auto end = steady_clock::now() + limit;
        while (!file.try_lock(exclusive)) {
            if (steady_clock::now() >= end) return false;
            std::this_thread::sleep_for(milliseconds(5));
        }
        return true;
    };
    if (tryFor(seconds(5))) return true; // most are done by then
    if (tellOfWaiting)
        tellOfWaiting((std::string(reason) + " This waits for its end, for up to a minute.").c_str());
    return tryFor(minutes(1));
}

ChangeLock::ChangeLock()
{
    if (depth++ > 0 || openLockFile("zantor-installer.lock", held) != 0) return;
    const bool isStuck = platform::get_environment(stuckHolder) == readMark();
    if (isStuck ? held.try_lock(true)
                : waitForLock(held, true, "Another installer changes what products share."))
        leaveMark();
    else
        platform::override_environment(stuckHolder, readMark());
}

ChangeLock::~ChangeLock()
{
    if (--depth == 0) held.close();
}
