#include "player/export/source_files.h"

#include "platform/file.h"
#include "player/base/paths.h"

#include <algorithm>

std::string source_files::key_of(const std::string& path)
{
    const auto [folder, name] = split_path(path);
    if (folder != folder_ || files_.empty()) {
        folder_ = folder;
        identity_ = platform::examine(folder.empty() ? "." : folder).value_or(platform::file_info{}).identity;
    }
    return std::to_string(identity_) + "/" + name;
}

void source_files::add(const std::string& path, int frame)
{
    if (path.empty()) return;
    const auto [file, is_new] = files_.try_emplace(key_of(path), frames{frame, frame});
    file->second = {std::min(file->second.first, frame), std::max(file->second.last, frame)};
}

bool source_files::has_other_use(const std::string& path, int frame)
{
    const auto file = files_.find(key_of(path));
    return file != files_.end() && (file->second.first != frame || file->second.last != frame);
}
