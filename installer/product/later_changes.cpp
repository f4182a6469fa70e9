#include "installer/product/neighbours.h"
#include "installer/records/temporary_file.h"
#include "installer/system/file_copy.h"
#include "installer/system/file_modification.h"

#include <algorithm>
#include <functional>
#include <ranges>
#include <span>

using TUtils::ErrorCode;

// Products change files that another one has put in the place of somebody's own.

LaterChange LaterChange::of(const LogLine& line)
{
    LaterChange change = {
        .path = line.path(), .value = line.setting(), .text = line.listedText(), .time = line.time()};
    if (line.kind == ActionKind::modifyFile) change.lines = line.addedLines().value_or("");
    return change;
}

bool LaterChange::isKnown() const
{
    return value ? value->written.has_value() : text ? text->isNew : !lines.empty();
}

void Neighbours::undo(const LaterChange& change, const std::string& file,
                      const std::vector<std::string>& othersLines) const
{
    if (!change.oldFile.empty()) {
        copyWhole(change.oldFile, file).release();
        return;
    }
    if (!change.value) {
        removeInsertedLines(file, change.lines, othersLines);
        return;
    }
    SettingChange value = *change.value;
    value.place[0] = file;
    system_.undoIniChange(value.record().c_str(), nullptr);
}

LaterChange Neighbours::undoLast(std::vector<LaterChange>& changes, const std::string& file) const
{
    LaterChange change = std::move(changes.back());
    changes.pop_back();
    std::vector<std::string> others;
    for (const LaterChange& other : changes)
        if (!other.value) others.push_back(other.lines);
    undo(change, file, others);
    return change;
}

// Each product adds its lines after its values.
static void sortByTime(std::vector<LaterChange>& changes)
{
    std::ranges::stable_sort(changes, {}, [](const LaterChange& change) {
        return change.isTimeKnown() ? change.time : INT64_MAX;
    });
}

// Undoes them in a copy, the last one first, until that is what was installed. This product's own changes may
// be there, too: others have replaced its file, and that came back with them. Or they were in the file
// before.
std::vector<LaterChange> Neighbours::findLaterChangesIn(const std::string& content,
                                                        const BackupFile::Record& record, std::int64_t since,
                                                        std::int64_t before) const
{
    std::vector<LaterChange> theirs, ours;
    const auto add = [&](LaterChange change) {
        change.path = record.path;
        const bool isElsewhere = change.isTimeKnown() && (change.time >= before || change.time < since);
        if (change.isKnown() && !isElsewhere) (change.isOurs ? ours : theirs).push_back(std::move(change));
    };
    for (const Edit& edit : allAt(record.path, edits_))
        add(LaterChange::of(edit.line));
    std::ranges::for_each(allAt(record.path, ourEdits_), add);
    if (theirs.empty() && ours.empty()) return {};
    const TemporaryFile temporary;
    const std::string& copy = temporary.path();
    const auto isInstalled = [&] { return record.isInstalled(sumOfFile(copy.c_str())); };
    // Whoever has found its own value there may find another one in the old file.
    const auto isSame = [&](const LaterChange& change) {
        if (!change.value || !change.value->isNothingNew()) return false;
        SettingChange value = *change.value;
        value.place[0] = copy;
        return value.isInEffect();
    };
    constexpr std::pair<bool, bool> choices[] = {{false, false}, {true, false}, {false, true}, {true, true}};
    for (const auto& [withOurValues, withOurLines] : choices) {
        std::vector<LaterChange> changes = theirs, found;
        std::ranges::copy_if(ours, std::back_inserter(changes), [&](const LaterChange& change) {
            return change.value ? withOurValues : withOurLines;
        });
        if (copy.empty() || copyWhole(content, copy)) break;
        sortByTime(changes);
        while (!changes.empty() && !isInstalled()) {
            const auto sum = sumOfFile(copy.c_str());
            LaterChange change = undoLast(changes, copy);
            if (isSame(change) || sumOfFile(copy.c_str()) != sum)
                found.insert(found.begin(), std::move(change));
        }
        if (isInstalled()) {
            std::ranges::copy_if(changes, std::inserter(found, found.begin()), isSame);
            return found;
        }
        if (ours.empty()) break;
    }
    return {};
}

std::optional<ContentSum> Neighbours::sumWithout(const std::string& path,
                                                 std::vector<LaterChange> changes) const
{
    if (changes.empty()) return sumOfFile(path.c_str());
    const TemporaryFile temporary;
    const std::string& copy = temporary.path();
    if (copy.empty() || copyWhole(path, copy)) return {};
    while (!changes.empty())
        undoLast(changes, copy);
    return sumOfFile(copy.c_str());
}

void Neighbours::repeat(const std::vector<LaterChange>& changes, const std::string& copy, std::int64_t before)
{
    for (const LaterChange& change : changes) {
        const std::int64_t earlier = before - (&changes.back() + 1 - &change);
        if (!change.value) {
            if (dropRepeated(change, before > 0 ? before : INT64_MAX)) continue;
            const std::string& file = copy.empty() ? change.path : copy;
            std::vector<std::string> others = insertionsInto(change.path);
            std::erase(others, change.lines);
            if (!change.isTimeKnown()) // the old file may have them already
                removeInsertedLines(file, change.lines, others);
            system_.modifyFileAddAfter(file.c_str(), change.lines, nullptr);
            noteRepeated(change, before > 0 ? earlier : currentTime());
            continue;
        }
        const SettingChange& value = *change.value;
        const auto log = [&](const std::string& undo) {
            auto repeated = SettingChange::read(value.kind, undo);
            if (!repeated) return false;
            repeated->place = value.place;
            if (before > 0) repeated->time = earlier;
            noteRepeated(value, repeated->record());
            return true;
        };
        system_.changeIniFile((copy.empty() ? value.place[0] : copy).c_str(), value.place[1].c_str(),
                              value.place[2].c_str(), value.written->c_str(), log, nullptr, false, nullptr);
    }
}

