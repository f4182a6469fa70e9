#include "player/views/shown_moment.h"

#include "player/media/awaited_frame.h"
#include "player/media/preload.h"
#include "player/views/frame_plan.h"

#include <algorithm>

namespace views {

namespace {

void start_reading(const jiv::state& document, const std::shared_ptr<awaited_frame>& frame)
{
    if (frame->arrived) return;
    if (const track_info* const layer = document.layer_by_id(frame->layer_id)) layer->start_reading(frame);
}

void take(jiv::state& document, const awaited_frame& frame)
{
    if (track_info* const layer = document.layer_by_id(frame.layer_id)) layer->take_awaited_frame(frame);
}

} // namespace

bool shown_moment::moment::has_arrived() const
{
    return std::all_of(needed.begin(), needed.end(), [](const auto& frame) { return frame->arrived.load(); });
}

bool shown_moment::moment::needs_the_same(const moment& other) const
{
    return std::equal(needed.begin(), needed.end(), other.needed.begin(), other.needed.end(),
                      [](const auto& a, const auto& b) {
                          return a->layer_id == b->layer_id && a->source_frame == b->source_frame &&
                                 a->past_cache == b->past_cache && a->key == b->key;
                      });
}

shown_moment::moment shown_moment::moment_at(jiv::state& document, double time)
{
    const composition_context context = document.context_at(time);
    moment result{time, {}};
    for (const int index : needed_layers(document)) {
        track_info& layer = document.layer_at(index);
        if (const auto frame = layer.await_frame(layer.source_frame_index_at(time), context))
            result.needed.push_back(frame);
    }
    return result;
}

// What has been asked for last and is complete makes all before it old.
void shown_moment::take_arrived(jiv::state& document)
{
    // A layer may show something else meanwhile, and its old frames may never come.
    std::erase_if(asked_for_, [&](const moment& asked) {
        return std::ranges::any_of(asked.needed, [&](const auto& frame) {
            const track_info* const layer = document.layer_by_id(frame->layer_id);
            return !layer || !layer->still_shows(*frame);
        });
    });
    const auto last =
        std::find_if(asked_for_.rbegin(), asked_for_.rend(), [](const moment& m) { return m.has_arrived(); });
    if (last == asked_for_.rend()) return;
    for (const auto& frame : last->needed)
        take(document, *frame);
    shown_ = last->time;
    held_ = std::move(last->needed);
    asked_for_.erase(asked_for_.begin(), last.base());
}

std::optional<double> shown_moment::choose(jiv::state& document)
{
    take_arrived(document);
    moment now = moment_at(document, document.current_position());
    waiting_ = !now.has_arrived();
    if (!waiting_) {
        asked_for_.clear();
        held_ = std::move(now.needed);
        return shown_ = now.time;
    }

    // Each thread can read for another time: whoever looks for a frame sees some of those on the way.
    const bool known = std::any_of(asked_for_.begin(), asked_for_.end(),
                                   [&](const moment& m) { return m.needs_the_same(now); });
    if (!known && std::ssize(asked_for_) < preload_thread_count()) {
        for (const auto& frame : now.needed)
            start_reading(document, frame);
        asked_for_.push_back(std::move(now));
    }

    if (!shown_) return std::nullopt;
    moment before = moment_at(document, *shown_);
    if (!before.has_arrived()) return std::nullopt;
    held_ = std::move(before.needed);
    return shown_;
}

} // namespace views
