#include "player/shell/main_window.h"

#include "platform/system.h"
#include "player/base/command_messages.h"
#include "player/base/messages.h"
#include "player/base/paths.h"
#include "player/document/shell_services.h"
#include "player/document/state.h"
#include "player/export/save_job.h"
#include "player/shell/application.h"
#include "player/shell/composition_files.h"
#include "player/shell/disk_wait.h"
#include "player/shell/heartbeat.h"
#include "player/shell/menu_bar.h"
#include "player/shell/popup_menus.h"
#include "player/shell/progress_dialog.h"
#include "player/shell/settings_files.h"
#include "player/shell/small_dialogs.h"
#include "player/shell/ui_scale.h"
#include "player/shell/view.h"
#include "player/shell/window_placement.h"
#include "player/views/image_widget.h"
#include "player/widgets/shown_messages.h"
#include "player/widgets/window_layout.h"

#include <QApplication>
#include <QBasicTimer>
#include <QCloseEvent>
#include <QCursor>
#include <QScreen>
#include <QSessionManager>
#include <QSocketNotifier>
#include <QStyle>
#include <QTimer>
#include <QTimerEvent>
#include <QVBoxLayout>
#include <QWindow>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <utility>

namespace {

bool exit_flag = false;

// Where nobody answers, changes that can't be kept are lost, and the program's exit status has to tell.
bool keep_work_unasked()
{
    const command_messages_on messages;
    const bool is_saved = end_saving();
    const message_lines loss = keep_unsaved_work();
    report_lines(loss);
    return is_saved && loss.empty();
}

// No QMainWindow: Plasma 6 asks one for its menu bar, and Qt crashes if that is in a row with more.
class player_window final : public QWidget
{
  public:
    player_window()
    {
        auto* const layout = new QVBoxLayout(this);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->setMenuBar(make_menu_bar());
    }

    QWidget* view = nullptr; // all below the menu bar
    bool somebody_answers = !is_without_display();
    bool work_was_lost = false;
    QRect normal_place; // what it has without the whole screen
    // GNOME would take the place of a window that opens in full screen for that of its frame, and give back a
    // smaller one. So it grows once it's seen, while what is in it begins as in full screen.
    bool begins_full_screen = false;

    bool is_full_screen() const { return isFullScreen() || begins_full_screen; }
    void follow_state()
    {
        if (is_full_screen() == was_full_screen_) return;
        was_full_screen_ = is_full_screen();
        follow_full_screen(); // before the menu bar: with OpenGL a new size is painted at once
        layout()->menuBar()->setVisible(!was_full_screen_);
        request_repaint();
    }

    // A user who ends the player from a terminal or with the session finds settings and work kept all the
    // same.
    void end_unasked()
    {
        somebody_answers = false;
        request_exit();
    }
    // Desktops tell their programs before they ask their user, who may still call it off. Exports go on.
    void prepare_session_end(QSessionManager& session)
    {
        const command_messages_shown messages;
        const bool is_saved = end_saving();
        if (is_saved && keep_unsaved_work().empty()) return;
        session.allowsErrorInteraction(); // waits for the desktop, which mustn't wait for our question
        session.cancel();
        if (is_saved) ask_to_close();
    }

  private:
    bool eventFilter(QObject* /*receiver*/, QEvent* event) override
    {
        // The session has ended. Qt would close dialogs first, and some of them ask.
        const bool ends = event->type() == QEvent::Quit && event->spontaneous();
        if (ends) end_unasked();
        return ends;
    }
    void closeEvent(QCloseEvent* event) override
    {
        if (!somebody_answers) work_was_lost = !keep_work_unasked();
        if (!somebody_answers || may_lose_ || may_close()) return QWidget::closeEvent(event);
        event->ignore();
        exit_flag = false;
    }
    // Once everything is safe, or its user doesn't mind.
    bool may_close()
    {
        const command_messages_shown messages;
        if (!save_under_way() && !progress_dialog_open() && keep_unsaved_work().empty()) return true;
        ask_to_close();
        return false;
    }
    // Later: a session that ends meanwhile has to be able to close the window.
    void ask_to_close()
    {
        if (std::exchange(is_asking_, true)) return;
        QTimer::singleShot(0, this, [this, save = save_under_way()] {
            const command_messages_shown messages;
            // A user who has just pressed Ctrl+S believes that it's saved.
            may_lose_ = wait_for_saving(save) && may_give_up_export() &&
                        may_lose_changes(keep_unsaved_work().shown, u"Close the player and lose them?");
            if (may_lose_) request_exit();
            may_lose_ = is_asking_ = false;
        });
    }
    bool may_give_up_export()
    {
        return !progress_dialog_open() || loss_dialog(translate("save_as_sequence.closing_question"),
                                                      translate("save_as_sequence.give_up"), this);
    }

