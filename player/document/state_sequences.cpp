#include "player/document/change_by_files.h"
#include "player/document/patient_work.h"
#include "player/document/sequence_opening.h"
#include "player/document/sequence_pattern.h"
#include "player/document/shell_services.h"
#include "player/document/state.h"

#include "player/base/command_messages.h"
#include "player/base/paths.h"
#include "player/base/text.h"
#include "player/base/usage.h"
#include "player/media/awaited_frame.h"
#include "player/media/folder_watch.h"
#include "player/media/source_opening.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace jiv {

// Some movies are called ".wav" too. When nothing reads the file, what is wrong with its sound says why.
static bool open_sound_or_movie(track_info& layer, const std::string& path, std::int32_t rate)
{
    message_lines fault;
    {
        const command_messages_kept told;
        if (open_reader_source(layer, ti_source_type::wave, path, rate)) return true;
        fault = told.lines;
        if (open_reader_source(layer, ti_source_type::ffmpeg, path, rate)) return true;
    }
    report_lines(fault);
    return false;
}

// Pictures that don't move show for a second.
int state::still_length() const
{
    const int rate = fpcs_ / 100 + (fpcs_ % 100 >= 50);
    return rate < 1 ? 25 : rate;
}

// `rate` is the composition's.
static bool open_file(track_info& layer, const std::string& path, bool single_image, int still_length,
                      int rate, const composition_context& at)
{
    if (is_directory(path)) return open_folder_sequence(layer, path, still_length, at);
    if (img::is_supported_image(path)) {
        const std::string pattern = single_image ? std::string() : make_sequence_pattern(path);
        if (!single_image && has_too_large_numbers(path))
            command_printf("\"%s\": Frames have numbers up to 2147483647, others open one by one\n",
                           path.c_str());
        return pattern.empty() ? open_image(layer, path, still_length, at)
                               : open_sequence(layer, pattern, still_length, at, path);
    }

    struct reader {
        const char* extension;
        ti_source_type kind;
    };
    static constexpr reader readers[] = {{".rtv", ti_source_type::rtv},
                                         {".cine", ti_source_type::ph_cine},
                                         {".r3d", ti_source_type::r3d},
                                         {".qivf", ti_source_type::qivf}};
    const std::string extension = to_lower(path_extension(path));
    if (extension == ".zplcomp" || extension == ".jivcomp") {
        report_open_error_text(path, path_extension(path) == extension
                                         ? "A composition can't be a layer"
                                         : "The name of a composition ends in \"" + extension + '"');
        return false;
    }
    for (const reader& entry : readers)
        if (extension == entry.extension) return open_reader_source(layer, entry.kind, path, rate);
    if (extension == ".wav") return open_sound_or_movie(layer, path, rate);
    return open_reader_source(layer, ti_source_type::ffmpeg, path, rate);
}

bool state::open_layer_source(const std::string& path, bool single_image, track_info& layer)
{
    if (path.starts_with("shm:/")) {
        if (!open_reader_source(layer, ti_source_type::shmem, path, fpcs_)) return false;
        layer.retime = still_length();
        layer.alpha_type = default_alpha_type_;
        return true;
    }
    return open_patiently(
        layer, path,
        [path, single_image, length = still_length(), rate = fpcs_, at = context()](track_info& opened) {
            return open_file(opened, path, single_image, length, rate, at);
        });
}

bool state::add_file_layer(track_info layer)
{
    const change_by_files change(*this, change_by_files::scope::new_layers);
    // Who opens a file again may have rendered it anew, and older layers share its pictures.
    for (track_info& other : tracks_)
        if (other.path == layer.path && other.mask == layer.mask) other.reload_files();
    layer.held.alpha_is_open = !shell.has_window();
    if (shell.has_window()) layer.alpha_type = default_alpha_type_;
    return add_layer(std::move(layer), true);
}

void state::choose_open_alphas()
{
    const change_by_files change(*this, change_by_files::scope::all_layers);
    for (track_info& layer : tracks_)
        if (std::exchange(layer.held.alpha_is_open, false)) layer.alpha_type = default_alpha_type_;
}

