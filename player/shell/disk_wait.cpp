#include "player/shell/disk_wait.h"

#include "player/base/format_message.h"
#include "player/base/messages.h"
#include "player/base/paths.h"
#include "player/base/text.h"
#include "player/shell/dialog_frame.h"

#include <QApplication>
#include <QLabel>
#include <QProgressDialog>
#include <QTimer>

#include <optional>

static QString text_of(const std::u16string& text)
{
    return QString::fromStdU16String(text);
}

bool show_disk_wait(const std::string& path, const std::function<bool(int ms)>& wait)
{
    constexpr int moment = 500; // in which most files are there
    // Until the user's command has ended: it may name hundreds of files.
    static std::optional<std::string> folder_given_up;
    const std::string folder = path_directory(path);
    if (wait(folder == folder_given_up ? 0 : moment)) return true;
    if (folder == folder_given_up) return false;

    QProgressDialog dialog(dialog_parent());
    dialog.setWindowModality(Qt::WindowModal);
    dialog.setWindowTitle(text_of(translate("disk_wait.title")));
    auto* const label = new QLabel(
        text_of(format_message(translate("disk_wait.text"), std::u16string_view(utf8_to_wide(path)))));
    label->setTextFormat(Qt::PlainText); // a file's name may look like HTML
    dialog.setLabel(label);
    dialog.setCancelButtonText(text_of(translate("disk_wait.give_up")));
    dialog.setRange(0, 0); // nobody knows how long
    QTimer look;
    QObject::connect(&look, &QTimer::timeout, &dialog, [&] {
        if (wait(0)) dialog.accept();
    });
    look.start(50);
    if (dialog.exec() == QDialog::Accepted) return true;
    folder_given_up = folder;
    QTimer::singleShot(0, qApp, [] { folder_given_up.reset(); });
    return false;
}
