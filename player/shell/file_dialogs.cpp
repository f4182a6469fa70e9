#include "player/shell/file_dialogs.h"

#include "platform/library.h"
#include "player/base/app_folders.h"
#include "player/base/command_messages.h"
#include "player/base/format_message.h"
#include "player/base/messages.h"
#include "player/base/paths.h"
#include "player/base/text.h"
#include "player/base/thread.h"
#include "player/document/patient_work.h"
#include "player/shell/main_window.h"

#include <QDir>
#include <QFile>
#include <QFileDialog>
#include <QGuiApplication>
#include <QMessageBox>

#include <stdexcept>

namespace {

// Patterns have blanks between them: Qt's own dialog knows nothing else.
const char* const media_filters =
    " (*.qivf *.avi *.bmp *.cin *.dpx *.dds *.exr *.sxr *.hdr *.iff *.jpg *.jpeg *.jpe *.mov *.mp4 *.m4v "
    "*.pic *.png *.psd *.rla *.rpf *.sgi *.sgi16 *.rgb *.rgb16 *.tga *.tif *.tiff *.ftif *.tx *.tex *.tvimg "
    "*.wav *.webm *.wmv *.yuv);;QIVF (*.qivf);;AVI (*.avi);;BMP (*.bmp);;CIN (*.cin);;DDS (*.dds);;"
    "DPX (*.dpx);;EXR (*.exr *.sxr);;HDR (*.hdr);;IFF (*.iff);;JPEG (*.jpg *.jpeg *.jpe);;MOV (*.mov);;"
    "MP4 (*.mp4 *.m4v);;PIC (*.pic);;PNG (*.png);;PSD (*.psd);;RLA (*.rla);;RPF (*.rpf);;"
    "SGI (*.sgi *.sgi16 *.rgb *.rgb16);;TGA (*.tga);;TIFF (*.tif *.tiff *.ftif *.tx *.tex);;"
    "TVIMG (*.tvimg);;WAV (*.wav);;WEBM (*.webm);;WMV (*.wmv);;YUV (*.yuv)";
const char* const image_filters =
    "JPEG (*.jpg *.jpeg *.jpe);;PNG (*.png);;PSD (*.psd);;SGI (*.sgi *.sgi16 *.rgb *.rgb16);;TGA (*.tga);;"
    "TIFF (*.tiff *.tif);;DPX (*.dpx);;EXR (*.exr)";
const char* const movie_filters =
    "MP4 Movie (*.mp4);;WEBM Movie (*.webm);;WMV Movie (*.wmv);;TGA Sequence (*.tga);;"
    "SGI Sequence (*.rgb *.rgb16 *.sgi *.sgi16);;PNG Sequence (*.png);;"
    "JPEG Sequence (*.jpg *.jpeg *.jpe);;TIFF Sequence (*.tiff *.tif);;DPX Sequence (*.dpx);;"
    "EXR Sequence (*.exr);;WAV Audio (*.wav);;Quorvane Intermediate Video (*.qivf)";
const char* const script_filters =
    "Zantor Player Command File (*.zplcmd);;After Effects ExtendScript (*.jsx);;Nuke Script (*.nk)";

std::string translated_filter(const char* key, const char* patterns)
{
    return wide_to_utf8(translate(key)) + patterns;
}

// Names of files are bytes, which Qt reads in the encoding of the user's language.
QString to_qt(const std::string& path)
{
    return QFile::decodeName(path.c_str());
}
std::string from_qt(const QString& path)
{
    return QFile::encodeName(path).toStdString();
}

// Where the desktop has no dialog, Qt's own would delete files and whole folders for good.
constexpr QFileDialog::Option no_changes = QFileDialog::ReadOnly;

// GNOME's dialogs show no IMG_0001.JPG where they are asked for *.jpg alone. Others do, and list patterns.
QString for_dialog(const std::string& filters)
{
    if (!platform::has_library("libgtk-3.so.0")) return QString::fromStdString(filters);
    QStringList all = QString::fromStdString(filters).split(";;");
    for (QString& filter : all)
        filter.insert(filter.size() - 1, ' ' + filter.section('(', -1).chopped(1).toUpper());
    return all.join(";;");
}

const std::string& home()
{
    static const std::string path = from_qt(QDir::homePath()) + "/";
    return path;
}

// Qt's own dialog would freeze with a server that hangs, also for a user who wants to save elsewhere.
std::string reachable(const std::string& start)
{
    constexpr int patience = 1000;
    const auto look = lib::begin_aside([folder = path_directory(start)] { return is_directory(folder); });
    return lib::is_there(look, patience) ? start : home() + path_filename(start);
}

bool open_file_dialog(std::string& path, const std::u16string& title, const std::string& filters,
                      const std::string& start)
{
    require_display();
    const QString chosen =
        QFileDialog::getOpenFileName(main_window(), QString::fromStdU16String(title), to_qt(reachable(start)),
                                     for_dialog(filters), nullptr, no_changes);
    if (chosen.isEmpty()) return false;
    path = from_qt(chosen);
    return true;
}

// Keeps the folder of what is chosen.
bool open_file_dialog_from(std::string& folder, std::string& path, const std::u16string& title,
                           const std::string& filters)
{
    if (!open_file_dialog(path, title, filters, folder)) return false;
    folder = path_directory(path);
    return true;
}

bool save_file_dialog(std::string& path, const std::u16string& title, const std::string& filters,
                      const std::string& start)
{
    require_display();
    QString selected;
    const QString answer =
        QFileDialog::getSaveFileName(main_window(), QString::fromStdU16String(title), to_qt(reachable(start)),
                                     for_dialog(filters), &selected);
    if (answer.isEmpty()) return false;
    const std::string chosen = from_qt(answer);
    const std::string complete = add_default_extension(chosen, selected.toStdString(), filters);
    // The dialog has asked about the name that it knew.
    const auto is_free = [complete] { return !is_regular_file(complete); };
    if (complete != chosen && !work_patiently(complete, is_free) && !may_replace(complete)) return false;
    path = complete;
    return true;
}

bool save_file_dialog_from(std::string& folder, std::string& path, const std::u16string& title,
                           const std::string& filters)
{
    const std::string start = !path.empty() ? path : !folder.empty() ? folder : home();
    if (!save_file_dialog(path, title, filters, start)) return false;
    folder = path_directory(path);
    return true;
}

} // namespace

