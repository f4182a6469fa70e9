#pragma once

#include "installer/product/product.h"
#include "installer/records/backup_file.h"
#include "installer/records/installed_log.h"

#include <set>

class RecordTransaction;
class SavedRecords;

// What a product has changed: in a text file a value of an INI file, or lines that were added. Without a
// path, in the registry: a value, or a text in the list that a variable has.
struct LaterChange {
    static LaterChange of(const LogLine& line);
    bool isKnown() const;                                  // what was written or added
    bool isTimeKnown() const { return value || time > 0; } // earlier installers' lines have none

    std::string path;
    std::optional<SettingChange> value;
    std::string lines;
    std::optional<ListedText> text = {};
    std::int64_t time = 0;
    std::string oldFile = {}; // or what has the whole content that was there before
    bool isOurs = false;      // of this product
};

// The other products that are installed. What one that goes shares with them stays and is theirs from then
// on: their logs say so, and what was there before it is what they bring back. So whoever goes last leaves
// the machine as the first has found it.
//
// For example, Ash has replaced somebody's file, and then Elm has replaced Ash's:
//
//         in the log                                 in the backup
//   Ash   FILE <tab> OVER <tab> /x   WROTE <tab> 5   somebody's file
//   Elm   FILE <tab> OVER <tab> /x   WROTE <tab> 8   Ash's file
//
// When Elm goes first, its backup brings Ash's file back. When Ash goes first, Elm's file stays, as Elm is
// the heir: the next one that has found the file there. It gets what Ash had, the time 5 and somebody's file
// (see giveFileToHeir() and changeBackup()). So that one comes back when Elm goes, too.
//
// A product that is put over itself goes and comes again where others have replaced its files since: see
// InstallationRun::overtake().
class Neighbours
{
  public:
    // Which installations that were cut off are neighbours.
    enum class Unfinished {
        left,      // none of them
        included,  // those whose old files are back
        restored,  // none: `ours` is one, and its old files come back now
        unsettled, // those whose old files aren't back yet, and nobody else
    };
    // Only reads, so settleUnfinished() comes before, unless it is what restores. The logs of `others` say
    // nothing of neighbours.
    Neighbours(SystemOperations& system, const ParsedActionLog& ours,
               Unfinished unfinished = Unfinished::left, const std::set<std::string>& others = {});
    Neighbours(const Neighbours&) = delete;
    Neighbours& operator=(const Neighbours&) = delete;
    // Again when the log has got the changes of a run that was cut off.
    void readOurEdits(const ParsedActionLog& ours);

    // The installed log of the product that goes; empty for one that isn't registered.
    std::string ownLog() const { return own_ ? own_->path() : std::string(); }
    // The last change of all products, this one included.
    std::int64_t newestTime() const { return newestTime_; }
    // The path without links in it: they give a folder several names.
    std::string placeOf(std::string_view path) const;
    bool haveFile(const std::string& place) const { return files_.contains(place); }
    // Of a line for a file or a shortcut: another product has found it there, and may have replaced it.
    bool hasHeir(const LogLine& line) const { return findHeir(line).log; }
    // Of those that settleUnfinished() has left with a reason: that of one which lies over changes of this
    // product. Only its records say what was there between the two.
    std::string findCutOffOver(const ParsedActionLog& ours,
                               const std::map<std::string, std::string>& reasons) const;

