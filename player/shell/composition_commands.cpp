#include "platform/file.h"
#include "player/base/command_messages.h"
#include "player/base/format_message.h"
#include "player/base/messages.h"
#include "player/base/paths.h"
#include "player/base/text.h"
#include "player/base/usage.h"
#include "player/commands/command_table.h"
#include "player/document/patient_work.h"
#include "player/export/save_words.h"
#include "player/formats/format.h"
#include "player/persistence/composition_file.h"
#include "player/shell/command_line.h"
#include "player/shell/commands.h"
#include "player/shell/composition_exports.h"
#include "player/shell/composition_files.h"
#include "player/shell/composition_size.h"
#include "player/shell/file_dialogs.h"
#include "player/shell/main_window.h"

namespace {

auto with_file(void (*use)(const std::string& path))
{
    return [use](const std::string& path) {
        if (!is_file_name(path)) return false;
        use(path);
        return true;
    };
}

// What --save_mask_as_image and its like are given. Nobody would get the picture or movie that they wait for.
bool names_media(const std::string& path)
{
    const std::string extension = parse_save_words(path).extension;
    return img::is_supported_image(extension) || extension == ".mov" || extension == ".qivf" ||
           extension == ".wav";
}

// A composition may have any name, also that of somebody's notes.
bool holds_something_else(const std::string& path)
{
    const auto there = platform::examine(path);
    const bool is_replaced = there && there->regular && !path.starts_with("/dev/"); // standard output goes on
    return is_replaced && there->size > 0 && !holds_composition(path);
}

void save_composition_to(const std::string& path)
{
    if (is_composition_file_name(path)) return save_composition_as(path);
    const auto is_free = [path, file = full_path(path)] {
        if (!holds_something_else(file)) return true;
        command_printf("\"%s\": Nothing was saved: this would replace a file that isn't a composition\n",
                       path.c_str());
        return false;
    };
    if (names_media(path))
        report_invalid_file_type(path);
    else if (work_patiently(path, is_free))
        return save_composition_as(path);
    note_failed_file();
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

// For other programs, which know nothing of the window's zoom.
std::optional<jiv::state> choose_script_size(const jiv::state& document)
{
    jiv::state script = document, unzoomed = document;
    unzoomed.reset_zoom();
    unzoomed.reset_pan();
    unzoomed.aspect_enabled_ = false;
    const std::optional<jiv::state> chosen = choose_composition_size(unzoomed);
    if (!chosen) return std::nullopt;
    script.set_mask_size(chosen->mask_size().width, chosen->mask_size().height);
    return script;
}

void choose_export(const jiv::state& document)
{
    std::string path = current_composition_path();
    const jiv::state::size size = document.mask_size();
    composition_script type;
    if (!export_composition_as_dialog(
            path, format_message(translate("export_composition_as_title"), size.width, size.height), type))
        return;
    note_exported_file_type(path_extension(path));
    if (type == composition_script::commands) return export_composition_as_command_file(path, document);
    const std::optional<jiv::state> script = choose_script_size(document);
    if (!script) return;
    if (type == composition_script::after_effects)
        export_composition_as_jsx(path, *script);
    else
        export_composition_as_nk(path, *script);
}

bool export_to(const jiv::state& document, const std::string& path)
{
    const std::string extension = to_lower(path_extension(path));
    if (extension == ".jsx")
        export_composition_as_jsx(path, document);
    else if (extension == ".nk")
        export_composition_as_nk(path, document);
    else if (extension == ".zplcmd" || extension == ".jivcmd")
        export_composition_as_command_file(path, document);
    else
        return note_failed_file(), false;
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
         with_file(save_composition_to)},
        {"save_composition", "Saves the current composition", noting_failure(save_composition),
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
