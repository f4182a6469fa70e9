#include "installer/product/neighbours.h"

#include "installer/records/changed_records.h"
#include "installer/records/logged_settings.h"
#include "installer/records/record_changes.h"
#include "installer/records/saved_product.h"
#include "installer/system/environment_script.h"
#include "installer/system/file_modification.h"
#include "installer/system/path_list.h"
#include "installer/system/port_record.h"
#include "installer/system/registry_values.h"
#include "platform/path.h"
#include "utility/ascii.h"
#include "utility/path.h"

#include <algorithm>
#include <ranges>

using TUtils::ErrorCode;

namespace {

bool isInFolder(std::string_view path, std::string_view folder)
{
    return path.starts_with(folder) &&
           (path.size() == folder.size() || path[folder.size()] == '/' || path[folder.size()] == '\\');
}

// When a product has found the file there. 0 for one that has made it, and in logs of earlier installers.
std::int64_t timeOf(std::string_view line)
{
    const auto written = WrittenLine::find(line);
    return written ? written->time : 0;
}

// A root, a path and more. The path is compared without regard to its case and its separators.
std::string registryPlaceOf(std::string_view record)
{
    const auto [root, rest] = splitRecord(firstLineOf(record));
    std::string place = std::string(root) + "\\" + std::string(splitRecord(rest).first);
    std::ranges::transform(place, place.begin(),
                           [](char c) { return c == '/' ? '\\' : TUtils::lowerCase(c); });
    return place;
}

// A text that a product had added before the variable got another value. False when it isn't in the old one.
bool cutFromOld(SettingChange& change, const ListedText& added)
{
    if (!change.old || !added.isNew || change.place[0] != added.variable) return false;
    platform::registry_value old = registryValueOf(*change.old);
    if (!cutOut(old.data, added.text)) return false;
    const std::string left = squeezePathList(old.data);
    change.old = registryField(old);
    if (!left.empty() && left != sessionsOwn(added.variable)) return true;
    change.old.reset(); // there was none before
    change.created = SettingChange::Created::key;
    return true;
}

// One that was cut off has two logs with the same lines.
bool isSameProduct(const InstalledLog& a, const InstalledLog& b)
{
    return a.descriptionPath() == b.descriptionPath();
}

} // namespace

Neighbours::Neighbours(SystemOperations& system, const ParsedActionLog& ours, Unfinished unfinished,
                       const std::set<std::string>& others)
    : system_(system), ownBackup_(ours.backupPath.view()), isRestoring_(unfinished == Unfinished::restored)
{
    std::set<std::string> known = others;
    const std::string own = TUtils::plainPath(ours.descriptionPath.view());
    const auto add = [&](std::optional<InstalledLog> log, bool isWhole) {
        if (!log) return;
        for (const LogLine& line : log->lines())
            newestTime_ = std::max(newestTime_, timeOf(line.text));
        if (!platform::is_same_place(log->descriptionPath(), own))
            logs_.push_back(std::move(*log));
        else if (isWhole)
            own_ = std::move(log);
    };
    for (const std::string& path : system.findInstallLogs()) {
        if (!known.insert(path).second) continue;
        hasLostLogs_ = hasLostLogs_ || !(platform::examine(path) || hasUnfinishedLog(path));
        if (unfinished == Unfinished::included) add(InstalledLog::openUnfinished(path), false);
        if (unfinished == Unfinished::unsettled)
            add(InstalledLog::openUnsettled(path), false);
        else
            add(InstalledLog::open(path), !isRestoring_);
    }
    for (const ActionKind kind : {ActionKind::file, ActionKind::shortcut, ActionKind::dir})
        forEach(kind, [&](Line line, std::string_view text) {
            const std::string place = placeOf(pathIn(text));
            if (kind != ActionKind::dir) files_.emplace(place, line);
            places_.emplace(place, line.log);
            return true;
        });
    for (const ActionKind kind : {ActionKind::ini, ActionKind::modifyFile}) {
        const auto addEdit = [&](const InstalledLog* log, std::string_view text) {
            const std::string place = placeOf(changedPath(kind, recordOf(text)));
            return edits_.emplace(place, Edit{log, {kind, std::string(text)}});
        };
        forEach(kind, [&](Line line, std::string_view text) {
            const auto edit = addEdit(line.log, text);
            if (kind == ActionKind::ini) places_.emplace(edit->first, line.log);
            return true;
        });
        for (const TUtils::CharString& line : ours[kind])
            addEdit(nullptr, line.view());
    }
}

