#include "player/shell/composition_exports.h"

#include "platform/replace_file.h"
#include "platform/system.h"
#include "player/base/command_messages.h"
#include "player/base/paths.h"
#include "player/document/patient_work.h"
#include "player/export/after_effects_script.h"
#include "player/export/command_file.h"
#include "player/export/left_out.h"
#include "player/export/nuke_script.h"
#include "player/export/script_text.h"
#include "player/shell/main_window.h"

namespace {

bool write_lines(const std::string& path, const std::string& lines)
{
    platform::file_replacement file;
    if (const int error = file.open(path)) {
        report_create_error(path, error, platform::error_text(error));
        return false;
    }
    int error = file.write(lines.data(), std::ssize(lines));
    if (!error) error = file.commit();
    if (error) report_io_exception(io::write_error(path, error));
    return error == 0;
}

void write_text(const std::string& path, const std::string& text, const std::string& left_out)
{
    const auto write = [path, lines = to_crlf(text)] { return write_lines(path, lines); };
    if (!work_patiently(path, write)) return note_failed_file();
    if (!left_out.empty()) command_printf("\"%s\": Left out: %s\n", path.c_str(), left_out.c_str());
}

} // namespace

void export_composition_as_jsx(const std::string& path, const jiv::state& document)
{
    const std::string file = path_filename(current_composition_path());
    std::string text;
    write_after_effects_script(text, document, file.empty() ? "unnamed.zplcomp" : file);
    write_text(path, text, left_out_of_after_effects_script(document));
}

void export_composition_as_nk(const std::string& path, const jiv::state& document)
{
    std::string text;
    write_nuke_script(text, document);
    write_text(path, text, left_out_of_nuke_script(document));
}

void export_composition_as_command_file(const std::string& path, const jiv::state& document)
{
    std::string text;
    write_command_file(text, document);
    write_text(path, text, left_out_of_command_file(document));
}
