// What becomes of a composition when one of its films gets other frames: they arrive, are rendered or
// exported anew, or another version is chosen. All of this file follows from four sentences:
//
// - What lies on a frame stays on it.
// - What covers a film to its beginning or its end goes on doing so.
// - Shots end to end stay so.
// - Lost frames keep their place, black, while they may come back or something is on them.
//
// A film is a layer with pictures from files: a shot, a pass, an element, a movie. A case that breaks a
// sentence and is met in a day's work changes the sentences; no layer remembers anything for it.

#include "player/document/sequence_opening.h"
#include "player/document/sequence_pattern.h"
#include "player/document/state.h"

#include "player/image/compositing.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <map>
#include <numeric>
#include <set>
#include <utility>
#include <vector>

namespace jiv {

namespace {

struct time_span {
    int in, out;
    bool contains(int time) const { return time >= in && time < out; }
    bool overlaps(const time_span& other) const { return in < other.out && out > other.in; }
};

time_span span_of(const layer_record& layer)
{
    return {layer.timeline_in_point(), layer.timeline_out_point()};
}

// The first time of a cycle at which a layer shows a frame, or would if it had that.
int time_of(const layer_record& layer, std::int32_t frame)
{
    const int frames = std::max(layer.frames, 1);
    return math::nearest(std::ceil(static_cast<double>(frame) * layer.length() / frames - 1e-6));
}

// Titles, grades, notes and logos over a film. Stills beside it are shots, and what repeats has been given
// its place.
bool is_cover(const track_info& layer, const time_span& film)
{
    return layer.can_cover() && (layer.has_single_frame_source() || layer.loop_count() == 1) &&
           (!layer.is_image_source() || span_of(layer).overlaps(film));
}

// The visible films, from the uppermost to the lowest. Of several at a time, things lie on the lowest.
struct film_stack {
    std::vector<time_span> places;
    std::size_t own = 0; // of the film with other frames, as it was

    film_stack(const state& document, const layer_record& before, const track_info& film)
    {
        for (const track_info& layer : document.tracks_) {
            const bool is_own = &layer == &film;
            if (is_own) own = places.size();
            if (is_own || (layer.visible && layer.is_image_source() && !is_cover(layer, span_of(before))))
                places.push_back(span_of(is_own ? before : layer));
        }
    }
    std::size_t lowest_at(int time) const // or as many as there are
    {
        const auto found = std::ranges::find_if(
            places.rbegin(), places.rend(), [time](const time_span& place) { return place.contains(time); });
        return found == places.rend() ? places.size() : places.size() - 1 - (found - places.rbegin());
    }
    bool is_own(int time) const { return lowest_at(time) == own; }
    // Not where an element begins or ends over a plate that goes on.
    bool is_cut(int time) const { return lowest_at(time - 1) != lowest_at(time); }
};

// --- Lost frames

// Those on which something is painted, or begins or ends. What does so with the film goes along with that.
std::set<std::int32_t> marked_frames(state& document, const layer_record& before, const track_info& film)
{
    const time_span whole = span_of(before);
    const film_stack films(document, before, film);
    std::set<std::int32_t> frames;
    const auto mark = [&](int time) {
        if (films.is_own(time)) frames.insert(before.source_frame_index_at(time));
    };
    const auto mark_ends = [&](const time_span& there) {
        if (there.in != whole.in) mark(there.in);
        if (there.out != whole.out) mark(there.out - 1);
    };
    const auto look = [&](const track_info& layer) {
        for (const auto& [frame, canvas] : layer.brush_frames)
            mark(layer.begin + time_of(layer, frame));
        if (is_cover(layer, whole)) mark_ends(span_of(layer));
    };
    std::ranges::for_each(document.tracks_, look);
    std::ranges::for_each(document.deleted_layers(), look);
    mark_ends({document.work_area_begin(), document.work_area_end()});
    return frames;
}

// Sequences with numbers and movies have a place for each frame between the first and the last: only their
// ends can be lost.
void keep_lost_ends(state& document, const layer_record& before, track_info& film,
                    std::vector<std::int32_t>& places, bool may_return)
{
    if (before.has_single_frame_source() || film.has_single_frame_source()) return;
    bool keeps_first = may_return, keeps_last = may_return;
    for (const std::int32_t frame : marked_frames(document, before, film)) {
        keeps_first |= places[frame] < 0;
        keeps_last |= places[frame] >= film.frames;
    }
    const std::int32_t ahead = keeps_first ? std::max(-std::ranges::min(places), 0) : 0;
    const std::int32_t behind = keeps_last ? std::max(std::ranges::max(places) + 1 - film.frames, 0) : 0;
    if (ahead + behind == 0 || std::int64_t{ahead} + behind > most_places) return; // a date was no frame
    add_missing_frames(film, ahead, behind);
    for (std::int32_t& place : places)
        place += ahead;
}

// --- Where everything goes

// The times of a composition: each goes with the film that lies lowest there, and its frame.
struct moved_times {
    const layer_record& before;
    const track_info& film;
    const std::vector<std::int32_t>& places; // of the old frames among the new ones
    const film_stack films;
    const time_span old; // the film's shot
    time_span now;
    int shift = 0;             // of the film
    int ahead = 0, behind = 0; // of what lies before and behind it

