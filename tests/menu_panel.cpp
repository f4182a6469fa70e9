#include <QCoreApplication>
#include <QDBusConnection>

#include <cstdio>

// What programs see of a desktop that shows their menus in its panel.
int main(int count, char** words)
{
    const QCoreApplication application(count, words);
    if (!QDBusConnection::sessionBus().registerService("com.canonical.AppMenu.Registrar")) return 1;
    std::puts("ready");
    std::fflush(stdout);
    return QCoreApplication::exec();
}