bool state::open_file_as_layer(const std::string& path, bool single_image, bool place_after_selected,
                               bool pair_stereo)
{
    const track_info* const selected = selected_layer();
    if (!selected) place_after_selected = false;
    const int place = selected ? selected->timeline_out_point() : 0;
    note_imported_file_type(path_extension(path));
    track_info opened;
    if (!open_layer_source(path, single_image, opened)) return false;
    const change_by_files change(*this, change_by_files::scope::new_layers);
    if (!add_file_layer(std::move(opened))) return false;

    track_info& layer = layer_at(0);
    if (place_after_selected) {
        layer.begin = place;
        const int end = layer.timeline_end();
        if (end > tm_n_) set_timeline_length(end, true);
        if (end > tm_l_) set_work_area_end(end);
    } else if (!single_image && layer_count() == 1 && layer.source_type == ti_source_type::sequence) {
        const auto& names = *layer.names;
        const auto frame = std::ranges::find(names, path_filename(path)) - names.begin();
        if (frame < std::ssize(names)) set_time(layer.begin + static_cast<double>(frame));
    }
    preload_opened_layer(layer); // where it is now, and from this time on
    if (pair_stereo) pair_stereo_layer();
    return true;
}

bool state::replace_selected_layer(const std::string& path, bool single_image)
{
    track_info source;
    if (!selected_layer() || !open_layer_source(path, single_image, source)) return false;
    track_info* const layer = selected_layer(); // another one may be selected by now
    if (!layer) return false;
    const layer_record before = *layer;
    const bool is_same_sequence =
        !source.mask.empty() && source.mask == layer->mask && source.path == layer->path;
    if (is_same_sequence && layer->range.empty()) { // without frames that are gone for good
        layer->look_at_other_files(before);
        take_files(selected_layer_index());
        return true;
    }
    layer->take_source(source);
    follow_film(before, *layer, {}, false);
    return true;
}

bool state::add_sequence_layer(const std::string& path)
{
    track_info layer;
    const auto open = [path, at = context()](track_info& opened) {
        return open_growing_sequence(opened, path, at);
    };
    return open_patiently(layer, path, open) && add_file_layer(std::move(layer));
}

bool state::open_file_or_sequence(const std::string& path, const std::string& frame_list)
{
    if (!img::is_supported_image(path)) return open_file_as_layer(path, false, false, false);
    track_info layer;
    const auto open = [path, frame_list, at = context()](track_info& opened) {
        const std::string pattern = make_sequence_pattern(path);
        return !pattern.empty() && open_sequence_with_frames(opened, pattern, frame_list, at);
    };
    return open_patiently(layer, path, open) && add_file_layer(std::move(layer));
}

void state::rescan_sequence_layer(int index)
{
    layer_at(index).look_for_files();
    take_files(index);
}

bool state::take_files(int index)
{
    track_info& layer = layer_at(index);
    if (!layer.has_news()) {
        layer.take_newer_movie(); // looks for one that was written over
        return false;
    }
    const change_by_files change(*this, change_by_files::scope::all_layers);
    layer_record before = layer;
    bool is_growth = true;
    std::vector<std::int32_t> places;
    if (!layer.take_newer_movie()) {
        const bool has_looked = layer.held.files && layer.held.files->arrived;
        std::optional<newer_files> files = layer.take_files();
        if (!files) {
            if (has_looked) preload_opened_layer(layer); // what was rendered anew may be broken
            return false;
        }
        is_growth = !files->before;
        if (!files->names.empty()) { // a sequence without any stays as it is
            if (layer.mask == "*") keep_marked_pictures(layer, files->names);
            places = take_sequence_files(layer, std::move(files->names), !is_growth);
        } else if (files->before) { // a movie's frames are others already
            before = *files->before;
            before.begin = layer.begin; // somebody may have moved it since
        }
    }
    follow_film(before, layer, std::move(places), is_growth);
    preload_opened_layer(layer);
    return true;
}

void state::follow_stored_film(const layer_record& stored, track_info& film)
{
    if (film.timeline_out_point() != stored.timeline_out_point()) follow_film(stored, film, {}, false);
}

bool state::rescan_sequences()
{
    if (is_layer_changing()) return false;
    std::optional<change_by_files> change; // one for all
    if (std::ranges::any_of(tracks_, &track_info::has_news))
        change.emplace(*this, change_by_files::scope::all_layers);
    bool changed = false;
    for (int i = 0; i < layer_count(); i++)
        changed |= take_files(i);
    return changed;
}

void state::finish_looks()
{
    if (window_fetches_results) return;
    for (int i = 0; i < layer_count(); i++) {
        if (layer_at(i).held.files) take_files(i);
        layer_at(i).learn_stored_size();
    }
}

} // namespace jiv
