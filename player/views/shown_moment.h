#pragma once

#include "player/document/state.h"

#include <memory>
#include <optional>
#include <vector>

struct awaited_frame;

namespace views {

// The window never waits for a disk. While frames of the current time are on their way into memory, the
// preview goes on showing a time whose frames are all there.
class shown_moment
{
  public:
    // The time to show now; none when no time is complete, and what is shown has to stay.
    std::optional<double> choose(jiv::state& document);
    // Whether the current time wasn't complete when it was last asked for.
    bool is_waiting() const { return waiting_; }

  private:
    using frames = std::vector<std::shared_ptr<awaited_frame>>;
    struct moment {
        double time = 0;
        frames needed;
        bool has_arrived() const;
        bool needs_the_same(const moment& other) const;
    };
    moment moment_at(jiv::state& document, double time);
    void take_arrived(jiv::state& document);

    std::vector<moment> asked_for_; // the oldest first
    std::optional<double> shown_;
    frames held_;         // what the preview is about to show
    bool waiting_ = true; // for its first time, too: playback isn't to leave before that is seen
};

} // namespace views