    // A product goes. For each line of its log, the last one first, and for folders, registry keys and ports
    // after all others. Returns the name of what others need, which isn't removed then. What a file had
    // replaced returns all the same, unless it's one of the inherited ones.
    std::string giveToOthers(const LogLine& line);
    // Others may have replaced the file since this product has changed it: then the old one returns without
    // that. True when the change is there alone.
    bool removeFromBackups(const LaterChange& change);
    // Another product has found the file after that time, and replaced it.
    bool isReplacedSince(const std::string& path, std::int64_t time) const;
    // When that was, also by this product. INT64_MAX if nobody has.
    std::int64_t replacedAt(const std::string& path, std::int64_t time) const;
    // This product has written its file anew. What others had changed in the last one has gone.
    void forgetChangesIn(const LogLine& file);
    // Whoever has replaced the file after that time has found this content there.
    void giveOldFile(const std::string& path, const std::string& oldFile, std::int64_t time);
    // Files whose old content is for another product to bring back.
    const std::set<std::string>& inheritedFiles() const { return inheritedFiles_; }
    // Writes the others' records, with a copy of what they were, if there is a place for it. The product that
    // goes loses the lines that others have now.
    TUtils::ErrorCode save(SavedRecords* old);
    // The same as a part of other changes, and without those of its own records.
    TUtils::ErrorCode prepare(RecordTransaction& changes, SavedRecords* old);
    void noteChanges(SavedRecords* old) const; // when they are made
    // Others have found the files of an installation that was cut off, and get what its backup `part` has.
    TUtils::ErrorCode giveOldFiles(const ParsedActionLog& unfinished, const std::string& part,
                                   const std::string& log);

    // This installation writes what one has written whose log is lost. Others take that over, and the change
    // gets the old value that they tell of.
    void claimLost(SettingChange& change);
    // The same for a file. It `isThere` when this installation has found it as it writes it.
    void claimLostFile(const std::string& path, bool isThere);
    bool isLostFileNew(const std::string& path) const { return !findLostPlace(path).before.log; }

    // The groups of lines that other products have added to this file, or to the one that somebody has found
    // at that time.
    std::vector<std::string> insertionsInto(const std::string& path, std::int64_t foundAt = INT64_MAX) const;
    // Of a port that this product has opened, unless another one has done so under the same name: earlier
    // uninstallers of that one close it if nobody has found it open.
    std::string withoutTheirPort(std::string_view record);

    // The rest is for what products change in each other's files, and stands in later_changes.cpp.
    //
    // All that makes the difference between what has replaced an old file and what is there now, the first
    // one first. Nothing when somebody else has edited it, too.
    std::vector<LaterChange> findLaterChanges(const BackupFile::Record& record) const
    {
        return findLaterChangesIn(record.path, record, own_ ? own_->foundAt(record.path) : 0, INT64_MAX);
    }
    // What the file holds without these.
    std::optional<ContentSum> sumWithout(const std::string& path, std::vector<LaterChange> changes) const;
    // In the old file, which is back, or in a copy of it, as whoever has replaced it at that time keeps it.
    void repeat(const std::vector<LaterChange>& changes, const std::string& copy = {},
                std::int64_t before = 0);

    // An older version returns with all as it was. What others have changed after that time, and what they
    // have added to lists and files, as far as it's there now: that may go with it.
    std::vector<LaterChange> findChangesSince(std::int64_t time) const;
    void repeatMissing(std::vector<LaterChange> changes);
    bool isThere(const LaterChange& change) const;
    // The values and lines in text files that this log tells of.
    static std::vector<LaterChange> findChangesIn(const ParsedActionLog& log);
    // These return to files that others have changed since they went. They come before the `later` ones,
    // which are missing then.
    void repeatBefore(const std::vector<LaterChange>& later, const std::vector<LaterChange>& changes);

  private:
    using FileChanges = std::map<std::string, std::vector<LaterChange>>; // the last one first

    // With what it gets of the product that goes.
    struct Neighbour : InstalledLog {
        BackupFile::Inheritance inherited; // old files, for its backup
        FileChanges toUndo;                // in old files that it has already
        bool getsAnything() const { return isChanged() || !inherited.empty() || !toUndo.empty(); }
        // One that was cut off has two logs with the same lines.
        bool isSameProduct(const Neighbour& other) const
        {
            return descriptionPath() == other.descriptionPath();
        }
    };

    struct Line {
        Neighbour* log = nullptr;
        LogLine* line = nullptr;
        const LogLine* operator->() const { return line; }
        void setRecord(std::string_view record) const { log->setRecord(*line, record); }
    };