    int operator()(int time) const
    {
        const std::size_t lowest = films.lowest_at(time);
        if (lowest == films.own) return time_of_same_frame(time);
        return math::sum(time, step_of(lowest < films.places.size() ? films.places[lowest].in : time));
    }

    // What another film or a sound moves by that begins at this time.
    int step_of(int begin) const
    {
        if (begin < old.in) return ahead;
        if (begin >= old.out) return behind;
        return films.is_own(begin) ? time_of_same_frame(begin) - begin : shift;
    }

    int begin(int time) const { return time == old.in && films.is_cut(time) ? now.in : (*this)(time); }
    int end(int time) const
    {
        return time == old.out && films.is_cut(time) ? now.out : (*this)(time - 1) + 1;
    }

    int time_of_same_frame(int time) const
    {
        if (before.has_single_frame_source() || film.has_single_frame_source()) return math::sum(time, shift);
        const std::int32_t frame = before.source_frame_index_at(time), place = places[frame];
        const int cycle = (time - before.begin) / before.length();
        const int offset = (time - before.begin) % before.length() - time_of(before, frame);
        // A slow film shows it several times.
        const int in_cycle = std::min(time_of(film, place) + offset, time_of(film, place + 1) - 1);
        return film.begin + cycle * film.length() + in_cycle;
    }
};

// Finds the film's place among the others.
moved_times place_film(const state& document, const layer_record& before, track_info& film,
                       const std::vector<std::int32_t>& places)
{
    const time_span whole = span_of(before);
    std::vector<time_span> others, passes{whole}; // over and under it; they change one after another
    for (const track_info& layer : document.tracks_) {
        if (&layer == &film || !layer.is_image_source() || is_cover(layer, whole)) continue;
        others.push_back(span_of(layer));
        if (others.back().overlaps(whole)) passes.push_back(others.back());
    }

    // The shot goes to the nearest cuts that one of them reaches.
    int last_cut = INT_MIN, next_cut = INT_MAX;
    for (const time_span& pass : passes) {
        if (pass.in <= whole.in && std::ranges::count(others, pass.in, &time_span::out) > 0)
            last_cut = std::max(last_cut, pass.in);
        if (pass.out >= whole.out && std::ranges::count(others, pass.out, &time_span::in) > 0)
            next_cut = std::min(next_cut, pass.out);
    }
    const bool is_behind_another = last_cut != INT_MIN, is_followed = next_cut != INT_MAX;
    const time_span old{is_behind_another ? last_cut : whole.in, is_followed ? next_cut : whole.out};
    passes.front() = span_of(film);
    time_span now = passes.front();
    for (const time_span& pass : passes) {
        if (pass.in >= old.in) now.in = std::min(now.in, pass.in);
        if (pass.out <= old.out) now.out = std::max(now.out, pass.out);
    }

    moved_times times{before, film, places, {document, before, film}, old, now};
    if (is_behind_another)
        times.shift = old.in - now.in;
    else if (old.in == 0 || (old.in > 0 && now.in < 0)) // the timeline begins with it
        times.shift = times.ahead = times.behind = -now.in;
    film.begin += times.shift;
    times.now = {now.in + times.shift, now.out + times.shift};
    if (is_followed) times.behind = times.now.out - old.out;
    return times;
}

void move_cover(track_info& cover, const moved_times& times, const time_span& now)
{
    if (cover.has_single_frame_source()) {
        const time_span there = span_of(cover);
        if (now.in != there.in || now.out != there.out) cover.cover(now.in, now.out);
        return;
    }

    std::map<int, lib::shared_value<img::image>> canvases; // by time
    for (const auto& [frame, canvas] : std::exchange(cover.brush_frames, {})) {
        lib::shared_value<img::image>& place = canvases[times(cover.begin + time_of(cover, frame))];
        if (place->width == 0)
            place = canvas;
        else // a slow film may show the frame once less
            img::composite_image(place.edit(), *canvas, {canvas->attributes[0], canvas->attributes[1]});
    }
    time_span whole{std::min(now.in, cover.begin), now.out}; // with those that are cut off
    if (!canvases.empty()) {
        whole.in = std::min(whole.in, canvases.begin()->first);
        whole.out = std::max(whole.out, canvases.rbegin()->first + 1);
    }
    cover.cover(whole.in, whole.out);
    for (const auto& [time, canvas] : canvases)
        cover.brush_frames[cover.source_frame_index_at(time)] = canvas;
    cover.set_in_out_points(now.in - cover.begin, now.out - cover.begin);
}

} // namespace

// A folder's pictures go by their names and leave no gaps, but one that is saved anew may be gone for a
// while.
void state::keep_marked_pictures(const track_info& film, std::vector<std::string>& names)
{
    const auto is_there = [&](const std::string& name) {
        return std::ranges::binary_search(names, name, natural_name_less);
    };
    if (std::ranges::none_of(*film.names, is_there)) return; // other pictures
    std::vector<std::string> kept;
    for (const std::int32_t frame : marked_frames(*this, film, film))
        if (!is_there((*film.names)[frame])) kept.push_back((*film.names)[frame]);
    const auto middle = names.insert(names.end(), kept.begin(), kept.end());
    std::ranges::inplace_merge(names, middle, natural_name_less);
}

void state::follow_film(const layer_record& before, track_info& film, std::vector<std::int32_t> places,
                        bool is_growth)
{
    // Nothing goes by sounds where there are pictures.
    if (!film.is_image_source() && std::ranges::any_of(tracks_, &track_info::is_image_source))
        return set_timeline_length(std::max(tm_n_, film.timeline_out_point()), true);

    if (places.empty()) { // the first frame takes the place of the first
        places.resize(std::max(before.frames, 1));
        std::iota(places.begin(), places.end(), 0);
    }

    // A farm may delete frames before it renders them anew. A movie that is exported anew is complete.
    const bool may_return = is_growth && !film.mask.empty() && film.mask != "*";
    keep_lost_ends(*this, before, film, places, may_return);
    const moved_times times = place_film(*this, before, film, places);
    const time_span old = times.old;
    if (times.now.in != old.in || times(old.out - 1) != old.out - 1 || times.behind != 0)
        forget_undoable_places();

    std::vector<track_info*> covers, others;
    const auto sort = [&](track_info& layer) {
        if (&layer != &film) (is_cover(layer, old) ? covers : others).push_back(&layer);
    };
    std::ranges::for_each(tracks_, sort);
    std::ranges::for_each(deleted_layers(), sort);
    const auto end_of_others = [&](bool with_pictures) {
        int end = 0;
        for (const track_info* const layer : others)
            if (layer->is_image_source() == with_pictures) end = std::max(end, layer->timeline_out_point());
        return end;
    };

    // New titles and notes are as long as the timeline. They go on reaching to the end of all films, and with
    // a longer sound to that of all.
    const int films_end = std::max(old.out, end_of_others(true));
    const bool fits = tm_n_ == limit_timeline_length(std::max(films_end, end_of_others(false)));
    for (track_info* const layer : others)
        layer->begin = math::sum(layer->begin, times.step_of(layer->timeline_in_point()));
    const int new_films_end = std::max(film.timeline_out_point(), end_of_others(true));
    const int length = std::max({new_films_end, end_of_others(false), fits ? 0 : tm_n_});
    const auto new_end = [&](int end) {
        if (end == films_end) return new_films_end;
        return end == tm_n_ ? length : times.end(end);
    };
    for (track_info* const cover : covers) {
        const int in = times.begin(cover->timeline_in_point());
        move_cover(*cover, times, {in, std::max(new_end(cover->timeline_out_point()), in + 1)});
    }

    // Who looks at a render's latest frames goes on doing so. The very last one may still be written. Who
    // paints on one would have the next stroke on another.
    const int last = times(tm_l_ - 1), at = math::truncated(tm_t_);
    const bool follows =
        is_growth && !playing_ && !can_paint_selected_layer() && at >= tm_l_ - 2 && at <= tm_l_;
    tm_f_ = times.begin(tm_f_);
    tm_l_ = new_end(tm_l_);
    tm_t_ += times(at) - at;
    if (follows && tm_l_ > last + 1) tm_t_ = std::max<double>(tm_t_, tm_l_ - 2);
    set_timeline_length(length, true);
}

} // namespace jiv
