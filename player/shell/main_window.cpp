#include "player/shell/main_window.h"

#include "platform/system.h"
#include "player/shell/application.h"

#include <QApplication>
#include <QMainWindow>
#include <QSocketNotifier>

#include <cstdio>
#include <memory>

namespace {

QMainWindow* window = nullptr;
bool exit_flag = false;
bool transient = false;
QSize pending_size;

} // namespace

int run_main_window()
{
    if (exit_flag) return 0;

    const auto owner = std::make_unique<QMainWindow>();
    window = owner.get();
    window->resize(1360, 920);
    window->setMinimumSize(440, 330);
    window->setWindowTitle("Zantor Player "); // the blank at the end belongs to it
    window->show();
    if (!pending_size.isEmpty()) set_window_size(pending_size.width(), pending_size.height());

    // Whoever ends the player from a terminal or with the session finds settings and work kept all the same.
    QSocketNotifier termination(platform::watch_for_termination(), QSocketNotifier::Read);
    QObject::connect(&termination, &QSocketNotifier::activated, [&termination] {
        termination.setEnabled(false);
        request_exit();
    });
    if (is_without_display())
        std::fputs("No display: running without a window. Ctrl+C ends the player.\n", stderr);

    const int status = application_object()->exec();
    window = nullptr;
    return status;
}

void request_exit()
{
    exit_flag = true;
    if (window) window->close();
}

bool exit_requested()
{
    return exit_flag;
}

void set_transient(bool on)
{
    transient = on;
}

bool is_transient()
{
    return transient;
}

void set_window_size(int width, int height)
{
    if (!window) {
        pending_size = QSize(width, height);
        return;
    }
    if (window->windowState() & (Qt::WindowFullScreen | Qt::WindowMaximized | Qt::WindowMinimized)) return;
    const QRect old = window->geometry();
    window->resize(width, height);
    // The minimum size may have made it larger than asked for.
    const auto half = [](int length) { return (length + 1) / 2; };
    window->move(window->x() + half(old.width()) - half(window->width()),
                 window->y() + half(old.height()) - half(window->height()));
}