void require_display()
{
    if (QGuiApplication::platformName() != "offscreen") return;
    note_failed_file();
    throw std::runtime_error("There is no display to show a dialog on");
}

bool may_replace(const std::string& path, int frames)
{
    const char* const question = frames > 1 ? "replace_frames_question" : "replace_file_question";
    QMessageBox box(QMessageBox::Warning, "Zantor Player",
                    QString::fromStdU16String(
                        format_message(translate(question), utf8_to_wide(path_filename(path)), frames)),
                    QMessageBox::Yes | QMessageBox::No, main_window());
    box.setTextFormat(Qt::PlainText);
    box.setDefaultButton(QMessageBox::No);
    return box.exec() == QMessageBox::Yes;
}

bool open_media_dialog(std::string& path, const std::u16string& title)
{
    static std::string folder = home();
    if (!path.empty()) folder = path_directory(path);
    return open_file_dialog_from(folder, path, title, translated_filter("all_formats_filter", media_filters));
}

bool open_command_file_dialog(std::string& path)
{
    static std::string folder = home();
    return open_file_dialog_from(folder, path, translate("execute_cmdfile.title"),
                                 translated_filter("zplcmd_filter", " (*.zplcmd)"));
}

bool open_composition_dialog(std::string& path)
{
    static std::string folder = home();
    return open_file_dialog_from(folder, path, translate("open_composition_title"),
                                 translated_filter("zantorplayer_composition_filter", " (*.zplcomp)"));
}

bool save_image_dialog(std::string& path, const std::u16string& title)
{
    static std::string folder;
    return save_file_dialog_from(folder, path, title, image_filters);
}

bool save_movie_dialog(std::string& path, const std::u16string& title)
{
    static std::string folder;
    return save_file_dialog_from(folder, path, title, movie_filters);
}

bool save_composition_as_dialog(std::string& path)
{
    static std::string folder;
    if (!path.empty()) path = replace_extension(path, ".zplcomp"); // older ones have other types
    return save_file_dialog_from(folder, path, translate("save_composition_as_title"),
                                 translated_filter("zantorplayer_composition_filter", " (*.zplcomp)"));
}

bool export_composition_as_dialog(std::string& path, const std::u16string& title, composition_script& type)
{
    const std::string start = path.empty() ? home() : replace_extension(path, ".zplcmd");
    if (!save_file_dialog(path, title, script_filters, start)) return false;
    const std::string extension = to_lower(path_extension(path));
    type = extension == ".jsx"  ? composition_script::after_effects
           : extension == ".nk" ? composition_script::nuke
                                : composition_script::commands;
    return true;
}

bool show_import_lookup_table_dialog(std::string& path)
{
    return open_file_dialog(path, translate("import_lookup_table_title"),
                            translated_filter("lookup_table_filter", " (*.cms *.cube *.lut *.3dl *.ocio)"),
                            app_folder_path(app_folder::lookup_tables));
}

bool show_export_lookup_table_dialog(std::string& path)
{
    static std::string folder;
    path.clear();
    return save_file_dialog_from(folder, path, translate("export_lookup_table_title"),
                                 translated_filter("lookup_table_filter", " (*.cms *.cube *.lut *.3dl)"));
}

bool choose_directory_dialog(const std::u16string& title, std::string& folder)
{
    require_display();
    const QString chosen =
        QFileDialog::getExistingDirectory(main_window(), QString::fromStdU16String(title),
                                          to_qt(reachable(folder)), QFileDialog::ShowDirsOnly | no_changes);
    if (chosen.isEmpty()) return false;
    folder = ensure_trailing_slash(from_qt(chosen));
    return true;
}

std::string add_default_extension(const std::string& chosen, std::string_view selected,
                                  std::string_view filters)
{
    const std::string known = to_lower(path_extension(chosen));
    for (const char end : {' ', ')'})
        if (!known.empty() && filters.find("*" + known + end) != filters.npos) return chosen;
    const std::size_t pattern = selected.find("(*.");
    if (pattern == selected.npos) return chosen;
    const std::size_t begin = pattern + 2, end = selected.find_first_of(" ;)", begin);
    if (end == selected.npos) return chosen;
    return chosen + std::string(selected.substr(begin, end - begin));
}
