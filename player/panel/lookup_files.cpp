#include "player/panel/lookup_files.h"

#include "platform/environment.h"
#include "player/base/command_messages.h"
#include "player/base/paths.h"
#include "player/base/text.h"
#include "player/base/usage.h"
#include "player/document/shell_services.h"
#include "player/fields/layer_fields.h"

namespace {

bool is_configuration(const std::string& path)
{
    return to_lower(path_extension(path)) == ".ocio";
}

// "config.ocio,@log,display,view": what isn't chosen is empty, and left out at the end.
std::string name_with_settings(std::string name, const jiv::ocio_settings& chosen)
{
    const std::string parts[] = {(chosen.logarithmic ? "@" : "") + chosen.color_space, chosen.display,
                                 chosen.view};
    for (const std::string& part : parts)
        name += "," + part;
    return name.substr(0, name.find_last_not_of(',') + 1);
}

} // namespace

void import_lookup_table_file(jiv::state& document, const std::string& path)
{
    std::string name = path;
    if (is_configuration(path)) {
        usage.ocio_files_used = true;
        jiv::ocio_settings chosen;
        if (!jiv::shell.choose_ocio_settings(path, chosen)) return;
        name = name_with_settings(path, chosen);
    }
    try {
        img::lookup_table table;
        import_lookup_table_hook(name, table);
        document.set_lookup_table(name, table);
        set_selected_layer_lookup(document, name);
    } catch (...) {
        const command_messages_on messages;
        report_current_exception(path);
    }
}

void export_lookup_table_file(jiv::state& document, bool with_cc)
{
    const track_info* const layer = document.selected_layer();
    if (!layer) return;
    const track_info::encoding source = layer->source_encoding();
    const bool srgb = source.is_integer && !source.is_log;
    const img::lookup_table table =
        with_cc ? layer->tf.bake_lookup_table(srgb, true) : layer->tf.bake_table_only(srgb);
    std::string path;
    if (!jiv::shell.name_lookup_table(path) || path.empty()) return;
    note_exported_file_type(path_extension(path));
    try {
        export_lookup_table_hook(path, table);
    } catch (...) {
        const command_messages_on messages;
        report_current_exception(path);
    }
}

std::string ocio_configuration()
{
    const std::string path = platform::get_environment("OCIO").value_or("");
    return is_configuration(path) && is_regular_file(path) ? path : "";
}

void set_selected_layer_lookup(jiv::state& document, const std::string& name)
{
    track_info* const layer = document.selected_layer();
    if (!layer) return;
    const auto found = document.lookup_tables().find(name);
    if (found == document.lookup_tables().end()) return layer->clear_lookup_table();
    layer->set_lookup_table(found->first, found->second);
    if (name.find(".ocio") != name.npos)
        usage.ocio_files_used = true;
    else if (name.find(".lut") != name.npos)
        usage.lut_files_used = true;
}