std::string Neighbours::placeOf(std::string_view path) const
{
    const std::string plain = TUtils::plainPath(path);
    const std::size_t name = plain.rfind('/');
    if (name == 0 || name == plain.npos) return plain;
    const auto [folder, isNew] = folders_.try_emplace(plain.substr(0, name));
    if (isNew) folder->second = platform::real_folder(folder->first);
    return folder->second + plain.substr(name);
}

std::string Neighbours::findCutOffOver(const ParsedActionLog& ours,
                                       const std::map<std::string, std::string>& reasons) const
{
    const auto isSame = [&](ActionKind kind, std::string_view a, std::string_view b) {
        if (kind == ActionKind::file || kind == ActionKind::shortcut)
            return placeOf(pathIn(a)) == placeOf(pathIn(b));
        const auto change = SettingChange::read(settingKindOf(kind), recordOf(a));
        const auto other = SettingChange::read(settingKindOf(kind), recordOf(b));
        return change && other && change->isSamePlace(*other);
    };
    for (const InstalledLog& log : logs_) {
        const auto reason =
            reasons.find(log.path().substr(0, log.path().size() - unfinishedLogOf("").size()));
        const bool goesOn = !SavedProduct::isAbandoned(log.backupPath() + BackupFile::unfinished);
        if (goesOn || reason == reasons.end()) continue;
        for (const ActionKind kind :
             {ActionKind::file, ActionKind::shortcut, ActionKind::ini, ActionKind::env, ActionKind::regVal})
            for (const TUtils::CharString& own : ours[kind])
                if (std::ranges::any_of(log.lines(), [&](const LogLine& line) {
                        return line.kind == kind && isSame(kind, line.text, own.view());
                    }))
                    return reason->second;
    }
    return {};
}

std::string Neighbours::takeOver(ActionKind kind, std::string_view line)
{
    std::string name = take(kind, line);
    // An old file comes back first, and others have to find this product over it until then.
    if (own_ && !name.empty() && (!isInBackup(line) || inheritedFiles_.contains(pathIn(line))))
        own_->remove(line);
    return name;
}

std::string Neighbours::take(ActionKind kind, std::string_view line)
{
    const std::string_view record = recordOf(line);
    switch (kind) {
    case ActionKind::env:
        if (const auto text = ListedText::read(record)) return takeText(*text);
        if (const auto change = SettingChange::read(SettingChange::Kind::variable, record)) {
            const std::string name = takeSetting(kind, *change);
            return name.empty() ? takeList(*change) : name;
        }
        return {};
    case ActionKind::ini:
    case ActionKind::regVal:
        if (const auto change = SettingChange::read(settingKindOf(kind), record)) {
            if (kind == ActionKind::ini) takeFromOldFiles({change->place[0], change, {}});
            return takeSetting(kind, *change);
        }
        return {};
    case ActionKind::file:
    case ActionKind::shortcut:
        return takeFile(line);
    case ActionKind::firewall:
        return takePort(line);
    case ActionKind::dir:
        takeFolders(line);
        return {};
    case ActionKind::regKey:
        takeKeys(line);
        return {};
    case ActionKind::var:
    case ActionKind::mount:
    case ActionKind::cleanup:
    case ActionKind::modifyFile: // see insertionsInto()
        break;
    }
    return {};
}