    // The window manager has keys of its own for the full screen.
    void changeEvent(QEvent* event) override
    {
        QWidget::changeEvent(event);
        if (event->type() != QEvent::WindowStateChange) return;
        settling_.stop(); // the last size was that of another state
        follow_state();
    }

    void moveEvent(QMoveEvent* event) override
    {
        QWidget::moveEvent(event);
        request_repaint(); // patterns of stereo views are bound to the screen
        settling_.start(settling_time, this);
    }
    void resizeEvent(QResizeEvent* event) override
    {
        QWidget::resizeEvent(event);
        settling_.start(settling_time, this);
    }
    // A window that is maximised may hear of its new size first.
    void timerEvent(QTimerEvent* event) override
    {
        if (event->timerId() != settling_.timerId()) return QWidget::timerEvent(event);
        settling_.stop();
        if (window_in_normal_state()) normal_place = geometry();
    }

    static constexpr int settling_time = 200; // milliseconds
    QBasicTimer settling_;

    bool was_full_screen_ = false;
    bool is_asking_ = false;
    bool may_lose_ = false;
};

player_window* window = nullptr;
bool opengl = true;
bool transient = false;
QSize pending_size;
bool pending_full_screen = false;

void update_window_title()
{
    const std::string name = split_path(current_composition_path()).second;
    // The blank at the end belongs to it.
    if (window)
        window->setWindowTitle(QString::fromStdString((name.empty() ? "" : name + " - ") + "Zantor Player "));
}

// When the display goes away, Qt ends the program by exit(). What belongs to a thread is destroyed first
// then, while the composition and all that it takes to write it are still there.
struct rescue {
    ~rescue()
    {
        if (!std::exchange(window, nullptr)) return;
        keep_work_unasked();
        save_job::stop_all();
        std::fflush(nullptr);
        std::_Exit(1); // other threads go on, and would meet what destructors leave
    }
};

void open_view()
{
    if (QWidget* const old = std::exchange(window->view, make_view(opengl))) {
        old->hide();
        old->deleteLater(); // a menu of its may be open
    }
    window->layout()->addWidget(window->view); // paints at once if there is a window, and asks for the view
    window->view->setFocus();
}

} // namespace

