#include "installer/records/log_line.h"

#include "installer/system/file_modification.h"
#include "installer/system/undo_record.h"

#include <algorithm>

namespace {

// In the order in which a line is compared with them. A longer word that begins like one counts as that.
constexpr struct {
    std::string_view word;
    ActionKind kind;
} kinds[] = {
    {"MODIFYFILE", ActionKind::modifyFile},
    {"DIR", ActionKind::dir},
    {"FILE", ActionKind::file},
    {"ENV", ActionKind::env},
    {"INI", ActionKind::ini},
    {"SHORTCUT", ActionKind::shortcut},
    {"FIREWALL", ActionKind::firewall},
    {"VAR", ActionKind::var},
    {"REGKEY", ActionKind::regKey},
    {"REGVAL", ActionKind::regVal},
    {"CLEANUP", ActionKind::cleanup}, // earlier installers skip it, and the next one
    {"MOUNT", ActionKind::mount},
};
static_assert(std::size(kinds) == actionKindCount);

// What follows the line's first word.
std::string_view recordIn(std::string_view line)
{
    line.remove_prefix(std::min(line.find('\t'), line.size()));
    return line.substr(std::min(line.find_first_not_of('\t'), line.size()));
}

} // namespace

LogLine::LogLine(std::string_view line) : text(line)
{
    const auto* known =
        std::ranges::find_if(kinds, [&](const auto& entry) { return line.starts_with(entry.word); });
    if (known != std::end(kinds)) kind = known->kind;
}

LogLine::LogLine(ActionKind kind, std::string_view record)
    : kind(kind), text(std::ranges::find(kinds, kind, [](const auto& entry) { return entry.kind; })->word)
{
    text.append("\t").append(record);
}

LogLine LogLine::ofFile(ActionKind kind, bool isInBackup, const std::string& path, std::int64_t time)
{
    const std::string second = time > 0 ? WrittenLine{time, {"found", path}}.text() : "";
    return LogLine(kind, (isInBackup ? "OVER\t" : "CREATE\t") + path + second);
}

LogLine LogLine::ofLines(std::string_view record, std::string_view lines, std::int64_t time)
{
    const WrittenLine second = {time, {escapedField(lines)}};
    return LogLine(ActionKind::modifyFile,
                   std::string(firstLineOf(record)) + second.text(WrittenLine::addedWord));
}

std::string LogLine::record() const
{
    return std::string(recordIn(text));
}

std::string LogLine::path() const
{
    if (!kind) return {};
    const std::string_view rest = splitRecord(firstLineOf(recordIn(text))).second;
    switch (*kind) {
    case ActionKind::dir:
    case ActionKind::file:
    case ActionKind::shortcut:
        return std::string(rest);
    case ActionKind::modifyFile:
        return std::string(splitRecord(rest).first);
    case ActionKind::ini: {
        const auto change = setting();
        return change ? change->place[0] : "";
    }
    case ActionKind::var:
    case ActionKind::mount:
    case ActionKind::cleanup:
    case ActionKind::env:
    case ActionKind::firewall:
    case ActionKind::regKey:
    case ActionKind::regVal:
        break;
    }
    return {};
}

std::int64_t LogLine::time() const
{
    const auto written = WrittenLine::find(text);
    return written ? written->time : 0;
}

bool LogLine::isCreated() const
{
    return isFile() && recordIn(text).starts_with("CREATE");
}

bool LogLine::isInBackup() const
{
    return isFile() && recordIn(text).starts_with("OVER");
}

bool LogLine::isGivenBack() const
{
    return isInBackup() || (kind == ActionKind::file && time() > 0);
}

std::vector<std::string> LogLine::newFolders() const
{
    std::vector<std::string> folders;
    std::string folder = path();
    for (int left = std::atoi(record().c_str()); left > 0; --left) {
        while (folder.ends_with('/') || folder.ends_with('\\'))
            folder.pop_back();
        if (folder.empty()) break;
        folders.push_back(folder);
        folder.resize(std::min(folder.find_last_of("/\\") + 1, folder.size()));
    }
    return folders;
}

std::string LogLine::linesPath() const
{
    return std::string(splitRecord(splitRecord(firstLineOf(recordIn(text))).second).second);
}

std::optional<std::string> LogLine::addedLines() const
{
    const auto written = WrittenLine::find(text);
    return written ? unescapedField(written->fields[0]) : readInsertions(linesPath());
}

std::pair<std::string, std::string> LogLine::registryKey() const
{
    // A key has the count of levels that were new before it.
    const std::string_view record = firstLineOf(recordIn(text));
    const auto [root, rest] = splitRecord(kind == ActionKind::regKey ? splitRecord(record).second : record);
    return {std::string(root), std::string(splitRecord(rest).first)};
}

std::optional<SettingChange> LogLine::setting() const
{
    using Kind = SettingChange::Kind;
    if (kind == ActionKind::env) return SettingChange::read(Kind::variable, record());
    if (kind == ActionKind::ini) return SettingChange::read(Kind::ini, record());
    if (kind == ActionKind::regVal) return SettingChange::read(Kind::registry, record());
    return {};
}

std::optional<ListedText> LogLine::listedText() const
{
    return kind == ActionKind::env ? ListedText::read(record()) : std::nullopt;
}

std::optional<PortRecord> LogLine::port() const
{
    return kind == ActionKind::firewall ? PortRecord::read(record()) : std::nullopt;
}
