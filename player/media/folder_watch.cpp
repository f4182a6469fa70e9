#include "player/media/folder_watch.h"

#include "platform/file.h"
#include "platform/system.h"

folder_watch::folder_watch(std::string folder)
    : folder_(std::move(folder)), modified_(modified()), last_check_(platform::clock_ms())
{
}

bool folder_watch::take_changed()
{
    constexpr std::int64_t interval = 1000;
    const std::int64_t now = platform::clock_ms();
    if (now - last_check_ < interval) return false;
    last_check_ = now;
    const std::int64_t time = modified();
    // A server that is away for a while isn't a folder without files.
    if (time == 0 || time == modified_) return false;
    modified_ = time;
    return true;
}

std::int64_t folder_watch::modified() const
{
    const auto info = platform::examine(folder_);
    return info ? info->modified * 1000000000 + info->modified_ns : 0;
}