int run_main_window(std::unique_ptr<jiv::opening_together> opening, const std::string& faults)
{
    if (exit_flag) {
        jiv::document().stop_preload();
        return 0;
    }
    thread_local const rescue when_the_display_goes;

    const auto owner = std::make_unique<player_window>();
    window = owner.get();
    window->setStyleSheet(window_style);
    const double s = ui_scale_factor();
    window->resize(
        QSize(math::truncated(1360 * s), math::truncated(920 * s)).boundedTo(largest_window_size(*window)));
    window->setMinimumSize(math::truncated(440 * s), math::truncated(330 * s));
    opengl = opengl && is_opengl_usable();
    open_view();
    update_window_title();
    if (!is_without_display()) jiv::document().choose_open_alphas();
    restore_window_placement(*window);
    window->normal_place = window->normalGeometry();
    if (!pending_size.isEmpty()) set_window_size(pending_size.width(), pending_size.height());
    QTimer until_seen;
    QObject::connect(&until_seen, &QTimer::timeout, [&] {
        if (!window->windowHandle()->isExposed()) return;
        until_seen.stop();
        if (std::exchange(window->begins_full_screen, false))
            window->setWindowState(window->windowState() | Qt::WindowFullScreen);
        opening.reset();
        if (!faults.empty() && !is_without_display()) show_messages(faults);
    });
    until_seen.start(20);
    window->begins_full_screen = window->isFullScreen() != pending_full_screen;
    window->setWindowState(window->windowState() & ~Qt::WindowFullScreen);
    window->follow_state();
    window->show();

    QSocketNotifier termination(platform::watch_for_termination(), QSocketNotifier::Read);
    QObject::connect(&termination, &QSocketNotifier::activated, [&termination] {
        termination.setEnabled(false);
        window->end_unasked();
    });
    QGuiApplication::setFallbackSessionManagementEnabled(false); // it would close the window at once
    QObject::connect(application_object(), &QGuiApplication::commitDataRequest, window,
                     &player_window::prepare_session_end);
    application_object()->installEventFilter(window);
    if (is_without_display())
        std::fputs("No display: running without a window. Ctrl+C ends the player.\n", stderr);

    int status;
    {
        const heartbeat beats;
        if (!is_without_display()) jiv::shell.await_disk = show_disk_wait;
        status = application_object()->exec();
        jiv::shell.await_disk = nullptr;
    }
    // A text that was being typed has come since the window closed.
    if (!window->somebody_answers && !window->work_was_lost) window->work_was_lost = !keep_work_unasked();
    if (window->work_was_lost) status = 1;
    discard_composition(false);
    if (!transient) {
        save_window_placement(*window, window->normal_place);
        save_startup_settings();
    }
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

void use_opengl(bool on)
{
    opengl = on;
}

void view_has_failed()
{
    opengl = false;
    // Not before the view is done with what it's doing.
    QTimer::singleShot(0, application_object(), [] {
        if (window) open_view();
    });
}

void set_window_size(int width, int height)
{
    if (!window) {
        pending_size = QSize(width, height);
        return;
    }
    if (!window_in_normal_state()) return;
    const QRect old = window->geometry();
    window->resize(width, height);
    if (!window->testAttribute(Qt::WA_Moved)) return; // the window manager will find a place for it
    // The minimum size may have made it larger than asked for.
    const auto half = [](int length) { return (length + 1) / 2; };
    const QPoint centred(window->x() + half(old.width()) - half(window->width()),
                         window->y() + half(old.height()) - half(window->height()));
    // What was on the screen stays there, above all the title bar. A part that wasn't may stay outside.
    const int title = window->isVisible() ? 0 : window->style()->pixelMetric(QStyle::PM_TitleBarHeight);
    const QRect screen = window->screen()->availableGeometry().adjusted(0, title, 0, 0);
    const QRect now = window->frameGeometry();
    const auto kept = [](int wanted, int before, int begin, int end) {
        return std::clamp(wanted, std::min(before, begin), std::max(before, end));
    };
    const QPoint corner(kept(centred.x(), window->x(), screen.left(), screen.right() + 1 - now.width()),
                        kept(centred.y(), window->y(), screen.top(), screen.bottom() + 1 - now.height()));
    // Not move(): it takes the place of a window that has no frame yet for that of the frame.
    window->setGeometry(QRect(corner - window->pos() + window->geometry().topLeft(), window->size()));
}

void fit_window_to_layers()
{
    if (!window_in_normal_state()) return;
    const ui::point view = window_size_to_fit();
    if (view.x <= 0) return;
    const auto grown = [](int length, int from, int to) {
        return math::saturated(std::int64_t{length} - from + to);
    };
    const QSize most = largest_window_size(*window);
    set_window_size(std::min(grown(window->width(), view_size().x, view.x), most.width()),
                    std::min(grown(window->height(), view_size().y, view.y), most.height()));
}

void toggle_full_screen()
{
    if (window)
        window->setWindowState(window->windowState() ^ Qt::WindowFullScreen);
    else
        pending_full_screen = !pending_full_screen;
}

void set_current_composition_path(const std::string& path)
{
    jiv::document().path_ = path;
    update_window_title();
}

const std::string& current_composition_path()
{
    return jiv::document().path_;
}

QWidget* main_window()
{
    return window;
}

QWidget* view_widget()
{
    return window ? window->view : nullptr;
}

bool main_window_is_active()
{
    return window && window->isActiveWindow();
}

bool main_window_is_full_screen()
{
    return window && window->is_full_screen();
}

bool window_in_normal_state()
{
    return window &&
           !(window->windowState() & (Qt::WindowFullScreen | Qt::WindowMaximized | Qt::WindowMinimized));
}

ui::point main_window_cursor_pos()
{
    if (!window) return {};
    const QPoint at = window->view->mapFromGlobal(QCursor::pos());
    return {at.x(), at.y()};
}

ui::point view_size()
{
    if (!window) return {};
    const QWidget& view = *window->view;
    return {view.width(), view.height()};
}

ui::point view_position()
{
    if (!window) return {};
    const QPoint at = window->view->mapToGlobal({0, 0});
    return {at.x(), at.y()};
}

void set_view_cursor(Qt::CursorShape shape)
{
    if (window) window->view->setCursor(shape);
}

void repaint_view()
{
    if (window) update_image_widget(*window->view);
}
