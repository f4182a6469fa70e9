#include "platform/system.h"
#include "player/base/app_folders.h"
#include "player/base/messages.h"
#include "player/base/parallel.h"
#include "player/media/preload.h"
#include "player/shell/application.h"
#include "player/shell/command_line.h"
#include "player/shell/commands.h"
#include "player/shell/main_window.h"

#include <QApplication>
#include <QIcon>

#include <cstdio>
#include <cstdlib>
#include <memory>

namespace {

// Later folders replace texts of earlier ones.
void load_messages()
{
    for (const app_folder folder : {app_folder::config, app_folder::site, app_folder::home}) {
        const std::string path = app_folder_path(folder);
        if (!path.empty()) load_message_file(path + "messages.txt");
    }
}

int run_application(const std::vector<std::string>& words)
{
    load_messages();
    register_player_commands();
    process_command_line(words);
    const bool failed = has_failed_save();
    const int status = run_main_window();
    return failed && status == 0 ? 1 : status;
}

} // namespace

int main(int argc, char** argv)
{
    platform::prepare_process();
    application_object();
    QApplication::setWindowIcon(QIcon(QApplication::applicationDirPath() + "/zantorplayer.png"));

    std::unique_ptr<TUtils::ThreadManager> threads(TUtils::createThreadManager());
    global_thread_manager = threads.get();
    const int status = run_application({argv, argv + argc});
    if (!stop_preload_threads()) {
        // One still waits for a disk and would meet what destructors leave.
        std::fflush(nullptr);
        std::_Exit(status);
    }
    global_thread_manager = nullptr;
    threads.reset();
    destroy_application_object();
    return status;
}
