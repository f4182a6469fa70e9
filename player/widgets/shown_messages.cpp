#include "player/widgets/shown_messages.h"

#include "player/base/command_messages.h"
#include "player/base/text.h"

#include <QApplication>
#include <QMessageBox>
#include <QPointer>
#include <QThread>
#include <QTimer>

#include <utility>

namespace {

constexpr int most_lines = 20; // of a folder full of damaged files

QString gathered;
int line_count = 0;

// No window is active yet when a dialog has just closed.
QWidget* parent_of_box()
{
    if (QWidget* const active = QApplication::activeWindow()) return active;
    for (QWidget* const window : QApplication::topLevelWidgets())
        if (window->isVisible() && window->windowType() == Qt::Window) return window;
    return nullptr;
}

void add_line(const std::string& line)
{
    if (++line_count <= most_lines) gathered += QString::fromStdString(line);
}

void fill_box(QMessageBox& box)
{
    box.setWindowTitle("Zantor Player");
    box.setIcon(QMessageBox::Warning);
    box.setTextFormat(Qt::PlainText); // names of files may look like HTML
    if (line_count > most_lines) gathered += "...";
    box.setText(std::exchange(gathered, {}).trimmed());
    line_count = 0;
}

void show_gathered()
{
    if (line_count == 0) return;
    QMessageBox box(parent_of_box());
    fill_box(box);
    box.exec();
}

} // namespace

void show_messages(const std::string& lines)
{
    static QPointer<QMessageBox> last;
    const std::string unread = last ? last->text().toStdString() + '\n' : std::string();
    delete last;
    for (const std::string& line : split_at_char(unread + lines, '\n'))
        if (!line.empty()) add_line(line + '\n');
    QMessageBox* const box = last = new QMessageBox(parent_of_box());
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->setWindowModality(Qt::NonModal);
    fill_box(*box);
    box->show();
}

thread_local const command_messages_shown* command_messages_shown::innermost = nullptr;

command_messages_shown::command_messages_shown()
    : outer_(std::exchange(innermost, this)), loops_(QThread::currentThread()->loopLevel())
{
    command_message_hook = hear;
}

command_messages_shown::~command_messages_shown()
{
    innermost = outer_;
    // Not before the event is done with: a program whose files were dropped here waits for that.
    if (!outer_ && line_count > 0) QTimer::singleShot(0, qApp, show_gathered);
}

void command_messages_shown::hear(const std::string& line)
{
    if (!innermost || QThread::currentThread()->loopLevel() > innermost->loops_) return;
    add_line(line);
}
