#pragma once

#include "installer/system/port_record.h"
#include "installer/system/setting_change.h"

#include <ranges>

// The kinds of lines in an action log, from which a product is uninstalled. What follows the files is taken
// back in the reverse order; a new kind comes last.
enum class ActionKind {
    var,
    mount,
    cleanup,
    dir,
    file,
    shortcut,
    env,
    ini,
    modifyFile,
    firewall,
    regKey,
    regVal
};
constexpr int actionKindCount = 12;

constexpr auto kindsFrom(ActionKind first) // to the last one
{
    return std::views::iota(static_cast<int>(first), actionKindCount) |
           std::views::transform([](int kind) { return static_cast<ActionKind>(kind); });
}

// A line of an action log: the word of its kind, a tab, and the record by which the change is taken back. A
// second line may belong to it, of which earlier installers know nothing (see undo_record.h). For example,
// somebody's file was replaced, which was found there at that time:
//
//   FILE <tab> OVER <tab> /opt/host/theme
//   WROTE <tab> 1798880000000000 <tab> found <tab> /opt/host/theme
//
// `text` is both, as the log has them.
struct LogLine {
    explicit LogLine(std::string_view text);
    LogLine(ActionKind kind, std::string_view record);
    // For a file or a shortcut. The backup has what it replaces, unless there was nothing or that was the
    // product's own. The time is that of somebody else's file which was found there.
    static LogLine ofFile(ActionKind kind, bool isInBackup, const std::string& path, std::int64_t time = 0);
    // For lines that were added to a text file, as groups (see file_modification.h).
    static LogLine ofLines(std::string_view record, std::string_view lines, std::int64_t time);
    bool operator==(const LogLine&) const = default;

    std::string record() const;
    // The file or folder that was changed, as the log names it; empty for what lies elsewhere, such as in the
    // registry.
    std::string path() const;
    std::int64_t time() const; // 0 in logs of earlier installers, and for files that are new

    // Of files and shortcuts.
    bool isFile() const { return kind == ActionKind::file || kind == ActionKind::shortcut; }
    bool isCreated() const; // there was none before
    // The backup has the old one, if there was one. Files that are to be backed up count even when they are
    // new: they stay.
    bool isInBackup() const;
    // In an unfinished log: there was a file before, and that is back when the installation was cut off.
    bool isGivenBack() const;
    // The folders that the installation made, the deepest one first. The record of a DIR line has the count
    // of levels that were new, and the folder.
    std::vector<std::string> newFolders() const;
    std::string linesPath() const; // the file with the lines that were added to another one
    // These lines. Where the log doesn't have them, that file does, if root may act on it.
    std::optional<std::string> addedLines() const;
    std::pair<std::string, std::string> registryKey() const; // that is new, or has the value: root and path
    // What was changed, if it's one of these.
    std::optional<SettingChange> setting() const;
    std::optional<ListedText> listedText() const;
    std::optional<PortRecord> port() const;

    std::optional<ActionKind> kind; // none for what this installer doesn't know, and for what counts no more
    std::string text;
};
