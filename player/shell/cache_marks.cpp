#include "player/shell/cache_marks.h"

#include "player/document/state.h"
#include "player/media/frame_cache.h"

#include <atomic>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

namespace {

// A window that isn't painted for hours collects no more than this: asking all layers anew is cheaper then.
constexpr std::size_t most_names = 10'000;

std::mutex mutex;
std::vector<std::string> changed_frames;
std::vector<std::string> forgotten_files;
std::atomic<bool> cleared = false; // may come out of the middle of an allocation: no lock

void notify_frame_uncached(const std::string& name)
{
    const std::lock_guard lock(mutex);
    if (changed_frames.size() < most_names)
        changed_frames.push_back(name);
    else
        cleared = true;
}

void notify_file_forgotten(const std::string& path)
{
    const std::lock_guard lock(mutex);
    forgotten_files.push_back(path);
}

void notify_cache_cleared()
{
    cleared = true;
}

} // namespace

void watch_frame_cache()
{
    cache_notices.frame_changed = notify_frame_uncached;
    cache_notices.file_forgotten = notify_file_forgotten;
    cache_notices.cleared = notify_cache_cleared;
}

bool has_cache_news()
{
    const std::lock_guard lock(mutex);
    return cleared || !changed_frames.empty() || !forgotten_files.empty();
}

void apply_cache_news()
{
    std::vector<std::string> names, files;
    {
        const std::lock_guard lock(mutex);
        names.swap(changed_frames);
        files.swap(forgotten_files);
    }
    jiv::state& document = jiv::document();
    for (const std::string& path : files)
        document.file_forgotten(path);
    if (cleared.exchange(false)) return document.clear_all_frame_states();
    for (const std::string& name : names)
        document.file_changed(name);
}
