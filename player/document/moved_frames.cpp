#include "player/document/sequence_pattern.h"
#include "player/document/state.h"

#include "player/image/compositing.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>
#include <vector>

namespace jiv {

namespace {

// The first time of a cycle at which a layer shows a frame.
int time_of(const layer_record& layer, std::int32_t frame)
{
    const int frames = std::max(layer.frames, 1);
    return math::nearest(std::ceil(static_cast<double>(frame) * layer.length() / frames - 1e-6));
}

// With lost frames that have kept their places.
int end_of(const track_info& film)
{
    return std::max(film.timeline_out_point(), film.held.last_end);
}

state::film_span span_of(const track_info& film)
{
    return {film.timeline_in_point(), end_of(film)};
}

// None where they lie end to end, less where they overlap.
int gap_between(const state::film_span& a, const state::film_span& b)
{
    return a.in < b.in ? b.in - a.out : a.in - b.out;
}

// The films that people have put end to end with one that had the place `old`, by id. Those that its frames
// have only reached over a gap, say, have been given their times, those of a sound for example.
std::set<std::int32_t> joined_films(const state& document, const track_info& film,
                                    const state::film_span& old)
{
    std::set<std::int32_t> joined;
    for (const track_info& other : document.tracks_) {
        if (&other == &film || !other.is_image_source()) continue;
        const int gap = gap_between(span_of(other), old);
        const auto misleading = film.held.misleading_gaps.find(other.id);
        const bool misleads = misleading != film.held.misleading_gaps.end() && misleading->second == gap;
        if ((gap == 0) != misleads) joined.insert(other.id);
    }
    return joined;
}

// For the next time, as far as the films' places don't tell it.
void note_joined_films(state& document, track_info& film, const std::set<std::int32_t>& joined)
{
    for (track_info& other : document.tracks_) {
        const int gap = gap_between(span_of(other), span_of(film));
        if ((gap == 0) != joined.contains(other.id)) {
            film.held.misleading_gaps[other.id] = other.held.misleading_gaps[film.id] = gap;
        } else {
            film.held.misleading_gaps.erase(other.id);
            other.held.misleading_gaps.erase(film.id);
        }
    }
}

// A film that shows other files than before, or more or fewer of them. The composition stores when notes,
// titles and the work area begin and end, but people have put them on certain frames: this tells where these
// are now. Lost frames are those that the film has had and hasn't any more.
struct moved_film {
    state& document;
    const layer_record& before;
    const int old_end; // with lost frames that have kept their places
    const track_info& now;
    std::span<const std::int32_t> places; // of the frames from before; empty when they have the same
    const std::set<std::int32_t>& joined; // by id: films end to end with it
    const bool lost_may_return;

    const int last = before.timeline_out_point() - 1;
    const int new_end = lost_may_return || are_lost_marked() ? end_with_lost() : end_without_lost();
    // What all behind the film moves by.
    const int room = is_followed() ? new_end - old_end : 0;

    bool moves_others() const { return room != 0 || time_of_same_frame(last) != last; }

    // Each time goes with the film that people see there.
    int new_time(int time) const
    {
        const track_info* const film = film_at(time);
        if (film == &now) {
            const int same = time_of_same_frame(time);
            return room < 0 ? std::min(same, new_end - 1) : same; // it may be lost
        }
        const bool is_behind = (film ? film->timeline_in_point() : time) >= old_end;
        return is_behind ? math::sum(time, room) : time;
    }

    // An end goes with the time before it. What covers the film to its end goes on doing so.
    int new_out_point(int out) const
    {
        if (out == old_end) return new_end;
        const bool covers = out > old_end && !film_at(out - 1);
        return covers ? std::max(math::sum(out, room), new_end) : new_time(out - 1) + 1;
    }

    std::pair<int, int> new_times(int begin, int end) const
    {
        const int out = new_out_point(end);
        const int in = now.timeline_in_point(); // the same at the film's beginning
        const bool covers = begin == before.timeline_in_point() && in < out && film_at(begin) == &now;
        const int first = covers ? in : new_time(begin);
        return {first, out > first ? out : std::max(first + 1, new_end)}; // it has grown over the next film
    }