// The next one that has changed the same value gets the old one of this product. It may have written the same
// itself, and has to keep that.
std::string Neighbours::takeSetting(ActionKind kind, const SettingChange& gone)
{
    if (!gone.written || gone.isNothingNew()) return {};
    const bool isLast =
        std::ranges::none_of(gone_, [&](const auto& later) { return later.isSamePlace(gone); });
    gone_.push_back(gone);
    Line heir;
    SettingChange inherited;
    std::map<const InstalledLog*, std::optional<std::string>> wanted;
    forEach(kind, [&](Line line, std::string_view text) {
        const auto change = SettingChange::read(gone.kind, recordOf(text));
        if (!change || !change->isSamePlace(gone)) return true;
        wanted[line.log] = change->written;
        const bool isLater = change->time > gone.time || change->time == 0; // an earlier installer's has none
        if (!isLater || change->old != gone.written || (heir.log && change->time > inherited.time))
            return true;
        heir = line;
        inherited = *change;
        return true;
    });
    // An installation that was cut off may have logged a change without making it, and has done so again
    // since.
    if (heir.log)
        forEach(kind, [&](Line line, std::string_view text) {
            auto change = SettingChange::read(gone.kind, recordOf(text));
            if (!isSameProduct(*line.log, *heir.log) || !change || !change->isSamePlace(gone) ||
                change->old != gone.written || change->time < inherited.time)
                return true;
            change->old = gone.old;
            change->created = gone.created;
            line.log->setRecord(*line.line, change->record());
            return true;
        });
    if (kind == ActionKind::ini) takeSection(gone);
    const bool isWanted =
        std::ranges::any_of(wanted, [&](const auto& one) { return one.second == gone.written; });
    // A removal that was cut off may not have come to note that it had taken the heir's change back.
    const bool isReplaced = heir.log && !(isLast && gone.isInEffect());
    return isReplaced || isWanted ? gone.name() : std::string();
}

// Whoever has found the value there came next. If it's there now, it has replaced what the last one has
// written.
void Neighbours::claimLost(ActionKind kind, SettingChange& change)
{
    std::vector<SettingChange> others;
    forEach(kind, [&](Line, std::string_view text) {
        auto other = SettingChange::read(change.kind, recordOf(text));
        if (other && other->written && other->isSamePlace(change)) others.push_back(std::move(*other));
        return true;
    });
    std::ranges::sort(others, {}, &SettingChange::time);
    const auto next = std::ranges::find(others, change.written, &SettingChange::old);
    const bool isFirst = next == others.begin();
    SettingChange lost = change;
    lost.old = isFirst ? std::nullopt : next[-1].written;
    lost.time = isFirst ? 0 : next[-1].time;
    if (change.kind == SettingChange::Kind::ini) lost.created = SettingChange::Created::file;
    takeSetting(kind, lost);
    if (!change.isNothingNew()) return;
    change.old = others.empty() ? std::nullopt : others.back().written;
    change.created = lost.created;
}

// The last one that has a key there removes the section and the file.
void Neighbours::takeSection(const SettingChange& gone)
{
    for (const auto level : {SettingChange::Created::section, SettingChange::Created::file}) {
        if (gone.old || gone.created < level) continue;
        forEach(ActionKind::ini, [&](Line line, std::string_view text) {
            auto change = SettingChange::read(SettingChange::Kind::ini, recordOf(text));
            const bool isThere = change && change->written && !change->old && change->isInSameFile(gone) &&
                                 (level == SettingChange::Created::file ||
                                  TUtils::sameIgnoringCase(change->place[1], gone.place[1]));
            if (!isThere) return true;
            change->created = std::max(change->created, level);
            line.log->setRecord(*line.line, change->record());
            return false;
        });
    }
}

// Without what this product has added since it set the variable.
std::string Neighbours::textWithoutAdded(const std::string& variable) const
{
    std::string text = system_.variableText(variable);
    if (!own_) return text;
    for (const LogLine& line : own_->lines() | std::views::reverse) {
        if (line.kind != ActionKind::env) continue;
        const auto change = SettingChange::read(SettingChange::Kind::variable, recordOf(line.text));
        if (change && change->place[0] == variable) break;
        const auto listed = ListedText::read(recordOf(line.text));
        if (listed && listed->isNew && listed->variable == variable) cutOut(text, listed->text);
    }
    return text;
}

// It was there before this product has set the variable, and is so again when that is taken back.
bool Neighbours::returnsWithOld(const ListedText& gone) const
{
    if (!own_) return false;
    for (const LogLine& line : own_->lines() | std::views::reverse) {
        if (line.kind != ActionKind::env) continue;
        const auto change = SettingChange::read(SettingChange::Kind::variable, recordOf(line.text));
        if (!change || change->place[0] != gone.variable) continue;
        std::string old = change->old ? registryValueOf(*change->old).data : "";
        return change->written && cutOut(old, squeezePathList(gone.text)) &&
               textWithoutAdded(gone.variable) == registryValueOf(*change->written).data;
    }
    return false;
}

