#include "player/base/paths.h"
#include "player/base/text.h"
#include "player/base/usage.h"
#include "player/commands/command_table.h"
#include "player/shell/commands.h"
#include "player/shell/composition_exports.h"
#include "player/shell/composition_files.h"
#include "player/shell/file_dialogs.h"
#include "player/shell/main_window.h"

namespace {

auto with_file(void (*use)(const std::string& path))
{
    return [use](const std::string& path) {
        if (!path.empty()) use(path);
        return !path.empty();
    };
}

void choose_composition()
{
    std::string path;
    if (open_composition_dialog(path)) open_composition(path);
}

void name_composition()
{
    std::string path = current_composition_path();
    if (save_composition_as_dialog(path)) save_composition_as(path);
}

void choose_export()
{
    std::string path = current_composition_path();
    composition_script type;
    if (!export_composition_as_dialog(path, type)) return;
    note_exported_file_type(path_extension(path));
    switch (type) {
    case composition_script::after_effects:
        return export_composition_as_jsx(path);
    case composition_script::nuke:
        return export_composition_as_nk(path);
    case composition_script::commands:
        return export_composition_as_command_file(path);
    }
}

bool export_to(const std::string& path)
{
    const std::string extension = to_lower(path_extension(path));
    if (extension == ".jsx")
        export_composition_as_jsx(path);
    else if (extension == ".nk")
        export_composition_as_nk(path);
    else if (extension == ".zplcmd" || extension == ".jivcmd")
        export_composition_as_command_file(path);
    else
        return false;
    return true;
}

} // namespace

std::string pressed_command(const std::string& command)
{
    return command == "save_composition" && current_composition_path().empty() ? "save_composition_as"
                                                                               : command;
}

void register_composition_commands()
{
    register_commands({
        {"save_composition_as", "Open the Save Composition As dialog", name_composition},
        {"save_composition_as=filename", "Saves the current composition as 'filename'",
         with_file(save_composition_as)},
        {"save_composition", "Saves the current composition", save_composition,
         [] { return !current_composition_path().empty(); }},
        {"open_composition", "Open the Open Composition dialog", choose_composition},
        {"open_composition=filename", "Open the composition 'filename'",
         with_file([](const std::string& path) { open_composition(path); })},
        {"export_composition_as", "Open the Export Composition As dialog", choose_export},
        {"export_composition_as=filename",
         "Exports the current composition as 'filename', which should end with .jsx,\n  .nk or .jivcmd",
         export_to},
        {"new_composition", "Discards the current composition", [] { discard_composition(true); }},
    });
}
