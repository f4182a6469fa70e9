#include "player/shell/application.h"

#include "platform/display.h"
#include "platform/environment.h"
#include "platform/system.h"
#include "player/base/app_folders.h"
#include "player/base/command_messages.h"
#include "player/shell/ui_scale.h"
#include "player/views/image_widget.h"

#include <QApplication>
#include <QDir>
#include <QFileDialog>
#include <QFont>
#include <QFontDatabase>
#include <QFontInfo>
#include <QScreen>
#include <QThread>

#include <cstdlib>

// What platforms tell Qt. Its header is a private one.
class QWindowSystemInterface
{
  public:
    static void handleScreenLogicalDotsPerInchChange(QScreen* screen, qreal x, qreal y);
};

namespace {

// Whatever an event leads to may run out of memory. That costs its user this one step and not the
// composition.
class main_qt_application : public QApplication
{
  public:
    using QApplication::QApplication;

  private:
    bool notify(QObject* receiver, QEvent* event) override
    {
        try {
            // Qt's own has the same size on every display.
            if (event->type() == QEvent::Show && !event->spontaneous())
                if (auto* const dialog = qobject_cast<QFileDialog*>(receiver))
                    dialog->resize(dialog->size() * ui_scale_factor());
            return QApplication::notify(receiver, event);
        } catch (const std::exception&) {
            const command_messages_on messages;
            report_current_exception("zantorplayer");
            return true;
        }
    }
};

QApplication* application = nullptr;
QtMessageHandler print_message = nullptr;
bool without_display = false;

void hear_qt(QtMsgType type, const QMessageLogContext& context, const QString& text)
{
    // A render node has no desktop session. Qt finds that worth a line on standard error at every start.
    if (text.startsWith("QStandardPaths: XDG_RUNTIME_DIR not set")) return;
    // These are Qt's last words, whichever of its threads notices. An exit() leaves time to save.
    const bool is_end = text.startsWith("The Wayland connection ");
    while (is_end && QThread::currentThread() != QCoreApplication::instance()->thread())
        platform::sleep_ms(1000);
    print_message(type, context, text);
    if (is_end) std::exit(1);
}

// Qt tries them in this order, and would end the program if none were left.
std::string usable_platforms()
{
    std::string names;
    if (platform::get_environment("DISPLAY")) names += "xcb;";
    if (platform::get_environment("WAYLAND_DISPLAY")) names += "wayland;";
    return names + "offscreen";
}

// A bare server has no fonts, and all texts would be empty there. Qt lists some even so, and remembers for
// each name what it has found: this one is nobody's.
void bring_fonts()
{
    if (!QFontInfo(QFont("any font")).family().isEmpty()) return;
    const QString folder = QString::fromStdString(app_folder_path(app_folder::program) + "fonts/");
    for (const QString& name : QDir(folder).entryList({"*.ttf"}))
        QFontDatabase::addApplicationFont(folder + name);
}

// Qt reads the resolution anew when the display changes for the first time, also when it loses all monitors,
// as at night. Menus and dialogs had no texts then.
void keep_resolution()
{
    const QScreen* const first = QGuiApplication::primaryScreen();
    const double told = first ? first->logicalDotsPerInch() : 0;
    const double dpi = told > 0 && told < 10000 ? told : 96;
    const auto keep = [dpi](QScreen* screen) {
        const auto reset = [=] {
            if (screen->logicalDotsPerInch() != dpi)
                QWindowSystemInterface::handleScreenLogicalDotsPerInchChange(screen, dpi, dpi);
        };
        QObject::connect(screen, &QScreen::logicalDotsPerInchChanged, screen, reset);
        reset();
    };
    for (QScreen* const screen : QGuiApplication::screens())
        keep(screen);
    QObject::connect(application, &QGuiApplication::screenAdded, application, keep);
    if (dpi != told) QCoreApplication::processEvents();
}

// An environment variable that holds for as long as this lives, and not for the programs that we start.
class passing_variable
{
  public:
    passing_variable(std::string_view name, std::string_view value)
        : name_(name), before_(platform::get_environment(name).value_or(""))
    {
        platform::set_environment(name_, value);
    }
    ~passing_variable() { platform::set_environment(name_, before_); }
    passing_variable(const passing_variable&) = delete;
    passing_variable& operator=(const passing_variable&) = delete;

  private:
    std::string name_;
    std::string before_;
};

} // namespace

QApplication* application_object()
{
    if (application) return application;

    print_message = qInstallMessageHandler(hear_qt);
    const auto chosen = platform::get_environment("QT_QPA_PLATFORM");
    const passing_variable platforms("QT_QPA_PLATFORM", chosen.value_or(usable_platforms()));
    // GNOME's dialogs are GTK's, which prefers Wayland. On another display our window would cover them.
    const bool on_wayland = chosen && chosen->starts_with("wayland");
    const passing_variable dialogs("GDK_BACKEND", on_wayland ? "wayland,*" : "x11,*");
    // Our pixels are those of the screen: the interface has a scale of its own.
    QCoreApplication::setAttribute(Qt::AA_DisableHighDpiScaling);
    const double larger = wanted_scale();
    const passing_variable scale("QT_SCALE_FACTOR", ""), ratio("QT_DEVICE_PIXEL_RATIO", "");
    request_opengl();
    // The desktop finds our icon and groups our windows by this name.
    QCoreApplication::setApplicationName("zantorplayer");
    QGuiApplication::setDesktopFileName("zantorplayer");

    // Qt sees no words, they are all the player's own; the name is for the window's class.
    static char name[] = "zantorplayer";
    static char* words[] = {name, nullptr};
    static int word_count = 1;
    application = new main_qt_application(word_count, words);
    platform::exit_with_display(); // GNOME's theme has brought GTK, which would leave no time
    // Desktops' styles may draw buttons as light as our texts on them are.
    QApplication::setStyle("fusion");
    // A busy window would get only the last of the pointer's moves, and quick strokes would be lines. Made
    // before the application, this setting is lost.
    QCoreApplication::setAttribute(Qt::AA_CompressHighFrequencyEvents, false);
    platform::use_point_in_numbers();
    // Where it isn't installed, the system would take a much wider one. It knows about Arial and Verdana.
    QFont::insertSubstitution("Tahoma", "Liberation Sans");
    bring_fonts();
    keep_resolution();
    QFont font = QApplication::font(); // of menus and dialogs
    font.setPointSizeF(font.pointSizeF() * larger);
    QApplication::setFont(font);
    without_display = !chosen && QGuiApplication::platformName() == "offscreen";
    return application;
}

void destroy_application_object()
{
    delete application;
    application = nullptr;
}

double wanted_scale()
{
    const double factor =
        std::strtod(platform::get_environment("QT_SCALE_FACTOR").value_or("").c_str(), nullptr);
    return factor >= 0.1 && factor <= 100 ? factor : 1;
}

bool is_without_display()
{
    return without_display;
}