std::string Neighbours::takeText(const ListedText& gone)
{
    if (!gone.isNew || returnsWithOld(gone)) return {};
    const std::string text = squeezePathList(gone.text);
    const InstalledLog* heir = nullptr;
    bool isCut = false, isWanted = false;
    forEach(ActionKind::env, [&](Line line, std::string_view other) {
        auto change = SettingChange::read(SettingChange::Kind::variable, recordOf(other));
        if (!change || !cutFromOld(*change, gone)) return true;
        line.log->setRecord(*line.line, change->record());
        return isCut = true;
    });
    if (isCut) return text + " in " + gone.variable;
    forEach(ActionKind::env, [&](Line line, std::string_view other) {
        const auto listed = ListedText::read(recordOf(other));
        if (!listed || listed->variable != gone.variable) return true;
        const std::string theirs = squeezePathList(listed->text);
        if (theirs != text && !isSameFolder(theirs, text)) return true;
        isWanted = isWanted || listed->isNew;
        if (listed->isNew || (heir && !isSameProduct(*heir, *line.log))) return true;
        line.log->setRecord(*line.line, gone.record());
        heir = line.log;
        return false;
    });
    const bool stays = heir || (isWanted && system_.countInList(gone.variable, text) == 1);
    return stays ? text + " in " + gone.variable : std::string();
}

// Others have added to the value that this one had set, or found there what they need. The last of them
// brings the old one back.
std::string Neighbours::takeList(const SettingChange& gone)
{
    if (!gone.written || gone.isNothingNew()) return {};
    const std::string& name = gone.place[0];
    const bool isAsWritten = textWithoutAdded(name) == registryValueOf(*gone.written).data;
    InstalledLog* heir = nullptr;
    forEach(ActionKind::env, [&](Line other, std::string_view text) {
        const auto listed = ListedText::read(recordOf(text));
        const bool isIn = listed && listed->variable == name && system_.countInList(name, listed->text) > 0 &&
                          (listed->isNew ? !isAsWritten : timeOf(text) > gone.time);
        if (isIn) heir = other.log;
        return !heir;
    });
    if (!heir) return {};
    SettingChange inherited = gone;
    for (const LogLine& own : heir->lines())
        if (const auto listed =
                own.kind == ActionKind::env ? ListedText::read(recordOf(own.text)) : std::nullopt)
            cutFromOld(inherited, *listed);
    heir->insertFirst(ActionKind::env, "ENV\t" + inherited.record());
    return gone.name();
}

// The next product that has found the file there.
Neighbours::Line Neighbours::findHeir(std::string_view line) const
{
    const auto [first, last] = files_.equal_range(placeOf(pathIn(line)));
    const std::int64_t time = timeOf(line);
    Line heir;
    std::int64_t heirTime = 0;
    for (auto other = first; other != last; ++other) {
        const auto& [log, theirs] = other->second;
        const std::string_view found = theirs->text;
        const std::int64_t otherTime = timeOf(found);
        bool isLater = otherTime > time || (otherTime == time && time > 0); // it may have taken it already
        // Earlier installers didn't log when they replaced a file.
        if ((time == 0 && isInBackup(line)) || (otherTime == 0 && isInBackup(found)))
            isLater = line.starts_with("SHORTCUT\tCREATE") ||
                      BackupFile::hasFound(log->backupPath(), pathIn(found), ownBackup_, pathIn(line))
                          .value_or(isLater);
        if (!isLater || (heir.log && otherTime > heirTime) || !platform::examine(log->backupPath())) continue;
        heir = other->second;
        heirTime = otherTime;
    }
    return heir;
}

// Who has found the same content came next, the last one before that has replaced what was there before.
Neighbours::LostPlace Neighbours::findLostPlace(const std::string& path) const
{
    const auto [first, last] = files_.equal_range(placeOf(path));
    std::map<std::int64_t, Line> others;
    for (auto other = first; other != last; ++other)
        others.emplace(timeOf(other->second.line->text), other->second);
    LostPlace place;
    if (others.empty()) return place;
    const auto current = sumOfFile(path.c_str());
    for (const auto& [time, line] : others) {
        const std::string_view found = firstLineOf(line.line->text);
        const auto old =
            time > 0 ? BackupFile::sumOfOld(line.log->backupPath(), pathIn(found)) : std::nullopt;
        if (!old) continue;
        place.hasNext = old == current;
        if (place.hasNext) break;
        place.before = line;
    }
    return place;
}

