#include "player/widgets/file_urls.h"

#include "platform/path.h"

#include <QMimeData>
#include <QUrl>

QByteArray file_url(const std::string& path)
{
    return "file://" + QByteArray::fromStdString(platform::native_path(path)).toPercentEncoding("/");
}

std::vector<std::string> local_files(const QMimeData& data)
{
    std::vector<std::string> paths;
    for (const QUrl& url : data.urls()) {
        if (!url.isLocalFile()) continue;
        const QByteArray encoded = url.path(QUrl::FullyEncoded).toLatin1();
        const std::string path = QByteArray::fromPercentEncoding(encoded).toStdString();
        if (!path.empty()) paths.push_back(path);
    }
    return paths;
}
