#include "installer/records/successor_notes.h"

#include "installer/records/own_records.h"
#include "platform/file.h"
#include "utility/path.h"

#include <algorithm>
#include <cstdlib>

namespace {

// The levels of a DIR line that an installation made.
struct MadeFolder {
    int levels;
    std::string path;

    explicit MadeFolder(std::string_view line)
    {
        const auto [count, folder] = splitRecord(splitRecord(line).second);
        levels = std::atoi(std::string(count).c_str());
        path = folder;
        trim();
    }
    void goUp()
    {
        --levels;
        path.resize(std::min(path.find_last_of("/\\") + 1, path.size()));
        trim();
    }

  private:
    void trim()
    {
        while (path.ends_with('/') || path.ends_with('\\'))
            path.pop_back();
        if (path.empty()) levels = 0;
    }
};

} // namespace

void writeSuccessorNotes(const std::string& log, const ParsedActionLog& old)
{
    const TUtils::CharStringArray& variables = old[ActionKind::var];
    std::string text = std::string(old.descriptionPath.view()) + "\r\n" + std::string(old.backupPath.view()) +
                       "\r\nNUMVARS\t" + std::to_string(variables.length()) + "\r\n";
    for (const TUtils::CharString& line : variables)
        text += std::string(line.view()) + "\r\n";
    for (const TUtils::CharString& line : old[ActionKind::dir]) {
        MadeFolder folder(line.view());
        while (folder.levels > 0 && !platform::examine(folder.path))
            folder.goUp();
        if (folder.levels > 0) text += "DIR\t" + std::to_string(folder.levels) + "\t" + folder.path + "\r\n";
    }
    writeRecord(unfinishedLogOf(log), text);
}

void removeSuccessorNotes(const std::string& log)
{
    ParsedActionLog notes;
    if (!hasUnfinishedLog(log) || readActionLog(unfinishedLogOf(log).c_str(), notes)) return;
    platform::remove_file(unfinishedLogOf(log));
    const TUtils::CharStringArray& lines = notes[ActionKind::dir];
    for (int i = lines.length() - 1; i >= 0; --i) {
        MadeFolder folder(lines[i].view());
        while (folder.levels > 0 && platform::remove_directory(folder.path) == 0)
            folder.goUp();
    }
}
