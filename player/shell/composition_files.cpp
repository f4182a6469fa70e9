#include "player/shell/composition_files.h"

#include "platform/system.h"
#include "player/base/command_messages.h"
#include "player/base/paths.h"
#include "player/base/thread.h"
#include "player/document/patient_work.h"
#include "player/document/shell_services.h"
#include "player/document/state.h"
#include "player/media/preload.h"
#include "player/media/source_opening.h"
#include "player/net/usage_report.h"
#include "player/persistence/composition_file.h"
#include "player/persistence/recent_files.h"
#include "player/shell/autosave.h"
#include "player/shell/command_line.h"
#include "player/shell/heartbeat.h"
#include "player/shell/main_window.h"
#include "player/shell/small_dialogs.h"
#include "player/shell/workspace.h"
#include "player/widgets/shown_messages.h"

#include <exception>
#include <future>
#include <map>
#include <memory>
#include <stdexcept>
#include <utility>

namespace {

// What the composition was opened from or saved as, also without a name for it.
std::string origin;

// Unsaved work doesn't wait for a server that hangs: it will have the file.
bool has_lost_origin()
{
    constexpr int patience = 1000;
    if (origin.empty()) return false;
    std::future<bool> gone = lib::begin_aside([file = origin] { return !is_regular_file(file); });
    return lib::is_there(gone, patience) && gone.get();
}

void keep_in_unsaved_folder()
{
    // The oldest file there makes room for a new one, also when that is written to open this one.
    const std::string kept =
        autosave_unsaved_composition(jiv::document(), current_composition_path(), has_lost_origin());
    if (is_regular_file(kept)) origin = kept;
}

} // namespace

// A copy of the composition on its way to the disk.
struct background_save {
    std::string path;
    jiv::state copy;
    std::shared_future<std::uint64_t> hash; // of the copy, once it's saved
    std::int64_t begun = platform::clock_ms();
    bool is_kept = false; // in the unsaved folder, too
    std::string kept_as;
    bool is_saved = false;
};

namespace {

std::shared_ptr<background_save> current_save;
// The last one for each path that the user has given up. It may still arrive, but not after later ones.
std::map<std::string, std::shared_future<std::uint64_t>> given_up;

std::shared_ptr<background_save> begin_save(const std::string& path)
{
    const auto save = std::make_shared<background_save>(path, jiv::document());
    save->hash = lib::begin_aside([save, earlier = given_up[path]] {
        if (earlier.valid()) earlier.wait();
        write_composition_stream(save->path, {&save->copy}, "zantorplayer.composition");
        return save->copy.composition_hash();
    });
    return save;
}

// Draws the conclusions, unless the window's heart has done so while a dialog was open.
bool conclude(background_save& save)
{
    if (current_save.get() != &save) return save.is_saved;
    const auto held = std::exchange(current_save, nullptr);
    const std::string& path = save.path;
    std::uint64_t hash = 0;
    try {
        hash = save.hash.get();
    } catch (const std::exception&) {
        report_current_exception(path);
        note_failed_file();
        return false;
    }
    const std::vector<std::string> incomplete = layers_without_media(path, save.copy);
    for (const std::string& layer : incomplete)
        command_printf("\"%s\": XML files can't hold the pictures or the sound of layer \"%s\"\n",
                       path.c_str(), layer.c_str());
    if (incomplete.empty()) {
        jiv::document().saved_composition_hash_ = hash;
        jiv::document().opened_work_ = save.copy.work();
        // A slow disk's saves would take the place of work that has no other one.
        if (!save.kept_as.empty()) remove_file(save.kept_as);
    } else
        note_failed_file();
    origin = path;
    set_current_composition_path(path);
    add_recent_entry("open", path, 0);
    return save.is_saved = incomplete.empty();
}

// A user who ends the player by force, as its disk hangs, finds the work on their own machine.
void keep_meanwhile(background_save& save)
{
    if (std::exchange(save.is_kept, true)) return;
    const std::string before = origin;
    report_lines(keep_unsaved_work());
    if (origin != before) save.kept_as = origin;
}

bool give_up(background_save& save)
{
    if (current_save.get() != &save) return save.is_saved;
    keep_meanwhile(save);
    given_up[save.path] = save.hash;
    current_save = nullptr;
    command_printf("\"%s\": Not saved: its disk doesn't answer\n", save.path.c_str());
    note_failed_file();
    return false;
}

// At every beat of the window.
bool look_after_save()
{
    constexpr int patience = 10'000; // keeping holds up the window, so slow disks get time for many pictures
    const auto save = current_save;
    if (!save) return false;
    const command_messages_shown messages;
    if (lib::is_there(save->hash, 0))
        conclude(*save);
    else if (platform::clock_ms() - save->begun > patience)
        keep_meanwhile(*save);
    return false;
}

bool open_in_place(const std::string& path, jiv::state& opened)
{
    try {
        read_composition_stream(path, {&opened});
        // Files that have moved are found before anybody tries to open them.
        opened.relink_all_layers(path_directory(path), false);
        for (track_info& layer : opened.tracks_) {
            const layer_record stored = layer;
            open_stored_source(layer);
            opened.follow_stored_film(stored, layer);
        }
        opened.find_all_versions();
        return true;
    } catch (const std::exception&) {
        report_current_exception(path);
        note_failed_file();
        return false;
    }
}

bool open(const std::string& path, bool named)
{
    if (!wait_for_saving()) return false; // it may be this file
    clear_preload_queue();
    jiv::state& document = jiv::document();
    const auto read = std::make_shared<jiv::state>(document.new_composition());
    const bool is_open = work_patiently(path, [path, read] { return open_in_place(path, *read); });
    if (!is_open || !discard_composition(true)) return false;

    jiv::state& opened = *read;
    if (document.workspace_mode() == playback_workspace) { // shows neither, and may have been saved without
        opened.pp_visible_ = document.pp_visible_;
        opened.infobar_visible_ = document.infobar_visible_;
    }
    document = std::move(opened);
    document.comparison_enabled_ = false;
    note_imported_file_type(path_extension(path));
    document.note_layer_features();
    apply_workspace();
    document.remember_composition_hash();
    origin = path;
    if (named) {
        set_current_composition_path(path);
        add_recent_entry("open", path, 0);
    }
    if (document.has_audible_audio()) jiv::shell.open_sound();
    for (const track_info& layer : document.tracks_)
        document.preload_opened_layer(layer);
    request_repaint();
    return true;
}

} // namespace

