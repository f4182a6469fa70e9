#include "player/shell/composition_files.h"

#include "player/base/command_messages.h"
#include "player/base/paths.h"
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

#include <atomic>
#include <exception>
#include <memory>
#include <stdexcept>
#include <system_error>
#include <thread>

namespace {

// What the composition was opened from or saved as, also without a name for it.
std::string origin;

void keep_in_unsaved_folder()
{
    // The oldest file there makes room for a new one, also when that is written to open this one.
    const bool is_gone = !origin.empty() && !is_regular_file(origin);
    const std::string kept =
        autosave_unsaved_composition(jiv::document(), current_composition_path(), is_gone);
    if (is_regular_file(kept)) origin = kept;
}

// Writes a copy of the composition, which may change meanwhile.
class background_save
{
  public:
    background_save(const std::string& path, const jiv::state& document, bool wait)
        : path_(path), copy_(document)
    {
        try {
            if (!wait) thread_ = std::thread([this] { write(); });
        } catch (const std::system_error&) { // too many threads
        }
        if (!thread_.joinable()) write();
    }
    ~background_save()
    {
        if (thread_.joinable()) thread_.join();
    }
    background_save(const background_save&) = delete;
    background_save& operator=(const background_save&) = delete;

    bool is_done() const { return done_; }
    bool finish(); // false when the composition isn't saved

  private:
    void write();

    std::string path_;
    jiv::state copy_;
    std::uint64_t hash_ = 0;
    std::exception_ptr error_;
    std::atomic<bool> done_ = false;
    std::thread thread_;
};

void background_save::write()
{
    try {
        write_composition_stream(path_, {&copy_}, "zantorplayer.composition");
        hash_ = copy_.composition_hash();
    } catch (...) {
        error_ = std::current_exception();
    }
    done_ = true;
    wake();
}

// Waits for the end and draws the conclusions.
bool background_save::finish()
{
    if (thread_.joinable()) thread_.join();
    try {
        if (error_) std::rethrow_exception(error_);
    } catch (...) {
        report_current_exception(path_);
        note_failed_file();
        return false;
    }
    const std::vector<std::string> incomplete = layers_without_media(path_, copy_);
    for (const std::string& layer : incomplete)
        command_printf("\"%s\": XML files can't hold the pictures or the sound of layer \"%s\"\n",
                       path_.c_str(), layer.c_str());
    if (incomplete.empty()) {
        jiv::document().saved_composition_hash_ = hash_;
        jiv::document().opened_work_ = copy_.work();
    } else
        note_failed_file();
    origin = path_;
    set_current_composition_path(path_);
    add_recent_entry("open", path_, 0);
    return incomplete.empty();
}

std::unique_ptr<background_save> current_save;

// At every beat of the window.
bool look_after_save()
{
    if (current_save && current_save->is_done()) {
        const command_messages_shown messages;
        wait_for_saving();
    }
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
    jiv::state opened = document.new_composition();
    if (!open_in_place(path, opened) || !discard_composition(true)) return false;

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
    const bool wait = !main_window() || is_command_line_running();
    current_save = std::make_unique<background_save>(full_path(path), jiv::document(), wait);
    if (wait) {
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

bool wait_for_saving()
{
    const auto save = std::move(current_save);
    return !save || save->finish();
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
