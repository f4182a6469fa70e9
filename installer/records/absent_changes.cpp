#include "installer/records/absent_changes.h"

#include "platform/mount_point.h"

#include <algorithm>

AbsentDisks::AbsentDisks(const ParsedActionLog& log)
{
    for (const LogLine& line : log[ActionKind::mount])
        if (const std::string folder = line.record(); !platform::is_mounted(folder)) folders_.insert(folder);
}

std::string AbsentDisks::findFor(const std::string& path) const
{
    if (folders_.empty() || path.empty() || platform::examine(path)) return {};
    const std::string place = platform::path_behind_links(path);
    const auto disk = std::ranges::find_if(
        folders_, [&](const std::string& folder) { return (place + "/").starts_with(folder + "/"); });
    return disk == folders_.end() ? std::string() : *disk;
}

std::vector<AbsentChange> takeAbsentChanges(ParsedActionLog& log)
{
    std::vector<AbsentChange> changes;
    const AbsentDisks disks(log);
    for (const ActionKind kind : kindsFrom(ActionKind::var)) {
        std::vector<LogLine>& lines = log[kind];
        for (auto line = lines.end(); line != lines.begin();) {
            --line;
            const std::string path = line->path();
            const std::string disk = disks.findFor(path);
            if (disk.empty()) continue;
            changes.push_back({disk, path, line->isInBackup()});
            line = lines.erase(line);
        }
    }
    return changes;
}
