#include "player/shell/settings_files.h"

#include "player/base/app_folders.h"
#include "player/base/command_messages.h"
#include "player/base/paths.h"
#include "player/document/state.h"
#include "player/persistence/composition_file.h"
#include "player/persistence/damaged_file.h"
#include "player/shell/window_areas.h"
#include "player/shell/workspace.h"

namespace {

const char* const file_name = "zantorplayer.settings.dat";
file_condition old = file_condition::whole;

} // namespace

void load_startup_settings()
{
    const std::string folder = app_folder_path(app_folder::home);
    const std::string path = folder + file_name;
    if (folder.empty() || is_missing(path)) return;
    jiv::state& document = jiv::document();
    // All of them or none.
    jiv::state read = document;
    pp_state sections;
    try {
        read_settings_stream(path, {&read, &sections});
    } catch (const std::exception& error) {
        const command_messages_on messages;
        report_current_exception(path);
        old = condition_told_by(error);
        return;
    }
    document = std::move(read);
    areas().property_panel.apply_section_states(sections.open);
    if (document.caching_disabled()) document.set_disable_caching(true);
    apply_workspace();
    document.remember_composition_hash();
}

void save_startup_settings()
{
    const std::string folder = app_folder_path(app_folder::home, true);
    if (folder.empty() || old == file_condition::unreadable) return;
    pp_state sections;
    areas().property_panel.section_states(sections.open);
    try {
        if (old == file_condition::damaged) keep_damaged_file(folder + file_name);
        old = file_condition::whole;
        write_settings_stream(folder + file_name, {&jiv::document(), &sections}, "zantorplayer.settings");
    } catch (const std::exception&) {
        const command_messages_on messages;
        report_current_exception(folder + file_name);
    }
}
