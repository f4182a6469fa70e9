#include "player/shell/application.h"

#include "platform/environment.h"
#include "platform/system.h"

#include <QApplication>

namespace {

QApplication* application = nullptr;
QtMessageHandler print_message = nullptr;
bool without_display = false;

// A render node has no desktop session. Qt finds that worth a line on standard error at every start.
void drop_session_notice(QtMsgType type, const QMessageLogContext& context, const QString& text)
{
    if (!text.startsWith("QStandardPaths: XDG_RUNTIME_DIR not set")) print_message(type, context, text);
}

// Qt tries them in this order, and would end the program if none were left.
std::string usable_platforms()
{
    std::string names;
    if (platform::get_environment("DISPLAY")) names += "xcb;";
    if (platform::get_environment("WAYLAND_DISPLAY")) names += "wayland;";
    return names + "offscreen";
}

} // namespace

QApplication* application_object()
{
    if (application) return application;

    print_message = qInstallMessageHandler(drop_session_notice);
    const char* const choice = "QT_QPA_PLATFORM";
    const bool chosen = platform::get_environment(choice).has_value();
    if (!chosen) platform::set_environment(choice, usable_platforms());
    // The desktop finds our icon and groups our windows by this name.
    QCoreApplication::setApplicationName("zantorplayer");
    QGuiApplication::setDesktopFileName("zantorplayer");

    // Qt sees no words, they are all the player's own; the name is for the window's class.
    static char name[] = "zantorplayer";
    static char* words[] = {name, nullptr};
    static int word_count = 1;
    application = new QApplication(word_count, words);
    platform::use_point_in_numbers();
    if (!chosen) platform::set_environment(choice, ""); // not for the programs that we start
    without_display = !chosen && QGuiApplication::platformName() == "offscreen";
    return application;
}

void destroy_application_object()
{
    delete application;
    application = nullptr;
}

bool is_without_display()
{
    return without_display;
}
