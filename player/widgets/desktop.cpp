#include "player/widgets/desktop.h"

#include "platform/path.h"
#include "player/base/paths.h"

#include <QDesktopServices>
#include <QUrl>

void open_url_in_shell(const std::string& url)
{
    QDesktopServices::openUrl(QUrl(QString::fromStdString(url)));
}

void open_containing_folder_in_shell(const std::string& file)
{
    // Names of folders are bytes, and needn't be UTF-8.
    const std::string folder = platform::native_path(path_directory(file));
    const QByteArray encoded = QByteArray::fromStdString(folder).toPercentEncoding("/");
    QDesktopServices::openUrl(QUrl::fromEncoded("file://" + encoded));
}