    int end_with_lost() const
    {
        const int end = std::max(time_of_same_frame(last), time_of_same_frame(old_end - 1)) + 1;
        return std::max(now.timeline_out_point(), end);
    }

    // A film over or under this one may reach further, up to the old end: then the others follow that.
    int end_without_lost() const
    {
        int end = now.timeline_out_point();
        for (const track_info& layer : document.tracks_) {
            const int out = layer.timeline_out_point();
            if (&layer != &now && layer.is_image_source() && out <= old_end) end = std::max(end, out);
        }
        return end;
    }

    // Whether something is on those at the film's end, which then keep their places.
    bool are_lost_marked() const
    {
        int first_lost = before.timeline_in_point();
        while (first_lost < old_end && time_of_same_frame(first_lost) < now.timeline_out_point())
            first_lost++;
        return document.is_marked({before.timeline_in_point(), old_end}, first_lost, old_end);
    }

    int time_of_same_frame(int time) const
    {
        if (before.has_single_frame_source() || now.has_single_frame_source()) return time;
        const int first_time = before.timeline_in_point();
        if (time > last) return time_of_same_frame(first_time) + time - first_time;
        const int at = time - before.begin;
        const std::int32_t frame = before.source_frame_index_at(time);
        const std::int32_t place = places.empty() ? frame : places[frame];
        const int first = time_of(now, place);
        const int end = time_of(now, place + 1); // a slow film shows it several times
        const int offset = at % before.length() - time_of(before, frame);
        // Of a film that repeats, those at a cycle's end may be back soon.
        const int cycle = std::max(before.length(), now.length());
        return now.begin + at / before.length() * cycle + std::min(first + offset, end - 1);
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

    bool is_followed() const
    {
        return std::ranges::any_of(document.tracks_, [this](const track_info& layer) {
            return layer.timeline_in_point() == old_end && joined.contains(layer.id);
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

bool state::is_marked(const film_span& film, int begin, int end)
{
    const auto cuts = [&](int in, int out) {
        return (in >= begin && in < end && in != film.in) || (out > begin && out <= end && out != film.out);
    };
    const auto marks = [&](const track_info& layer) {
        if (layer.source_type == ti_source_type::brush_sequence)
            return std::ranges::any_of(layer.brush_frames, [&](const auto& painted) {
                const int time = layer.begin + time_of(layer, painted.first);
                return time >= begin && time < end;
            });
        return layer.can_cover() && !layer.is_image_source() &&
               cuts(layer.timeline_in_point(), layer.timeline_out_point());
    };
    return cuts(tm_f_, tm_l_) || std::ranges::any_of(tracks_, marks) ||
           std::ranges::any_of(deleted_layers(), marks);
}

// A folder's picture that is saved anew may be gone for a while. What stands on it keeps its place.
void state::keep_places(const track_info& film, std::vector<std::string>& names)
{
    const film_span whole{film.timeline_in_point(), film.timeline_out_point()};
    std::vector<std::string> kept;
    bool is_replaced = true;
    for (std::int32_t frame = 0; frame < film.frames; frame++) {
        const std::string& name = (*film.names)[frame];
        if (std::ranges::binary_search(names, name, natural_name_less))
            is_replaced = false;
        else if (is_marked(whole, film.begin + time_of(film, frame), film.begin + time_of(film, frame + 1)))
            kept.push_back(name);
    }
    if (is_replaced) return;
    const auto middle = names.insert(names.end(), kept.begin(), kept.end());
    std::ranges::inplace_merge(names, middle, natural_name_less);
}

// A film that begins where another one ends goes on doing so, with more frames in front or with fewer. Its
// first frames keep their places when they are lost and may return, or when something is on them.
void state::push_film(const layer_record& before, const film_span& old, track_info& film,
                      std::span<const std::int32_t> places, const std::set<std::int32_t>& joined,
                      bool lost_may_return)
{
    const int in = film.timeline_in_point();
    const bool is_behind_another = std::ranges::any_of(tracks_, [&](const track_info& layer) {
        return end_of(layer) == old.in && joined.contains(layer.id);
    });
    const auto are_lost_marked = [&] {
        const auto first_kept = std::ranges::find_if(places, [](std::int32_t place) { return place >= 0; });
        const auto lost = static_cast<std::int32_t>(first_kept - places.begin());
        return is_marked(old, old.in, before.begin + time_of(before, lost));
    };
    if (is_behind_another && (in <= old.in || !(lost_may_return || are_lost_marked())))
        film.begin += old.in - in;
}

// Once a film has got other frames: what people have put on its frames goes with them, and what lies end to
// end with it stays so. `places` as from take_sequence_files(); `is_growth` when it still shows the same
// version.
void state::follow_film(const layer_record& before, int old_end, track_info& film,
                        std::span<const std::int32_t> places, bool is_growth)
{
    // Nothing goes by sounds where there are pictures.
    if (!film.is_image_source() && std::ranges::any_of(tracks_, &track_info::is_image_source))
        return set_timeline_length(std::max(tm_n_, film.timeline_out_point()), true);

    const film_span old{before.timeline_in_point(), old_end};
    // As a render's may; see keep_places() for folders. A movie that is exported anew is complete.
    const bool lost_may_return = is_growth && !film.mask.empty() && film.mask != "*";
    const std::set<std::int32_t> joined = joined_films(*this, film, old);
    push_film(before, old, film, places, joined, lost_may_return);
    const moved_film moved{*this, before, old_end, film, places, joined, lost_may_return};
    const int now = math::truncated(tm_t_);
    const int last = moved.new_time(tm_l_ - 1);
    auto [begin, end] = moved.new_times(tm_f_, tm_l_);
    // Frames that arrive in front of all others lie outside.
    if (is_growth && film.timeline_in_point() < old.in) begin = moved.new_time(tm_f_);
    if (tm_l_ == old_end && !ends_with_layers_) end = std::max(last, begin) + 1; // somebody has chosen it
    // Who looks at a render's latest frames goes on doing so. The very last one may still be written. Who
    // paints on one would have the next stroke on another.
    const bool follows = is_growth && !playing_ && !can_paint_selected_layer() && tm_t_ >= tm_l_ - 2 &&
                         tm_t_ <= tm_l_ && end > last + 1;
    // New notes and titles are as long as the timeline: where that ends with its last layer, it goes on doing
    // so.
    const auto last_out_point = [&](int film_end) {
        for (const track_info& layer : tracks_)
            if (&layer != &film) film_end = std::max(film_end, layer.timeline_out_point());
        return film_end;
    };
    const bool fits = tm_n_ == limit_timeline_length(last_out_point(old_end));
    const int length =
        tm_n_ < old_end ? moved.new_out_point(tm_n_) : std::max(math::sum(tm_n_, moved.room), moved.new_end);
    const int passed = moved.new_time(now) - now;

    std::vector<track_info*> behind; // moves last: all others go by where the films were
    const auto follow = [&](track_info& layer) {
        if (&layer == &film) return;
        if (layer.can_cover() && !layer.is_image_source())
            move_notes(layer, moved);
        else if (layer.timeline_in_point() >= old_end)
            behind.push_back(&layer);
        else if (end_of(layer) == tm_l_)
            note_last_end(layer, end); // takes part when it grows
    };
    std::ranges::for_each(tracks_, follow);
    std::ranges::for_each(deleted_layers(), follow);
    if (moved.moves_others()) forget_undoable_places();
    for (track_info* const layer : behind) {
        layer->begin = math::sum(layer->begin, moved.room);
        if (layer->held.last_end != 0) layer->held.last_end += moved.room;
    }
    note_last_end(film, moved.new_end);
    note_joined_films(*this, film, joined);

    tm_f_ = begin;
    tm_l_ = end;
    tm_t_ = follows ? std::max<double>(tm_t_ + passed, end - 2) : tm_t_ + passed;
    set_timeline_length(std::max(fits ? last_out_point(moved.new_end) : length, end), true);
}

} // namespace jiv
