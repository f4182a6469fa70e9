#include "player/media/unreadable_frames.h"

#include <atomic>
#include <map>
#include <mutex>

namespace {

struct known_frames {
    std::mutex mutex;
    std::map<std::string, std::string> faults; // by name
    std::atomic<bool> any = false;
};

// Never destroyed: a thread may come back from a slow disk while the program ends.
known_frames& known = *new known_frames;

} // namespace

void note_unreadable_frame(const std::string& name, const std::string& fault)
{
    const std::lock_guard lock(known.mutex);
    known.faults.insert_or_assign(name, fault);
    known.any = true;
}

void forget_unreadable_frame(const std::string& name)
{
    if (!known.any) return;
    const std::lock_guard lock(known.mutex);
    known.faults.erase(name);
    known.any = !known.faults.empty();
}

bool has_unreadable_frames()
{
    return known.any;
}

bool is_unreadable_frame(const std::string& name)
{
    if (!known.any) return false;
    const std::lock_guard lock(known.mutex);
    return known.faults.contains(name);
}

std::string unreadable_frame_fault(const std::string& name)
{
    const std::lock_guard lock(known.mutex);
    const auto found = known.faults.find(name);
    return found == known.faults.end() ? std::string() : found->second;
}