void Neighbours::claimLostFile(const std::string& path, bool isThere)
{
    const LostPlace place = findLostPlace(path);
    if (!place.before.log && place.hasNext) takeFile("FILE\tCREATE\t" + path);
    if (!place.before.log || !(place.hasNext || isThere)) return;
    const std::string_view line = firstLineOf(place.before.line->text);
    heirs_[place.before.log][pathIn(line)] = {.path = path, .isReplaced = true};
}

// Of a product that has no old file, as it has found what it brings itself. The next one has found that, too.
// Without a next one only the product's own changes tell a new content from one that somebody has edited.
std::optional<ContentSum> Neighbours::contentLeftBy(Line product, const std::string& path) const
{
    const std::int64_t time = timeOf(product.line->text);
    std::map<std::int64_t, ContentSum> found;
    const auto [first, last] = files_.equal_range(placeOf(path));
    for (auto other = first; other != last; ++other) {
        const auto& [log, theirs] = other->second;
        const std::string_view line = theirs->text;
        if (timeOf(line) <= time) continue;
        if (const auto sum = BackupFile::sumOfOld(log->backupPath(), pathIn(line)))
            found.emplace(timeOf(line), *sum);
    }
    if (!found.empty()) return found.begin()->second;
    const auto [firstEdit, lastEdit] = edits_.equal_range(placeOf(path));
    const bool isChanged =
        std::any_of(firstEdit, lastEdit, [&](const auto& edit) { return edit.second.log == product.log; });
    return isChanged || hasLostLogs_ ? sumOfFile(path.c_str()) : std::nullopt;
}

// It takes this one's place. What this one has made is new for that one, too.
std::string Neighbours::takeFile(std::string_view line)
{
    const std::string_view gone = firstLineOf(line);
    std::string path = pathIn(gone);
    if (!files_.contains(placeOf(path))) return {};
    if (const Line heir = findHeir(line); heir.log) {
        const bool isCreated = splitRecord(recordOf(gone)).first == "CREATE";
        const std::string_view record = recordOf(heir.line->text);
        heirs_[heir.log][pathIn(record)] = {.path = path,
                                            .isCreated = isCreated,
                                            .current = isRestoring_ ? sumOfFile(path.c_str())
                                                                    : contentLeftBy(heir, path),
                                            .time = timeOf(heir.line->text)};
        inheritedFiles_.insert(path);
        const auto [word, place] = splitRecord(firstLineOf(record));
        std::string text = (isCreated ? "CREATE" : std::string(word)) + "\t" + std::string(place);
        if (const auto found = WrittenLine::find(line))
            text += WrittenLine{found->time, {"found", std::string(place)}}.text();
        heir.log->setRecord(*heir.line, text);
    }
    return path;
}

std::vector<std::string> Neighbours::insertionsInto(const std::string& path) const
{
    std::vector<std::string> sources;
    std::set<std::string> known; // one that was cut off has two logs
    for (const InstalledLog& log : logs_)
        for (const LogLine& line : log.lines()) {
            if (line.kind != ActionKind::modifyFile) continue;
            const auto fields = fieldsOf(line.text); // MODIFYFILE, ADDAFTER, the file and the groups' one
            if (fields.size() < 4 || placeOf(fields[2]) != placeOf(path) ||
                !known.insert(log.descriptionPath() + line.text).second)
                continue;
            if (auto groups = readInsertions(std::string(fields[3]))) sources.push_back(std::move(*groups));
        }
    return sources;
}

// It stays open for the next one that needs it, with all its protocols.
std::string Neighbours::takePort(std::string_view line)
{
    const auto gone = PortRecord::read(recordOf(line));
    if (!gone) return {};
    InstalledLog* heir = nullptr;
    forEach(ActionKind::firewall, [&](Line other, std::string_view text) {
        const auto port = PortRecord::read(recordOf(text));
        if (port && port->port == gone->port && port->needsOneOf(gone->opened)) heir = other.log;
        return !heir;
    });
    if (!heir) return {};
    heir->insertFirst(ActionKind::firewall, firstLineOf(line));
    return "port " + gone->port + " of the firewall";
}

std::string Neighbours::withoutTheirPort(std::string_view record)
{
    auto port = PortRecord::read(record);
    if (!port) return std::string(record);
    forEach(ActionKind::firewall, [&](Line, std::string_view text) {
        const auto other = PortRecord::read(recordOf(text));
        const bool isTheirs = other && !port->opened.empty() && other->port == port->port &&
                              other->opened == port->opened && other->name == port->name;
        if (isTheirs) port->found += std::exchange(port->opened, "");
        return !isTheirs;
    });
    return port->text();
}