    struct Edit { // of a text file: a value, or lines
        const Neighbour* log;
        LogLine line; // as it was before it took anything over
    };

    // Of a file that this installation has written, as one has done whose log is lost.
    struct LostPlace {
        Line before;          // has replaced somebody's own file there
        bool hasNext = false; // others have found it there
    };

    std::vector<Line> linesOf(ActionKind kind);
    std::vector<std::pair<Line, SettingChange>> settingsAt(const SettingChange& place);
    // What a map has for this file, whatever name it has here.
    template <typename Value>
    auto allAt(const std::string& path, const std::multimap<std::string, Value>& places) const
    {
        const auto [first, last] = places.equal_range(placeOf(path));
        return std::ranges::subrange(first, last) | std::views::values;
    }

    // All of these return the name of what stays.
    std::string give(const LogLine& line);
    std::string giveFileToHeir(const LogLine& gone);
    std::string giveValueToHeir(const SettingChange& gone);
    std::string givePortToHeir(const LogLine& gone);
    std::string giveTextToHeir(const ListedText& gone);
    std::string giveOldListToHeir(const SettingChange& gone);
    // The last of those that have something in there removes it.
    void giveSectionToAll(const SettingChange& gone);
    void giveFoldersToAll(const LogLine& gone);
    void giveKeysToAll(const LogLine& gone);

    Line findHeir(const LogLine& line) const; // the next product that has found the file there
    bool isInFile(const LogLine& lines, std::int64_t foundAt) const;               // see insertionsInto()
    std::vector<Line> findLater(const std::string& path, std::int64_t time) const; // all that have an old one
    bool hasFoundLater(const Line& other, const LogLine& line) const;
    std::optional<ContentSum> contentLeftBy(Line product, const std::string& path) const;
    LostPlace findLostPlace(const std::string& path) const;

    // neighbours_lists.cpp
    std::string valueWithoutOurTexts(const std::string& variable) const;
    bool returnsWithOldValue(const ListedText& text) const;

    // neighbours_backups.cpp
    TUtils::ErrorCode changeBackup(Neighbour& heir, RecordTransaction& changes);
    TUtils::ErrorCode undoInBackup(Neighbour& heir, FileChanges& others, RecordTransaction& changes);
    void undoOurs(Neighbour& heir, const std::string& path, const std::string& copy, bool isGiven) const;
    Line lineOf(const Neighbour& log, const std::string& path) const; // for a file

    // later_changes.cpp
    std::vector<LaterChange> findLaterChangesIn(const std::string& content, const BackupFile::Record& record,
                                                std::int64_t since, std::int64_t before) const;
    void undo(const LaterChange& change, const std::string& file,
              const std::vector<std::string>& othersLines) const;
    LaterChange undoLast(std::vector<LaterChange>& changes, const std::string& file) const;
    void repeatInRegistry(const LaterChange& change);
    void noteRepeated(const SettingChange& value, const std::string& record);
    void noteRepeated(const LaterChange& lines, std::int64_t time);
    bool dropRepeated(const LaterChange& lines, std::int64_t foundAt);

    SystemOperations& system_;
    std::vector<Neighbour> logs_;
    std::optional<InstalledLog> own_;
    std::string ownBackup_;
    mutable std::map<std::string, std::string> folders_; // without links, by the names that logs give them
    std::multimap<std::string, Line> files_;             // with shortcuts
    std::multimap<std::string, Neighbour*> places_;      // all that lies in some folder
    std::multimap<std::string, Edit> edits_;
    std::multimap<std::string, LaterChange> ourEdits_;
    std::vector<SettingChange> gone_; // of this product, the last one first
    std::set<std::string> inheritedFiles_;
    const bool isRestoring_;
    std::int64_t newestTime_ = 0;
    bool hasLostLogs_ = false; // somebody has deleted a product's folder
};
