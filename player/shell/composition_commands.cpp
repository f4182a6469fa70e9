#include "player/commands/command_table.h"
#include "player/shell/commands.h"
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

} // namespace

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
        {"new_composition", "Discards the current composition", [] { discard_composition(true); }},
    });
}
