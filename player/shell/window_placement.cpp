#include "player/shell/window_placement.h"

#include "player/base/app_folders.h"
#include "player/base/archive.h"
#include "player/base/packer.h"

#include <QByteArray>
#include <QScreen>
#include <QStyle>
#include <QWidget>

namespace {

const char* const file_name = "zantorplayer.window.dat";

} // namespace

QSize largest_window_size(const QWidget& window)
{
    const QSize frame = window.isVisible() ? window.frameGeometry().size() - window.size()
                                           : QSize(0, window.style()->pixelMetric(QStyle::PM_TitleBarHeight));
    return window.screen()->availableSize() - frame;
}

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
        window.resize(window.size().boundedTo(largest_window_size(window)));
    } catch (const std::exception&) {
    }
}

void save_window_placement(QWidget& window, const QRect& normal)
{
    const std::string folder = app_folder_path(app_folder::home, true);
    if (folder.empty()) return;
    const Qt::WindowStates state = window.windowState();
    if (state & (Qt::WindowMaximized | Qt::WindowFullScreen)) {
        // Qt has forgotten it when the window was both, one after the other.
        window.setWindowState(Qt::WindowNoState);
        window.setGeometry(normal);
        window.setWindowState(state);
    }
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