// Whoever goes last removes the folders. Until then they aren't empty.
void Neighbours::takeFolders(std::string_view line)
{
    const std::vector<std::string> folders = newFoldersOf(recordOf(line));
    if (folders.empty()) return;
    const std::string top = placeOf(folders.back());
    std::set<InstalledLog*> users;
    for (auto place = places_.lower_bound(top); place != places_.end() && place->first.starts_with(top);
         ++place)
        if (isInFolder(place->first, top)) users.insert(place->second);
    for (InstalledLog* log : users)
        log->insertFirst(ActionKind::dir, line);
}

void Neighbours::takeKeys(std::string_view line)
{
    const auto [count, place] = splitRecord(recordOf(line));
    std::string top = registryPlaceOf(place);
    for (int level = std::atoi(std::string(count).c_str()); level > 1; --level)
        top.resize(std::min(top.rfind('\\'), top.size()));
    for (InstalledLog& log : logs_) {
        const auto isThere = [&](const LogLine& other) {
            const std::string_view record = recordOf(other.text);
            return (other.kind == ActionKind::regVal && isInFolder(registryPlaceOf(record), top)) ||
                   (other.kind == ActionKind::regKey &&
                    isInFolder(registryPlaceOf(splitRecord(record).second), top));
        };
        if (std::ranges::any_of(log.lines(), isThere)) log.insertFirst(ActionKind::regKey, line);
    }
}

ErrorCode Neighbours::save(ChangedRecords* old)
{
    RecordChanges changes;
    if (auto error = prepare(changes, old)) return error;
    if (own_ && own_->isChanged())
        if (auto error = changes.write(own_->path(), own_->text())) return error;
    if (own_ && !inheritedFiles_.empty() && platform::examine(ownBackup_))
        if (auto error = BackupFile::change(ownBackup_, inheritedFiles_, {}, changes)) return error;
    if (changes.isEmpty()) return {};
    const auto changed = std::ranges::find_if(logs_, [&](const InstalledLog& log) { return isChanged(log); });
    if (auto error = changes.commit(own_ ? own_->path() : changed->path())) return error;
    noteChanges(old);
    return {};
}

ErrorCode Neighbours::leaveReplaced(const ParsedActionLog& unfinished, const std::string& part,
                                    const std::string& log)
{
    BackupFile backup;
    std::vector<BackupFile::Record> records;
    if (backup.openForRead(part.c_str()) == 0) backup.readRecords(records);
    ownBackup_ = part;
    for (const ActionKind kind : {ActionKind::file, ActionKind::shortcut})
        for (const TUtils::CharString& line : unfinished[kind]) {
            const std::string path = pathIn(line.view());
            const auto found = WrittenLine::find(line.view());
            if (!found || !isGivenBack(line.view()) ||
                std::ranges::count(records, path, &BackupFile::Record::path) == 0)
                continue;
            takeFile("FILE\tOVER\t" + path + found->text()); // it isn't this product's, whatever that says
        }
    RecordChanges changes;
    if (auto error = prepare(changes, nullptr)) return error;
    return changes.isEmpty() ? ErrorCode() : changes.commit(log);
}

ErrorCode Neighbours::prepare(RecordChanges& changes, ChangedRecords* old)
{
    const auto keep = [&](const InstalledLog& log, const std::string& backup) {
        return !old || old->keep(log.path(), backup)
                   ? ErrorCode()
                   : ErrorCode::make("Neighbours::prepare", -1, "%s can't be saved", log.path().c_str());
    };
    for (InstalledLog& log : logs_) {
        if (!heirs_.contains(&log) && !changedOldFiles_.contains(&log)) continue;
        if (auto error = keep(log, log.backupPath())) return error;
        if (auto error = changeBackup(log, changes)) return error; // may change other logs
    }
    for (InstalledLog& log : logs_) {
        if (!heirs_.contains(&log) && !isChanged(log)) continue;
        if (auto error = keep(log, "")) return error;
        if (auto error = changes.write(log.path(), log.text())) return error;
    }
    return {};
}

void Neighbours::noteChanges(ChangedRecords* old) const
{
    for (const InstalledLog& log : logs_)
        if (old && isChanged(log)) old->noteChange(log.path());
}
