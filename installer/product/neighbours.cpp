#include "installer/product/neighbours.h"

#include "installer/records/record_transaction.h"
#include "installer/records/saved_records.h"
#include "installer/records/temporary_file.h"
#include "installer/system/file_modification.h"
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

// The path is compared without regard to its case and its separators.
std::string registryPlaceOf(const LogLine& line)
{
    const auto [root, path] = line.registryKey();
    std::string place = root + "\\" + path;
    std::ranges::transform(place, place.begin(),
                           [](char c) { return c == '/' ? '\\' : TUtils::lowerCase(c); });
    return place;
}

} // namespace

Neighbours::Neighbours(SystemOperations& system, const ParsedActionLog& ours, Unfinished unfinished,
                       const std::set<std::string>& others)
    : system_(system), ownBackup_(ours.backupPath), isRestoring_(unfinished == Unfinished::restored)
{
    std::set<std::string> known = others;
    const std::string own = TUtils::plainPath(ours.descriptionPath);
    const auto add = [&](std::optional<InstalledLog> log, bool isWhole) {
        if (!log) return;
        for (const LogLine& line : log->lines())
            newestTime_ = std::max(newestTime_, line.time());
        if (!platform::is_same_place(log->descriptionPath(), own))
            logs_.push_back({std::move(*log)});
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
        for (const Line& line : linesOf(kind)) {
            const std::string place = placeOf(line->path());
            if (kind != ActionKind::dir) files_.emplace(place, line);
            places_.emplace(place, line.log);
        }
    for (const ActionKind kind : {ActionKind::ini, ActionKind::modifyFile})
        for (const Line& line : linesOf(kind)) {
            const std::string place = placeOf(line->path());
            edits_.emplace(place, Edit{line.log, *line.line});
            if (kind == ActionKind::ini) places_.emplace(place, line.log);
        }
    readOurEdits(ours);
}

void Neighbours::readOurEdits(const ParsedActionLog& ours)
{
    ourEdits_.clear();
    for (LaterChange& change : findChangesIn(ours)) {
        change.isOurs = true;
        ourEdits_.emplace(placeOf(change.path), change);
    }
}

std::vector<Neighbours::Line> Neighbours::linesOf(ActionKind kind)
{
    std::vector<Line> lines;
    for (Neighbour& log : logs_)
        for (LogLine& line : log.lines())
            if (line.kind == kind) lines.push_back({&log, &line});
    return lines;
}

std::vector<std::pair<Neighbours::Line, SettingChange>> Neighbours::settingsAt(const SettingChange& place)
{
    std::vector<std::pair<Line, SettingChange>> found;
    for (Neighbour& log : logs_)
        for (LogLine& line : log.lines())
            if (auto change = line.setting(); change && change->isSamePlace(place))
                found.emplace_back(Line{&log, &line}, std::move(*change));
    return found;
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
    const auto isSame = [&](const LogLine& a, const LogLine& b) {
        if (a.kind != b.kind) return false;
        if (a.isFile()) return placeOf(a.path()) == placeOf(b.path());
        const auto change = a.setting(), other = b.setting();
        return change && other && change->isSamePlace(*other);
    };
    for (const Neighbour& log : logs_) {
        const auto reason = std::ranges::find_if(
            reasons, [&](const auto& entry) { return unfinishedLogOf(entry.first) == log.path(); });
        const bool goesOn = !isAbandoned(log.backupPath() + BackupFile::unfinished);
        if (goesOn || reason == reasons.end()) continue;
        for (const auto& lines : ours.lines)
            for (const LogLine& own : lines)
                if (std::ranges::any_of(log.lines(), [&](const auto& line) { return isSame(line, own); }))
                    return reason->second;
    }
    return {};
}

std::string Neighbours::giveToOthers(const LogLine& line)
{
    std::string name = give(line);
    // An old file comes back first, and others have to find this product over it until then.
    if (own_ && !name.empty() && (!line.isInBackup() || inheritedFiles_.contains(line.path())))
        own_->remove(line);
    return name;
}

std::string Neighbours::give(const LogLine& line)
{
    switch (*line.kind) {
    case ActionKind::env:
        if (const auto text = line.listedText()) return giveTextToHeir(*text);
        if (const auto change = line.setting()) {
            const std::string name = giveValueToHeir(*change);
            return name.empty() ? giveOldListToHeir(*change) : name;
        }
        return {};
    case ActionKind::ini:
    case ActionKind::regVal:
        if (const auto change = line.setting()) {
            const bool isReplaced = line.kind == ActionKind::ini && removeFromBackups(LaterChange::of(line));
            const std::string name = giveValueToHeir(*change);
            return isReplaced && change->time > 0 && name.empty() ? change->name() : name;
        }
        return {};
    case ActionKind::file:
    case ActionKind::shortcut:
        return giveFileToHeir(line);
    case ActionKind::modifyFile:
        return removeFromBackups(LaterChange::of(line)) ? line.path() : "";
    case ActionKind::firewall:
        return givePortToHeir(line);
    case ActionKind::dir:
        giveFoldersToAll(line);
        return {};
    case ActionKind::regKey:
        giveKeysToAll(line);
        return {};
    case ActionKind::var:
    case ActionKind::mount:
    case ActionKind::cleanup:
        break;
    }
    return {};
}

// Whether it has found the file after this product, whose line this is.
bool Neighbours::hasFoundLater(const Line& other, const LogLine& line) const
{
    const std::int64_t time = line.time(), theirs = other->time();
    const bool isLater = theirs > time || (theirs == time && time > 0); // it may have got this time already
    // Earlier installers didn't log when they replaced a file. Then the backups tell.
    const bool isTimeKnown = !(time == 0 && line.isInBackup()) && !(theirs == 0 && other->isInBackup());
    if (isTimeKnown) return isLater;
    return (line.kind == ActionKind::shortcut && line.isCreated()) ||
           BackupFile::hasFound(other.log->backupPath(), other->path(), ownBackup_, line.path())
               .value_or(isLater);
}

Neighbours::Line Neighbours::findHeir(const LogLine& line) const
{
    Line heir;
    for (const Line& other : allAt(line.path(), files_)) {
        const bool isNext = hasFoundLater(other, line) && !(heir.log && other->time() > heir->time());
        if (isNext && platform::examine(other.log->backupPath())) heir = other;
    }
    return heir;
}

// The heir comes in this product's place, and its backup gets what was there before both (see
// changeBackup()). Where this product has made the file, that is nothing.
std::string Neighbours::giveFileToHeir(const LogLine& gone)
{
    std::string path = gone.path();
    if (!haveFile(placeOf(path))) return {};
    const Line heir = findHeir(gone);
    if (!heir.log) return path; // the backup brings back what they had there
    heir.log->inherited[heir->path()] = {.path = path,
                                         .isCreated = gone.isCreated(),
                                         .current = isRestoring_ ? sumOfFile(path.c_str())
                                                                 : contentLeftBy(heir, path),
                                         .time = gone.time()};
    inheritedFiles_.insert(path);
    return path;
}

// Of a product that has no old file, as it has found what it brings itself. The next one has found that, too.
// Without a next one it has left what this product had there.
std::optional<ContentSum> Neighbours::contentLeftBy(Line product, const std::string& path) const
{
    std::map<std::int64_t, ContentSum> found;
    for (const Line& other : allAt(path, files_)) {
        if (other->time() <= product->time()) continue;
        if (const auto sum = BackupFile::sumOfOld(other.log->backupPath(), other->path()))
            found.emplace(other->time(), *sum);
    }
    if (!found.empty()) return found.begin()->second;
    return hasLostLogs_ ? sumOfFile(path.c_str()) : std::nullopt;
}

ErrorCode Neighbours::giveOldFiles(const ParsedActionLog& unfinished, const std::string& part,
                                   const std::string& log)
{
    const std::vector<BackupFile::Record> records = BackupFile::recordsIn(part);
    ownBackup_ = part;
    for (const ActionKind kind : {ActionKind::file, ActionKind::shortcut})
        for (const LogLine& line : unfinished[kind])
            if (line.time() > 0 && line.isGivenBack() &&
                std::ranges::count(records, line.path(), &BackupFile::Record::path) > 0)
                // It isn't this product's, whatever that says.
                giveFileToHeir(LogLine::ofFile(ActionKind::file, true, line.path(), line.time()));
    RecordTransaction changes;
    if (auto error = prepare(changes, nullptr)) return error;
    return changes.isEmpty() ? ErrorCode() : changes.commit(log);
}

// The next one that has changed the same value gets the old one of this product. It may have written the same
// itself, and has to keep that.
std::string Neighbours::giveValueToHeir(const SettingChange& gone)
{
    if (!gone.written || gone.isNothingNew()) return {};
    const bool isLast =
        std::ranges::none_of(gone_, [&](const auto& later) { return later.isSamePlace(gone); });
    gone_.push_back(gone);
    auto others = settingsAt(gone);
    if (gone.kind == SettingChange::Kind::ini && gone.time > 0) { // those in one file with it
        const std::int64_t end = replacedAt(gone.place[0], gone.time);
        std::erase_if(others, [&](const auto& other) { return other.second.time > end; });
    }
    const Neighbour* heir = nullptr;
    std::int64_t heirTime = 0;
    std::map<const InstalledLog*, std::optional<std::string>> wanted;
    for (const auto& [line, change] : others) {
        const bool isLater = change.time > gone.time || change.time == 0; // an earlier installer's has none
        if (isLater) wanted[line.log] = change.written;
        if (!isLater || change.old != gone.written || (heir && change.time > heirTime)) continue;
        heir = line.log;
        heirTime = change.time;
    }
    // An installation that was cut off may have logged a change without making it, and has done so again
    // since.
    for (auto& [line, change] : others) {
        if (!heir || !heir->isSameProduct(*line.log) || change.old != gone.written || change.time < heirTime)
            continue;
        change.old = gone.old;
        change.created = gone.created;
        line.setRecord(change.record());
    }
    if (gone.kind == SettingChange::Kind::ini) giveSectionToAll(gone);
    const bool isWanted =
        std::ranges::any_of(wanted, [&](const auto& one) { return one.second == gone.written; });
    // A removal that was cut off may not have come to note that it had taken the heir's change back.
    const bool isReplaced = heir && !(isLast && gone.isInEffect());
    return isReplaced || isWanted ? gone.name() : std::string();
}

// The last one that has a key there removes the section and the file.
void Neighbours::giveSectionToAll(const SettingChange& gone)
{
    for (const auto level : {SettingChange::Created::section, SettingChange::Created::file}) {
        if (gone.old || gone.created < level) continue;
        for (Neighbour& log : logs_)
            for (LogLine& line : log.lines()) {
                auto change = line.kind == ActionKind::ini ? line.setting() : std::nullopt;
                const bool isThere = change && change->written && !change->old &&
                                     change->isInSameFile(gone) &&
                                     (level == SettingChange::Created::file ||
                                      TUtils::sameIgnoringCase(change->place[1], gone.place[1]));
                if (!isThere) continue;
                change->created = std::max(change->created, level);
                log.setRecord(line, change->record());
                break;
            }
    }
}

// It stays open for the next one that needs it, with all its protocols.
std::string Neighbours::givePortToHeir(const LogLine& line)
{
    const auto gone = line.port();
    if (!gone) return {};
    const auto others = linesOf(ActionKind::firewall);
    const auto heir = std::ranges::find_if(others, [&](const Line& other) {
        const auto port = other->port();
        return port && port->port == gone->port && port->needsOneOf(gone->opened);
    });
    if (heir == others.end()) return {};
    heir->log->insertFirst(LogLine(firstLineOf(line.text)));
    return "port " + gone->port + " of the firewall";
}

std::string Neighbours::withoutTheirPort(std::string_view record)
{
    auto port = PortRecord::read(record);
    if (!port) return std::string(record);
    for (const Line& line : linesOf(ActionKind::firewall)) {
        const auto other = line->port();
        if (other && !port->opened.empty() && other->port == port->port && other->opened == port->opened &&
            other->name == port->name)
            port->found += std::exchange(port->opened, "");
    }
    return port->text();
}

// Whoever goes last removes the folders. Until then they aren't empty.
void Neighbours::giveFoldersToAll(const LogLine& line)
{
    const std::vector<std::string> folders = line.newFolders();
    if (folders.empty()) return;
    const std::string top = placeOf(folders.back());
    std::set<Neighbour*> users;
    for (auto place = places_.lower_bound(top); place != places_.end() && place->first.starts_with(top);
         ++place)
        if (isInFolder(place->first, top)) users.insert(place->second);
    for (Neighbour* log : users)
        log->insertFirst(line);
}

void Neighbours::giveKeysToAll(const LogLine& line)
{
    std::string top = registryPlaceOf(line);
    for (int level = std::atoi(line.record().c_str()); level > 1; --level)
        top.resize(std::min(top.rfind('\\'), top.size()));
    const auto isThere = [&](const LogLine& other) {
        return (other.kind == ActionKind::regVal || other.kind == ActionKind::regKey) &&
               isInFolder(registryPlaceOf(other), top);
    };
    for (Neighbour& log : logs_)
        if (std::ranges::any_of(log.lines(), isThere)) log.insertFirst(line);
}

bool Neighbours::isInFile(const LogLine& lines, std::int64_t foundAt) const
{
    if (lines.time() == 0) return true; // an earlier installer's
    const std::vector<Line> later = findLater(lines.path(), lines.time());
    return lines.time() < foundAt && (later.empty() || later[0]->time() >= foundAt);
}

std::vector<std::string> Neighbours::insertionsInto(const std::string& path, std::int64_t foundAt) const
{
    std::vector<std::string> sources;
    std::set<std::string> known; // one that was cut off has two logs
    for (const auto& [log, line] : allAt(path, edits_))
        if (line.kind == ActionKind::modifyFile && isInFile(line, foundAt) &&
            known.insert(log->descriptionPath() + line.text).second)
            if (auto groups = line.addedLines()) sources.push_back(std::move(*groups));
    return sources;
}

// When a product, also this one, has put its own in the place of the file that was there at that time.
std::int64_t Neighbours::replacedAt(const std::string& path, std::int64_t time) const
{
    const std::vector<Line> later = findLater(path, time);
    const std::int64_t theirs = later.empty() ? INT64_MAX : later[0]->time();
    const std::int64_t ours = own_ ? own_->foundAt(path) : 0;
    return ours > time ? std::min(ours, theirs) : theirs;
}

void Neighbours::forgetChangesIn(const LogLine& file)
{
    for (const auto& [log, line] : allAt(file.path(), edits_))
        if (line.time() > file.time() && isInFile(line, INT64_MAX))
            for (Neighbour& other : logs_) // one that was cut off has two logs
                other.remove(line);
}

// Whoever has found the value there came next. If it's there now, it has replaced what the last one has
// written.
void Neighbours::claimLost(SettingChange& change)
{
    std::vector<SettingChange> others;
    for (const auto& [line, other] : settingsAt(change))
        if (other.written) others.push_back(other);
    std::ranges::sort(others, {}, &SettingChange::time);
    const auto next = std::ranges::find(others, change.written, &SettingChange::old);
    const bool isFirst = next == others.begin();
    SettingChange lost = change;
    lost.old = isFirst ? std::nullopt : next[-1].written;
    lost.time = isFirst ? 0 : next[-1].time;
    if (change.kind == SettingChange::Kind::ini) lost.created = SettingChange::Created::file;
    giveValueToHeir(lost);
    if (!change.isNothingNew()) return;
    change.old = others.empty() ? std::nullopt : others.back().written;
    change.created = lost.created;
}

// Who has found the same content came next, the last one before that has replaced what was there before.
Neighbours::LostPlace Neighbours::findLostPlace(const std::string& path) const
{
    std::map<std::int64_t, Line> others;
    for (const Line& other : allAt(path, files_))
        others.emplace(other->time(), other);
    LostPlace place;
    if (others.empty()) return place;
    const auto current = sumOfFile(path.c_str());
    for (const auto& [time, line] : others) {
        const auto old = time > 0 ? BackupFile::sumOfOld(line.log->backupPath(), line->path()) : std::nullopt;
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
    if (!place.before.log && place.hasNext) giveFileToHeir(LogLine::ofFile(ActionKind::file, false, path));
    if (place.before.log && (place.hasNext || isThere))
        place.before.log->inherited[place.before->path()] = {.path = path, .isReplaced = true};
}

ErrorCode Neighbours::save(SavedRecords* old)
{
    RecordTransaction changes;
    if (auto error = prepare(changes, old)) return error;
    if (own_ && own_->isChanged())
        if (auto error = changes.write(own_->path(), own_->text())) return error;
    if (own_ && !inheritedFiles_.empty() && platform::examine(ownBackup_))
        if (auto error = BackupFile::change(ownBackup_, inheritedFiles_, {}, changes)) return error;
    if (changes.isEmpty()) return {};
    const auto changed = std::ranges::find_if(logs_, &Neighbour::getsAnything);
    if (auto error = changes.commit(own_ ? own_->path() : changed->path())) return error;
    noteChanges(old);
    return {};
}

ErrorCode Neighbours::prepare(RecordTransaction& changes, SavedRecords* old)
{
    const auto keep = [&](const InstalledLog& log, const std::string& backup) {
        return !old || old->keep(log.path(), backup)
                   ? ErrorCode()
                   : ErrorCode::make("Neighbours::prepare", -1, "%s can't be saved", log.path().c_str());
    };
    for (Neighbour& log : logs_) {
        if (log.inherited.empty() && log.toUndo.empty()) continue;
        if (auto error = keep(log, log.backupPath())) return error;
        if (auto error = changeBackup(log, changes)) return error; // may change other logs
    }
    for (Neighbour& log : logs_) {
        if (!log.getsAnything()) continue;
        if (auto error = keep(log, "")) return error;
        if (auto error = changes.write(log.path(), log.text())) return error;
    }
    return {};
}

void Neighbours::noteChanges(SavedRecords* old) const
{
    for (const Neighbour& log : logs_)
        if (old && log.getsAnything()) old->noteChange(log.path());
}
