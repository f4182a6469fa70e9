#include "player/document/moved_frames.h"

#include "player/image/compositing.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

namespace jiv {

namespace {

// The first time of a cycle at which a layer shows a frame.
int time_of(const layer_record& layer, std::int32_t frame)
{
    return math::nearest(std::ceil(static_cast<double>(frame) * layer.length() / layer.frames - 1e-6));
}

bool is_film(const track_info& layer)
{
    return is_image_like(layer.source_type) && !layer.can_cover();
}

// Where the times of the composition are after a film's frames have moved.
class moved_times
{
  public:
    moved_times(const state& document, const layer_record& before, const track_info& film,
                std::span<const std::int32_t> places)
        : document_(document), before_(before), film_(film), places_(places),
          old_end(before.timeline_out_point()),
          new_end(std::max(film.timeline_out_point(), moved(old_end - 1) + 1))
    {
        int next = new_end;
        for (const track_info& layer : document.tracks_) {
            const int in = layer.timeline_in_point();
            if (layer.id == film.id) continue;
            if (in >= old_end)
                next = std::min(next, in);
            else if (is_film(layer) && layer.timeline_out_point() > old_end)
                return; // beside that one the others have their places
        }
        room = new_end - next;
    }

    int moved(int time) const
    {
        if (time >= (room > 0 ? old_end : before_.timeline_end())) return math::sum(time, room);
        const int since = time - before_.begin;
        if (since < 0 || !is_looked_at(time)) return time;
        const int cycle = since / before_.length();
        const int rest = since % before_.length();
        const auto frame = static_cast<std::int32_t>(std::int64_t{rest} * before_.frames / before_.length());
        const int first = time_of(film_, places_[frame]), last = time_of(film_, places_[frame] + 1) - 1;
        return film_.begin + cycle * film_.length() +
               std::min(first + rest - time_of(before_, frame), std::max(first, last));
    }

    // What covers the whole film goes on doing so.
    void move(int& first, int& end) const
    {
        const bool begins_with_it = first <= before_.timeline_in_point() && end >= old_end;
        end = begins_with_it || end > old_end ? std::max(math::sum(end, room), new_end) : moved(end - 1) + 1;
        if (!begins_with_it) first = moved(first);
    }

  private:
    // Of several films that show at a time, people look at the largest, and else at the uppermost.
    bool is_looked_at(int time) const
    {
        std::int32_t shown = film_.id;
        std::int64_t largest = 0;
        for (const track_info& layer : document_.tracks_) {
            const layer_record& then = layer.id == film_.id ? before_ : layer;
            if (!layer.visible || !is_film(layer) || then.source_frame_at(time) < 0) continue;
            const state::size size =
                layer.scaled_size(1, 1, document_.cache_resolution(), document_.caching_disabled());
            const std::int64_t area = std::int64_t{size.width} * size.height;
            if (area > largest) shown = layer.id;
            largest = std::max(largest, area);
        }
        return shown == film_.id;
    }

    const state& document_;
    const layer_record& before_;
    const track_info& film_;
    const std::span<const std::int32_t> places_;

  public:
    int room = 0; // that the film needs in front of what comes behind it
    const int old_end;
    const int new_end;
};

void move_notes(track_info& notes, const moved_times& times)
{
    int in = notes.timeline_in_point(), out = notes.timeline_out_point();
    times.move(in, out);
    if (out <= in) return; // over frames that somebody has listed backwards

    std::vector<std::pair<int, lib::shared_value<img::image>>> canvases;
    int first = in, end = out; // with those that are cut off
    for (const auto& [frame, canvas] : std::exchange(notes.brush_frames, {})) {
        const int time = times.moved(math::nearest(notes.to_timeline(frame)));
        canvases.emplace_back(time, canvas);
        first = std::min(first, time);
        end = std::max(end, time + 1);
    }
    notes.cover(first, end);
    notes.set_in_out_points(in - notes.begin, out - notes.begin);
    for (const auto& [time, canvas] : canvases) {
        lib::shared_value<img::image>& place =
            notes.brush_frames[math::nearest((time - notes.begin) / notes.retime)];
        if (place->width == 0)
            place = canvas;
        else // a slow film's second one for a frame, or for one that was listed twice
            img::composite_image(place.edit(), *canvas, {canvas->attributes[0], canvas->attributes[1]});
    }
}

} // namespace

void follow_moved_frames(state& document, const layer_record& before, const track_info& film,
                         std::span<const std::int32_t> places)
{
    const moved_times times(document, before, film, places);
    const int now = math::truncated(document.tm_t_);
    document.tm_t_ += times.moved(now) - now;
    document.set_timeline_length(std::max(math::sum(document.tm_n_, times.room), times.new_end), true);
    const bool ends_with_film = document.tm_l_ == times.old_end;
    times.move(document.tm_f_, document.tm_l_);
    if (ends_with_film) document.tm_l_ = times.new_end;

    const auto follow = [&](track_info& layer) {
        if (layer.id == film.id) return;
        if (layer.timeline_in_point() >= times.old_end)
            layer.begin = math::sum(layer.begin, times.room);
        else if (layer.can_cover() && layer.loop_count() == 1)
            move_notes(layer, times);
    };
    std::ranges::for_each(document.tracks_, follow);
    std::ranges::for_each(document.deleted_layers(), follow);
    if (document.layer_count() > 1) document.forget_undoable_places();
}

} // namespace jiv
