#include "player/shell/disk_wait.h"

#include "player/base/format_message.h"
#include "player/base/messages.h"
#include "player/base/text.h"
#include "player/shell/dialog_frame.h"

#include <QLabel>
#include <QProgressDialog>
#include <QTimer>

static QString text_of(const std::u16string& text)
{
    return QString::fromStdU16String(text);
}

bool show_disk_wait(const std::string& path, const std::function<bool(int ms)>& wait)
{
    constexpr int moment = 500; // in which most files are there
    if (wait(moment)) return true;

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
    return dialog.exec() == QDialog::Accepted;
}