// Pictures are opened when they are shown, but nobody should have to look for the layer that stays empty.
void open_stored_source(track_info& layer)
{
    if (!layer.shmem_source) layer.open_source();
    const bool has_pictures =
        layer.source_type == ti_source_type::image || layer.source_type == ti_source_type::sequence;
    if (!has_pictures || has_source_file(layer)) return;
    const std::string file = layer.source_file();
    report_open_error_text(file, is_special_file(file) ? special_file_text : "No such file or directory");
    note_failed_file();
}

bool open_composition(const std::string& path)
{
    return open(full_path(path), true);
}

bool open_composition_unnamed(const std::string& path)
{
    return open(full_path(path), false);
}

void save_composition_as(const std::string& path)
{
    wait_for_saving();
    current_save = begin_save(full_path(path));
    if (!main_window() || is_command_line_running()) {
        wait_for_saving();
        return;
    }
    static const bool looked_after = (add_heartbeat_job(look_after_save), true);
    static_cast<void>(looked_after);
}

void save_composition()
{
    if (current_composition_path().empty()) throw std::runtime_error("The composition has no file yet");
    save_composition_as(current_composition_path());
}

std::shared_ptr<background_save> save_under_way()
{
    return current_save;
}

bool wait_for_saving(const std::shared_ptr<background_save>& save)
{
    if (save != current_save) return !save || save->is_saved;
    if (!save) return true;
    const auto wait = [&](int ms) { return lib::is_there(save->hash, ms); };
    if (!jiv::shell.await_disk)
        save->hash.wait();
    else if (!jiv::shell.await_disk(save->path, wait))
        return give_up(*save);
    return conclude(*save);
}

bool end_saving()
{
    constexpr int moment = 2000, patience = 8000;
    const auto save = current_save;
    if (!save) return true;
    if (lib::is_there(save->hash, moment)) return conclude(*save);
    keep_meanwhile(*save);
    return lib::is_there(save->hash, patience) ? conclude(*save) : give_up(*save);
}

bool discard_composition(bool autosave)
{
    if (!wait_for_saving()) return false;
    const message_lines loss = autosave ? keep_unsaved_work() : message_lines();
    if (!loss.empty() && main_window() && !is_command_line_running()) {
        if (!may_lose_changes(loss.shown, u"Go on and lose them?")) return false;
    } else if (!loss.empty()) {
        report_lines(loss);
        note_failed_file();
        if (main_window()) return false;
    }
    clear_preload_queue();
    jiv::state& document = jiv::document();
    player_telemetry::instance().send_usage_report(document);
    document.clear_composition();
    document.comparison_enabled_ = false;
    document.remember_composition_hash();
    origin.clear();
    set_current_composition_path({});
    request_repaint();
    return true;
}

message_lines keep_unsaved_work()
{
    try {
        keep_in_unsaved_folder();
        return {};
    } catch (const std::exception&) {
        const command_messages_kept told;
        report_current_exception("Unsaved composition");
        return told.lines;
    }
}
