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

// A film whose frames have moved, and where the composition's other times go with them.
struct moved_film {
    const state& document;
    const layer_record& before;
    const track_info& now;
    std::span<const std::int32_t> places;

    const int old_end = before.timeline_out_point();
    const int new_end = std::max(now.timeline_out_point(), time_of_same_frame(old_end - 1) + 1);
    const int room = is_followed() ? new_end - old_end : 0; // that all behind the film makes for it

    // Each time goes with the film that people see there.
    int new_time(int time) const
    {
        const track_info* const film = film_at(time);
        if (film == &now) return time_of_same_frame(time);
        const bool is_behind = (film ? film->timeline_in_point() : time) >= old_end;
        return is_behind ? math::sum(time, room) : time;
    }

    // What covers the film to its end goes on doing so.
    int new_out_point(int out) const
    {
        return out < old_end ? new_time(out - 1) + 1 : std::max(math::sum(out, room), new_end);
    }

    int time_of_same_frame(int time) const
    {
        const std::int32_t frame = before.source_frame_index_at(time);
        const int cycle = (time - before.begin) / before.length();
        const int first = time_of(now, places[frame]);
        const int last = time_of(now, places[frame] + 1) - 1; // a slow film shows it several times
        const int offset = (time - before.begin) % before.length() - time_of(before, frame);
        return now.begin + cycle * now.length() + std::min(first + offset, last);
    }

    // The largest one that is visible, and else the uppermost; null without any.
    const track_info* film_at(int time) const
    {
        const track_info* film = before.source_frame_at(time) < 0 ? nullptr : &now;
        std::int64_t largest = 0;
        for (const track_info& layer : document.tracks_) {
            const layer_record& then = &layer == &now ? before : layer;
            if (!layer.visible || !is_image_like(layer.source_type) || layer.can_cover() ||
                then.source_frame_at(time) < 0)
                continue;
            const state::size size =
                layer.scaled_size(1, 1, document.cache_resolution(), document.caching_disabled());
            const std::int64_t area = std::int64_t{size.width} * size.height;
            if (area > largest) film = &layer;
            largest = std::max(largest, area);
        }
        return film;
    }

    // End to end. Other shots have been given their times, those of a sound for example.
    bool is_followed() const
    {
        return std::ranges::any_of(document.tracks_, [this](const track_info& layer) {
            return &layer != &now && layer.is_image_source() && layer.timeline_in_point() == old_end;
        });
    }
};

void move_notes(track_info& notes, const moved_film& film)
{
    const int in = notes.timeline_in_point();
    const int out = film.new_out_point(notes.timeline_out_point());
    if (notes.has_single_frame_source()) return notes.cover(film.new_time(in), out);

    int end = out; // with canvases that are cut off
    for (const auto& [frame, canvas] : std::exchange(notes.brush_frames, {})) {
        const int time = film.new_time(math::nearest(notes.to_timeline(frame)));
        end = std::max(end, time + 1);
        lib::shared_value<img::image>& place =
            notes.brush_frames[math::nearest((time - notes.begin) / notes.retime)];
        if (place->width == 0)
            place = canvas;
        else // for films that show at one time now
            img::composite_image(place.edit(), *canvas, {canvas->attributes[0], canvas->attributes[1]});
    }
    notes.cover(in, end);
    notes.set_timeline_out_point(out);
}

} // namespace

void follow_moved_frames(state& document, const layer_record& before, const track_info& film,
                         std::span<const std::int32_t> places)
{
    const moved_film moved{document, before, film, places};
    const int now = math::truncated(document.tm_t_);
    document.set_timeline_length(moved.new_out_point(document.tm_n_), true);
    document.tm_t_ += moved.new_time(now) - now;
    document.tm_f_ = moved.new_time(document.tm_f_);
    document.tm_l_ = std::max(moved.new_out_point(document.tm_l_), document.tm_f_ + 1);

    std::vector<track_info*> behind; // moves last: notes go by where the films were
    const auto follow = [&](track_info& layer) {
        if (&layer == &film) return;
        if (layer.timeline_in_point() >= moved.old_end)
            behind.push_back(&layer);
        else if (layer.can_cover() && !layer.is_image_source() && layer.loop_count() == 1)
            move_notes(layer, moved);
    };
    std::ranges::for_each(document.tracks_, follow);
    std::ranges::for_each(document.deleted_layers(), follow);
    for (track_info* const layer : behind)
        layer->begin = math::sum(layer->begin, moved.room);
    document.forget_undoable_places();
}

} // namespace jiv
