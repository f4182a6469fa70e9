#include "platform/path.h"
#include "platform/system.h"
#include "platform/thread.h"
#include "player/base/app_folders.h"
#include "player/base/command_messages.h"
#include "player/base/messages.h"
#include "player/base/parallel.h"
#include "player/base/paths.h"
#include "player/base/streams.h"
#include "player/base/thread.h"
#include "player/document/patient_work.h"
#include "player/document/shell_services.h"
#include "player/export/save_job.h"
#include "player/formats/exr_format.h"
#include "player/image/skin.h"
#include "player/media/preload.h"
#include "player/movies/wave_context.h"
#include "player/net/handover.h"
#include "player/net/http_server.h"
#include "player/net/usage_report.h"
#include "player/shell/application.h"
#include "player/shell/cache_marks.h"
#include "player/shell/command_line.h"
#include "player/shell/commands.h"
#include "player/shell/disk_wait.h"
#include "player/shell/document_hooks.h"
#include "player/shell/heartbeat.h"
#include "player/shell/key_definitions.h"
#include "player/shell/main_window.h"
#include "player/shell/settings_files.h"
#include "player/shell/ui_scale.h"
#include "player/shell/view.h"
#include "player/shell/window_areas.h"
#include "player/widgets/shown_messages.h"
#include "player/widgets/ui_fonts.h"

#include <QApplication>
#include <QIcon>

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <optional>
#include <utility>

namespace {

// Later folders replace keys and texts of earlier ones.
void load_in_turn(void (*load)(const std::string& path), const std::string& name)
{
    for (const app_folder folder : {app_folder::config, app_folder::site, app_folder::home}) {
        const std::string path = app_folder_path(folder);
        if (!path.empty()) load(path + name);
    }
}

void load_skin()
{
    try {
        io::file file(app_folder_path(app_folder::program) + "zantorplayer.dat", "rb");
        load_skin_images(file, ui_scale_factor());
    } catch (const std::exception& error) {
        const command_messages_on messages;
        report_exception("zantorplayer.dat", error);
    }
}

// Another player may have the words instead of this one. Returns the exit status then.
std::optional<int> hand_over(std::vector<std::string> words)
{
    const auto asks = [](const std::string& word) {
        return is_heard_at_start(word) && word != "--enable_cpu_render";
    };
    if (std::none_of(words.begin(), words.end(), asks)) return {};
    prepare_for_another_player(words);
    const int error = hand_over_command_line(words);
    if (error == 0) return 0;
    if (error == EMSGSIZE) {
        std::fputs("zantorplayer: the command line is too long for a running player\n", stderr);
        return 1;
    }
    std::fprintf(stderr, "zantorplayer: no running player has taken the command line: %s\n",
                 platform::error_text(error).c_str());
    return 1;
}

// Threads inherit the priority of the one that makes them. Made now, none is held back like the preload
// threads, which may be the first to ask for help.
void start_pool_threads(TUtils::ThreadManager& threads)
{
    struct nothing final : TUtils::MultiThreaded {
        int runWorker(std::atomic<int>*, std::atomic<int>*, int, int) override { return 0; }
        bool oneShareMayDoAll() const override { return true; }
    } job;
    threads.run(0, &job, nullptr, 0);
}

// Qt waits for ever for a thread that the system has refused, and drivers of displays end the program. Tries
// whether there is room for those that they start.
bool has_room_for_threads()
{
    static std::atomic<std::uint32_t> end{0};
    const auto wait = [](void*) {
        while (end == 0)
            platform::wait_on(end, 0);
    };
    std::array<platform::thread, 6> threads;
    std::size_t started = 0;
    while (started < threads.size() && threads[started].start(wait, nullptr) == 0)
        ++started;
    end = 1;
    platform::wake_all(&end);
    for (std::size_t i = 0; i < started; ++i)
        threads[i].join();
    return started == threads.size();
}

int run_application(const std::vector<std::string>& words)
{
    init_ui_fonts(ui_scale_factor());
    load_in_turn(load_key_definitions, "keydefs.txt");
    load_in_turn(load_message_file, "messages.txt");
    areas().property_panel.build_sections();
    load_startup_settings();
    // A user who has double-clicked a file on a server that hangs sees that; a script waits.
    const bool is_seen = !is_without_display() && std::ranges::find(words, "--exit") == words.end();
    if (is_seen) jiv::shell.await_disk = show_disk_wait;
    auto opening = std::make_unique<jiv::opening_together>();
    process_command_line(words);
    const bool failed = has_failed_file();
    const int status = run_main_window(std::move(opening), take_file_faults());
    return failed && status == 0 ? 1 : status;
}

} // namespace

int main(int argc, char** argv)
{
    platform::prepare_process();
    register_player_commands();
    std::vector<std::string> words(argv, argv + argc);
    // Desktops that start again what ran at the last logout add a name for that.
    if (words.size() > 2 && words[1] == "-session") words.erase(words.begin() + 1, words.begin() + 3);
    if (const std::optional<int> status = hand_over(words)) return *status;
    if (!has_room_for_threads()) {
        std::fputs("zantorplayer: the system allows no more threads for this user or program\n", stderr);
        return 1;
    }
    use_opengl(std::find(words.begin(), words.end(), "--enable_cpu_render") == words.end());

    application_object();
    connect_document();
    watch_frame_cache();
    load_skin();
    QApplication::setWindowIcon(QIcon(QApplication::applicationDirPath() + "/zantorplayer.png"));

    std::unique_ptr<TUtils::ThreadManager> threads(TUtils::createThreadManager());
    if (threads) start_pool_threads(*threads);
    global_thread_manager = threads.get();
    img::exr_set_thread_count(std::min(TUtils::getNumThreads(), TUtils::mostUsefulThreads()));
    int status;
    {
        const auto run = [](const std::vector<std::string>& line) {
            ui::cancel_focus(); // what is being typed was meant for the layer that is selected now
            const std::string folder = sender_folder(line);
            if (!work_patiently(folder, [folder] { return is_directory(folder), true; })) return;
            const platform::other_directory there(folder);
            process_command_line(line);
            // The sender doesn't hear of them.
            const std::string faults = take_file_faults();
            if (!faults.empty() && jiv::shell.has_window() && !exit_requested()) show_messages(faults);
            request_repaint();
        };
        const attached_cmds_handler receiver(handover_port, run, is_user_busy, nullptr);
        status = run_application(words);
    }
    http_end();
    const bool reports_ended = player_telemetry::instance().stop(1000);
    const bool loaders_ended = stop_wave_loaders();
    const bool saves_ended = save_job::stop_all();
    if (!stop_preload_threads() || !loaders_ended || !saves_ended || !reports_ended || lib::threads_aside) {
        // One still waits for a disk or the network and would meet what destructors leave.
        std::fflush(nullptr);
        std::_Exit(status);
    }
    global_thread_manager = nullptr;
    threads.reset();
    destroy_application_object();
    return status;
}
