#include "player/shell/window_placement.h"

#include "player/base/app_folders.h"
#include "player/base/archive.h"
#include "player/base/packer.h"

#include <QByteArray>
#include <QWidget>

namespace {

const char* const file_name = "zantorplayer.window.dat";

} // namespace

void restore_window_placement(QWidget& window)
{
    try {
        io::file file(app_folder_path(app_folder::home) + file_name, "rb");
        io::unpacker unpacked(file);
        io::binary_archive_reader archive(unpacked);
        archive.read_header();
        std::string placement;
        archive.read_array(placement, archive.read_sequence_size());
        window.restoreGeometry(QByteArray::fromStdString(placement));
    } catch (const std::exception&) {
    }
}

void save_window_placement(const QWidget& window)
{
    const std::string folder = app_folder_path(app_folder::home, true);
    if (folder.empty()) return;
    const QByteArray placement = window.saveGeometry();
    try {
        io::file_replacement file(folder + file_name);
        io::packer packed(file);
        io::binary_archive_writer archive(packed);
        archive.write_header();
        archive.write_sequence_size(placement.size());
        archive.write_bytes(placement.data(), placement.size());
        packed.flush();
        file.commit();
    } catch (const std::exception&) {
    }
}
