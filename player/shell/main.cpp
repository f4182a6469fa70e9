#include "platform/system.h"
#include "player/shell/application.h"
#include "player/shell/main_window.h"

#include <QApplication>
#include <QIcon>

#include <string_view>

int main(int argc, char** argv)
{
    platform::prepare_process();
    application_object();
    QApplication::setWindowIcon(QIcon(QApplication::applicationDirPath() + "/zantorplayer.png"));

    for (int i = 1; i < argc; i++)
        if (std::string_view(argv[i]) == "--exit") request_exit();

    const int status = run_main_window();
    destroy_application_object();
    return status;
}
