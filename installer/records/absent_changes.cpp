#include "installer/records/absent_changes.h"

#include "platform/mount_point.h"

#include <algorithm>

std::vector<AbsentChange> takeAbsentChanges(ParsedActionLog& log)
{
    std::vector<AbsentChange> changes;
    std::set<std::string> disks;
    for (const TUtils::CharString& line : log[ActionKind::mount])
        if (const std::string disk(recordOf(line.view())); !platform::is_mounted(disk)) disks.insert(disk);
    for (int i = 0; i < actionKindCount && !disks.empty(); ++i) {
        const auto kind = static_cast<ActionKind>(i);
        TUtils::CharStringArray& lines = log[kind];
        for (int j = lines.length() - 1; j >= 0; --j) {
            const std::string path = changedPath(kind, recordOf(lines[j].view()));
            if (path.empty() || platform::examine(path)) continue;
            const std::string place = platform::path_behind_links(path);
            const auto disk = std::ranges::find_if(
                disks, [&](const std::string& folder) { return place.starts_with(folder + "/"); });
            if (disk == disks.end()) continue;
            changes.push_back({*disk, path, isInBackup(lines[j].view())});
            lines.removeAt(j);
        }
    }
    return changes;
}
