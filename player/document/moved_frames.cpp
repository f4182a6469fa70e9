#include "player/document/state.h"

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

// A film that has got other frames, and where the composition's other times go with them.
struct moved_film {
    const state& document;
    const layer_record& before;
    const int old_end; // also of one that was shorter for now
    const track_info& now;
    // Of the frames from before; empty when they have stayed side by side.
    std::span<const std::int32_t> places;
    const int pushed; // by new frames in front
    const bool makes_room;

    const int last = before.timeline_out_point() - 1;
    const int new_end = std::max({now.timeline_out_point(), old_end + pushed, time_of_same_frame(last) + 1});
    // What all behind the film moves by.
    const int room = makes_room && is_followed() ? new_end - old_end : 0;

    bool moves_others() const { return room > 0 || time_of_same_frame(last) != last; }

    // Each time goes with the film that people see there.
    int new_time(int time) const
    {
        const track_info* const film = film_at(time);
        if (film == &now) return time_of_same_frame(time);
        const bool is_behind = (film ? film->timeline_in_point() : time) >= old_end;
        return is_behind ? math::sum(time, room) : time;
    }

    // An end goes with the time before it. What covers the film to its end goes on doing so.
    int new_out_point(int out) const
    {
        const bool covers = out == old_end || (out > old_end && !film_at(out - 1));
        return covers ? std::max(math::sum(out, room), new_end) : new_time(out - 1) + 1;
    }

    std::pair<int, int> new_times(int begin, int end) const
    {
        const int first = new_time(begin);
        const int out = new_out_point(end);
        return {first, out > first ? out : std::max(first + 1, new_end)}; // it has grown over the next film
    }

    int time_of_same_frame(int time) const
    {
        if (time > last) return time + pushed;
        const int at = time - before.begin;
        const int cycle = at / before.length();
        if (places.empty()) {
            // While it's no longer than it was, those at its end may be back soon.
            const bool has_grown = now.timeline_out_point() > old_end;
            return time + pushed + (has_grown ? cycle * (now.length() - before.length()) : 0);
        }
        const std::int32_t frame = before.source_frame_index_at(time);
        const int first = time_of(now, places[frame]);
        const int end = time_of(now, places[frame] + 1); // a slow film shows it several times
        const int offset = at % before.length() - time_of(before, frame);
        return now.begin + cycle * now.length() + std::min(first + offset, end - 1);
    }

    // The largest one that is visible, and else the uppermost; null without any.
    const track_info* film_at(int time) const
    {
        const auto was_there = [&](const track_info& layer) {
            return &layer == &now ? time >= before.timeline_in_point() && time < old_end
                                  : layer.source_frame_at(time) >= 0;
        };
        const track_info* film = was_there(now) ? &now : nullptr;
        std::int64_t largest = 0;
        for (const track_info& layer : document.tracks_) {
            if (!layer.visible || !is_image_like(layer.source_type) || layer.can_cover() || !was_there(layer))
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
    const int old_out = notes.timeline_out_point();
    auto [begin, out] = film.new_times(in, old_out);
    if (notes.has_single_frame_source()) return notes.cover(begin, out);
    if (notes.loop_count() > 1) { // the same strokes are on several frames
        notes.begin += begin - in;
        return;
    }

    std::vector<std::pair<int, lib::shared_value<img::image>>> canvases; // by time
    int end = out;                                                       // with those that are cut off
    for (const auto& [frame, canvas] : std::exchange(notes.brush_frames, {})) {
        const int old_time = notes.begin + time_of(notes, frame);
        // A fast film that leaves the frame out may lead to a time before the notes.
        const int time = std::max(film.new_time(old_time), notes.begin);
        canvases.emplace_back(time, canvas);
        end = std::max(end, time + 1);
        if (old_time < old_out) out = std::max(out, time + 1); // those that are seen stay so
    }
    notes.cover(notes.begin, end);
    for (const auto& [time, canvas] : canvases) {
        lib::shared_value<img::image>& place = notes.brush_frames[notes.source_frame_index_at(time)];
        if (place->width == 0)
            place = canvas;
        else // for films that show at one time now
            img::composite_image(place.edit(), *canvas, {canvas->attributes[0], canvas->attributes[1]});
    }
    notes.set_in_out_points(in - notes.begin, out - notes.begin);
}

} // namespace

// New frames in front push the film away from a shot that ends there.
int state::push_film(track_info& film, int old_in)
{
    const int ahead = old_in - film.timeline_in_point();
    const bool is_behind_another = std::ranges::any_of(tracks_, [&](const track_info& layer) {
        return &layer != &film && layer.is_image_source() && layer.timeline_out_point() == old_in;
    });
    if (ahead <= 0 || !is_behind_another) return 0;
    film.begin += ahead;
    return ahead;
}

void state::follow_film(const layer_record& before, int old_end, track_info& film,
                        std::span<const std::int32_t> places, bool is_growth)
{
    const int pushed = is_growth ? push_film(film, before.timeline_in_point()) : 0;
    const moved_film moved{*this, before, old_end, film, places, pushed, is_growth || !places.empty()};
    const int now = math::truncated(tm_t_);
    const int last = moved.new_time(tm_l_ - 1);
    auto [begin, end] = moved.new_times(tm_f_, tm_l_);
    // A folder's first picture that is saved anew comes in front of the others.
    if (tm_f_ == before.timeline_in_point() && tm_f_ == film.timeline_in_point()) begin = tm_f_;
    if (tm_l_ == old_end && !ties_.to_layers) end = std::max(last, begin) + 1; // somebody has chosen it
    // Who looks at a render's latest frames goes on doing so. The very last one may still be written.
    const bool follows = is_growth && !playing_ && tm_t_ >= tm_l_ - 2 && tm_t_ <= tm_l_ && end > last + 1;
    const int length =
        tm_n_ < old_end ? moved.new_out_point(tm_n_) : std::max(math::sum(tm_n_, moved.room), moved.new_end);
    set_timeline_length(std::max(length, end), true);
    tm_t_ += moved.new_time(now) - now;
    tm_f_ = begin;
    if (!is_growth && !ties_.before_version && end > tm_l_) ties_.before_version = tm_l_;
    if (end != tm_l_) move_work_area_end(end);
    if (follows) tm_t_ = std::max<double>(tm_t_, tm_l_ - 2);
    note_last_end(film, moved.new_end);

    std::vector<track_info*> behind; // moves last: notes go by where the films were
    const auto follow = [&](track_info& layer) {
        if (&layer == &film) return;
        if (layer.can_cover() && !layer.is_image_source())
            move_notes(layer, moved);
        else if (layer.timeline_in_point() >= old_end)
            behind.push_back(&layer);
    };
    std::ranges::for_each(tracks_, follow);
    std::ranges::for_each(deleted_layers(), follow);
    const bool moves_others = moved.moves_others();
    for (track_info* const layer : behind)
        layer->begin = math::sum(layer->begin, moved.room);
    if (moves_others) forget_undoable_places();
    if (!is_growth && ties_.before_version) give_back_room();
}

} // namespace jiv
