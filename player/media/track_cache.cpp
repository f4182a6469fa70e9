#include "player/base/paths.h"
#include "player/base/thread.h"
#include "player/media/awaited_frame.h"
#include "player/media/folder_watch.h"
#include "player/media/frame_cache.h"
#include "player/media/preload.h"
#include "player/media/shared_image.h"
#include "player/media/source_opening.h"
#include "player/media/track_info.h"
#include "player/media/unreadable_frames.h"
#include "player/movies/ffmpeg_context.h"
#include "player/movies/movie_file.h"

#include <charconv>
#include <functional>
#include <utility>

frame_state_type track_info::frame_state(std::int32_t source_frame, cache_resolution_type resolution)
{
    const auto i = static_cast<std::size_t>(source_frame);
    if (source_frame < 0 || i >= held.frame_states.size()) return frame_state_type::unknown;
    frame_state_type& state = held.frame_states[i];
    if (state != frame_state_type::unknown) return state;

    const auto available = [](bool yes) {
        return yes ? frame_state_type::available : frame_state_type::absent;
    };
    if (is_image_like(source_type)) {
        const cached_frame frame = find_cached_frame(frame_cache_key(source_frame, resolution, tf));
        state = available(frame != nullptr);
        if (frame && !frame->fault.empty()) note_result(source_frame, frame.get());
        return state;
    }
    if (source_type == ti_source_type::brush_sequence)
        return state = available(brush_frames.contains(source_frame));
    return cache_state(resolution);
}

frame_state_type track_info::cache_state(cache_resolution_type resolution)
{
    switch (source_type) {
    case ti_source_type::none:
    case ti_source_type::text_sequence:
        return frame_state_type::no_image;
    case ti_source_type::wave:
    case ti_source_type::adjustment:
    case ti_source_type::embedded_audio:
        return frame_state_type::absent;
    case ti_source_type::image:
        return frame_state(0, resolution);
    case ti_source_type::clipboard_image:
    case ti_source_type::shmem:
    case ti_source_type::brush:
    case ti_source_type::text:
    case ti_source_type::video:
        return held.current_image ? frame_state_type::available : frame_state_type::absent;
    default:
        return frame_state_type::unknown;
    }
}

// Notices come for every frame that enters or leaves the cache, and sequences may have a hundred thousand:
// the number in the name nearly always leads to the frame.
void track_info::forget_cached_frame(const std::string& name)
{
    if (!is_image_like(source_type)) return;
    if (source_type == ti_source_type::image) {
        if (name == path && !held.frame_states.empty()) held.frame_states[0] = frame_state_type::unknown;
        return;
    }
    const auto [folder, file] = split_path(name);
    if (strip_trailing_separator(folder) != strip_trailing_separator(path)) return;
    const auto forget = [this](std::int64_t frame) {
        if (frame >= 0 && frame < static_cast<std::int64_t>(held.frame_states.size()))
            held.frame_states[frame] = frame_state_type::unknown;
    };
    const auto number_in = [](std::string_view digits) {
        std::int64_t number = -1;
        std::from_chars(digits.data(), digits.data() + digits.size(), number);
        return number;
    };

    if (source_type == ti_source_type::sequence) {
        const std::vector<std::string>& files = *names;
        if (files.empty()) return;
        const std::int64_t guess =
            number_in(trailing_digits(file)) - number_in(trailing_digits(files.front()));
        // A list of frames may name one twice.
        if (range.empty() && guess >= 0 && guess < std::ssize(files) && files[guess] == file) {
            forget(guess);
            return;
        }
        for (std::size_t i = 0; i < files.size(); i++)
            if (files[i] == file) forget(static_cast<std::int64_t>(i));
        return;
    }

    if (file.size() < 3 || file[0] != reader_letter(source_type) || file[1] != ',') return;
    forget(number_in(std::string_view(file).substr(2)));
}

void track_info::reload_frame_file(double time)
{
    if (!is_image_like(source_type)) return;
    const std::int32_t frame = source_type == ti_source_type::image ? 0 : source_frame_index_at(time);
    if (frame >= 0 && frame < frames) forget_cached_file(frame_source_name(frame));
    reload_image();
}

void track_info::reload_image()
{
    invalidate_images();
    clear_direct_source();
    held.has_stored_size = !is_reader_kind(source_type);
}

void track_info::reload_forgotten_file(const std::string& forgotten)
{
    if (is_reader_kind(source_type) && forgotten == path)
        reload_files();
    else if (is_image_like(source_type) && held.decoded_source.name == forgotten)
        reload_image();
}

void track_info::reload_files()
{
    if (path.starts_with("shm:/")) {
        // Its renderer may have begun anew, with another block.
        if (open_shared_image(path_filename(path))) open_source();
    } else if (source_type == ti_source_type::image || source_type == ti_source_type::sequence ||
               source_type == ti_source_type::none || movie_stamp() != 0) {
        start_files_look(files_look_type::known);
    }
}

