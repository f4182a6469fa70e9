#pragma once

#include <QByteArray>

#include <string>
#include <vector>

class QMimeData;

// Names of files are bytes, and needn't be UTF-8. So they go into URLs and come out of them as they are.

QByteArray file_url(const std::string& path);
std::vector<std::string> local_files(const QMimeData& data); // without what isn't on this machine's disks
