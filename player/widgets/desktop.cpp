#include "player/widgets/desktop.h"

#include "player/base/paths.h"
#include "player/widgets/file_urls.h"

#include <QDesktopServices>
#include <QUrl>

void open_url_in_shell(const std::string& url)
{
    QDesktopServices::openUrl(QUrl(QString::fromStdString(url)));
}

void open_containing_folder_in_shell(const std::string& file)
{
    QDesktopServices::openUrl(QUrl::fromEncoded(file_url(path_directory(file))));
}