void track_info::look_for_files()
{
    if (source_type != ti_source_type::sequence || mask.empty()) return;
    if (held.watcher && window_fetches_results)
        held.watcher = std::make_shared<folder_watch>(*this); // two who look would tell the older news last
    else
        start_files_look(files_look_type::listed);
}

void track_info::look_at_other_files(const layer_record& before)
{
    const bool was_watched = std::exchange(held.watcher, nullptr) != nullptr;
    // Who has named the frames wants the same ones.
    const bool lists = source_type == ti_source_type::sequence && !mask.empty() && range.empty();
    if (source_type == ti_source_type::image || source_type == ti_source_type::sequence)
        start_files_look(lists ? files_look_type::other_version : files_look_type::known);
    if (!held.files) {
        held.files = std::make_shared<files_look>();
        held.files->arrived = true;
    }
    held.files->before = before;
    held.files->was_watched = was_watched;
}

static void look_for_changes(files_look& found, const layer_record& layer,
                             const std::function<bool()>& is_wanted)
{
    if (layer.source_type == ti_source_type::none) {
        const auto file = platform::examine_anew(layer.path);
        found.is_back = file && file->regular;
        return;
    }
    if (layer.movie_stamp() != 0) {
        found.movie = open_newer_movie(layer, is_wanted);
        return;
    }
    forget_stale_cached_frames(layer.frame_source_names());
    found.files.facts = layer.read_facts();
}

// One look at a time: a server that doesn't answer costs one thread, however often somebody asks.
void track_info::start_files_look(files_look_type type)
{
    if (held.files) {
        held.next_look = std::max(held.next_look, type);
        return;
    }
    held.files = std::make_shared<files_look>();
    const auto look = [found = held.files, type, layer = layer_record(*this)] {
        if (type != files_look_type::known)
            found->files = look_at_sequence(layer, type == files_look_type::other_version);
        else
            look_for_changes(*found, layer, [&] { return found.use_count() > 1; });
        found->arrived = true;
        awaited_frame_arrived();
    };
    if (window_fetches_results) {
        lib::thread(look).detach();
        return;
    }
    look();
    if (type != files_look_type::known) return;
    take_newer_movie();
    take_files();
}

bool track_info::take_newer_movie()
{
    if (!held.files && ffmpeg_source && ffmpeg_source->file().was_overwritten()) {
        reload_files();
        return false;
    }
    if (!held.files || !held.files->arrived || !held.files->movie) return false;
    const std::shared_ptr<const track_info> movie = held.files->movie;
    const std::string own_name = name;
    change_frames(movie->frames);
    take_source(*movie);
    name = own_name;
    return true;
}

// Files that couldn't be read may have been written since.
static void read_unreadable_frames(const track_info& layer)
{
    if (!has_unreadable_frames() || !layer.can_preload()) return;
    const auto copy = std::make_shared<const layer_record>(layer);
    for (std::int32_t frame = 0; frame < layer.frames; frame++)
        if (is_unreadable_frame(layer.frame_source_name(frame))) start_preload(copy, frame, frame + 1, 1);
}

void track_info::take_facts(const source_facts& facts)
{
    if (facts.width == 0) return; // nothing could be read
    layers = facts.layers;
    // What isn't in these files may be in the next ones again.
    const img::layer* const chosen = chosen_among(layers);
    const int index = chosen ? chosen->index : -1;
    if (std::exchange(layer.index, index) != index) {
        invalidate_images();
        clear_frame_states();
    }
    held.has_stored_size = false;
    set_source_size(facts.width, facts.height);
}

void track_info::learn_stored_size()
{
    if (held.has_stored_size) take_facts(read_facts());
    held.has_stored_size = false;
}

bool track_info::has_news() const
{
    return (held.files && held.files->arrived) || (held.watcher && held.watcher->has_files());
}

std::optional<newer_files> track_info::take_files()
{
    if (held.files && held.files->arrived) {
        const std::shared_ptr<files_look> look = std::exchange(held.files, nullptr);
        const files_look_type next = std::exchange(held.next_look, files_look_type::none);
        if (next != files_look_type::none) start_files_look(next);
        if (look->is_back) open_source();
        invalidate_images();
        clear_direct_source();
        read_unreadable_frames(*this);
        take_facts(look->files.facts);
        if (look->was_watched) toggle_directory_watch();
        if (look->before || !look->files.names.empty())
            return newer_files{std::move(look->files.names), std::move(look->before)};
    }
    std::optional<sequence_files> files = held.watcher ? held.watcher->take_files() : std::nullopt;
    if (!files) return std::nullopt;
    take_facts(files->facts);
    return newer_files{std::move(files->names), std::nullopt};
}

void track_info::invalidate_all()
{
    cancel_preload();
    invalidate_images();
    clear_direct_source();
    if (source_type == ti_source_type::image)
        forget_cached_file(path);
    else if (is_image_like(source_type))
        forget_cached_folder(path);
}

void track_info::toggle_directory_watch()
{
    if (held.watcher)
        held.watcher.reset();
    else if (source_type == ti_source_type::sequence && !mask.empty() && range.empty())
        held.watcher = std::make_shared<folder_watch>(*this);
}