bool Neighbours::isThere(const LaterChange& change) const
{
    if (change.value) return change.value->isInEffect();
    if (change.text) return system_.countInList(change.text->variable, change.text->text) > 0;
    std::vector<InsertionGroup> groups;
    FileLineModifier file;
    if (!readInsertionGroups(change.lines, groups) || !file.open(change.path)) return true;
    const std::string text = file.text();
    file.removeInsertions(groups);
    return file.text() != text;
}

std::vector<LaterChange> Neighbours::findChangesSince(std::int64_t time) const
{
    std::vector<LaterChange> changes;
    for (const Neighbour& log : logs_)
        for (const LogLine& line : log.lines()) {
            LaterChange change = LaterChange::of(line);
            const bool isEarlier = change.isTimeKnown() && change.time <= time;
            if (change.isKnown() && !isEarlier && isThere(change)) changes.push_back(std::move(change));
        }
    sortByTime(changes);
    return changes;
}

std::vector<LaterChange> Neighbours::findChangesIn(const ParsedActionLog& log)
{
    std::vector<LaterChange> changes;
    for (const ActionKind kind : {ActionKind::ini, ActionKind::modifyFile})
        for (const LogLine& line : log[kind]) {
            LaterChange change = LaterChange::of(line);
            if (change.isKnown()) changes.push_back(std::move(change));
        }
    return changes;
}

void Neighbours::repeatBefore(const std::vector<LaterChange>& later, const std::vector<LaterChange>& changes)
{
    const auto isSame = [](const LaterChange& a, const LaterChange& b) {
        return a.value && b.value && a.value->isSamePlace(*b.value);
    };
    for (const LaterChange& other : later | std::views::reverse)
        if (std::ranges::any_of(changes, [&](const auto& change) { return isSame(change, other); }))
            undo(other, other.path, {});
    std::vector<LaterChange> missing;
    for (const LaterChange& change : changes) {
        if (change.value && change.value->isInEffect()) continue; // a host has written what it had read
        // The product may have set it again after somebody else had.
        std::erase_if(missing, [&](const auto& earlier) { return isSame(earlier, change); });
        missing.push_back(change);
    }
    repeat(missing);
}

void Neighbours::repeatMissing(std::vector<LaterChange> changes)
{
    std::erase_if(changes, [&](const LaterChange& change) { return isThere(change); });
    const auto files =
        std::ranges::stable_partition(changes, [](const auto& one) { return one.path.empty(); });
    for (const LaterChange& change : std::span(changes.begin(), files.begin()))
        repeatInRegistry(change);
    if (files.begin() != changes.begin()) system_.broadcastEnvironmentChange();
    repeat({files.begin(), files.end()});
}

void Neighbours::repeatInRegistry(const LaterChange& change)
{
    if (const auto& text = change.text) {
        const bool isFirst = text->text.ends_with(';');
        const std::string added = text->text.substr(0, text->text.size() - isFirst);
        system_.changeEnvironmentVariable(text->variable.c_str(), added.c_str(),
                                          isFirst ? EnvironmentAction::insert : EnvironmentAction::append,
                                          nullptr, nullptr, 0);
        return;
    }
    // As if what is there now were a change to be taken back.
    const SettingChange& value = *change.value;
    SettingChange repeated = value, returned = value;
    repeated.old = returned.written = value.current();
    returned.old = value.written;
    const std::string record = returned.record();
    const bool isDone = value.kind == SettingChange::Kind::variable
                            ? system_.undoEnvironmentChange(record.c_str(), nullptr)
                            : system_.undoRegistryValue(record.c_str(), nullptr);
    if (isDone && value.isInEffect()) noteRepeated(value, repeated.record());
}

// The old file may have them from before it was replaced. Then once is enough.
bool Neighbours::dropRepeated(const LaterChange& lines, std::int64_t foundAt)
{
    const std::vector<Line> all = linesOf(ActionKind::modifyFile);
    const auto later = std::ranges::find(all, lines.time, [](const Line& line) { return line->time(); });
    if (!lines.isTimeKnown() || later == all.end()) return false;
    const bool isThere = std::ranges::any_of(all, [&](const Line& line) {
        return line.log == later->log && line->time() > 0 && line->time() < lines.time &&
               placeOf(line->path()) == placeOf(lines.path) && line->addedLines() == lines.lines &&
               isInFile(*line.line, foundAt);
    });
    if (isThere) later->log->remove(LogLine(*later->line));
    return isThere;
}

void Neighbours::noteRepeated(const LaterChange& lines, std::int64_t time)
{
    for (const Line& line : linesOf(ActionKind::modifyFile))
        if (lines.time > 0 && line->time() == lines.time)
            line.setRecord(LogLine::ofLines(line->record(), lines.lines, time).record());
}

// In the logs of all who have made it.
void Neighbours::noteRepeated(const SettingChange& value, const std::string& record)
{
    for (const auto& [line, change] : settingsAt(value))
        if (change.time == value.time) line.setRecord(record);
}
