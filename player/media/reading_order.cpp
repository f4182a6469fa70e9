#include "player/media/reading_order.h"

#include "platform/system.h"
#include "player/base/memory_load.h"
#include "player/base/paths.h"
#include "player/media/awaited_frame.h"
#include "player/media/frame_cache.h"
#include "player/media/layer_record.h"

#include <algorithm>
#include <utility>

namespace {

// From then on, in milliseconds, a disk is taken to hang. Large frames take long, too.
constexpr std::int64_t hangs_after = 2000;
constexpr int most_hanging_in_a_folder = 2;

bool hangs(const reading_order::task& task)
{
    return platform::clock_ms() - task.since > hangs_after;
}

} // namespace

void reading_order::add(task request)
{
    request.folder = path_directory(request.request->key.name);
    request.since = platform::clock_ms();
    requests_.push_back(std::move(request));
}

void reading_order::add(range ahead)
{
    ranges_.push_back(std::make_shared<range>(std::move(ahead)));
}

bool reading_order::may_begin(const std::string& folder) const
{
    return std::ranges::count_if(in_hand_, [&](const task& t) { return t.folder == folder && hangs(t); }) <
           most_hanging_in_a_folder;
}

bool reading_order::next(place& taken)
{
    const auto request =
        std::ranges::find_if(requests_, [&](const task& waiting) { return may_begin(waiting.folder); });
    if (request != requests_.end()) {
        taken = in_hand_.insert(in_hand_.end(), std::move(*request));
        requests_.erase(request);
        taken->since = platform::clock_ms();
        return true;
    }
    for (auto at = ranges_.begin(); at != ranges_.end(); ++at) {
        range& ahead = **at;
        if (ahead.in_hand) continue;
        const auto frame = static_cast<std::int32_t>(ahead.next);
        std::string folder = path_directory(ahead.layer->frame_source_name(frame));
        if (!may_begin(folder)) continue;
        taken = in_hand_.insert(in_hand_.end(), {.layer = ahead.layer,
                                                 .frame = frame,
                                                 .folder = std::move(folder),
                                                 .since = platform::clock_ms(),
                                                 .from = *at});
        ahead.in_hand = true;
        ahead.next += ahead.step;
        if (ahead.next >= ahead.end) ranges_.erase(at);
        return true;
    }
    return false;
}

std::int64_t reading_order::bytes_ahead() const
{
    return frame_bytes_ * std::ranges::count_if(in_hand_, [](const task& t) { return !t.request; });
}

bool reading_order::make_room(const task& ahead, std::int64_t bytes)
{
    // Frames leave when more than the limit is in use. Reading ends a little earlier, or the two would go on
    // for ever.
    const std::int32_t limit = 100 - preload_free_memory_percent();
    const std::int64_t missing = std::max(bytes - memory_room(limit), -memory_room(limit - 1));
    return missing <= 0 || drop_frames_used_before(ahead.from->makes_go, missing);
}

void reading_order::done(place finished, std::int64_t bytes)
{
    if (finished->from) finished->from->in_hand = false;
    if (bytes > 0) frame_bytes_ = bytes;
    in_hand_.erase(finished);
}

bool reading_order::is_idle() const
{
    return std::ranges::none_of(in_hand_, [](const task& t) { return !t.request && !hangs(t); }) &&
           std::ranges::none_of(ranges_, [&](const std::shared_ptr<range>& ahead) {
               const auto frame = static_cast<std::int32_t>(ahead->next);
               return may_begin(path_directory(ahead->layer->frame_source_name(frame)));
           });
}

std::int64_t reading_order::longest_wait() const
{
    const auto first = std::ranges::find_if(
        requests_, [&](const task& waiting) { return !waiting.is_look && may_begin(waiting.folder); });
    return first == requests_.end() ? 0 : platform::clock_ms() - first->since;
}

int reading_order::hanging_threads() const
{
    return static_cast<int>(std::ranges::count_if(in_hand_, hangs));
}
