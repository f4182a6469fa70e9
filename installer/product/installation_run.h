#pragma once

#include "installer/product/installer_ui.h"
#include "installer/product/neighbours.h"
#include "installer/product/product.h"
#include "installer/records/action_log_writer.h"
#include "installer/records/backup_file.h"
#include "installer/system/product_lock.h"
#include "platform/replace_file.h"

#include <memory>
#include <optional>
#include <unordered_map>

// Writes the product's files. Whatever fails is reported and leaves what was there; the run goes on with the
// next file.
//
// First come the files that only this product has, however long they take. For all else other installations
// wait, so that each finds what the last one has left: see InstallationTurn.
//
// Threads unpack a batch of files beside their targets. Then the old files are backed up, and the new ones
// are logged and renamed one by one, so that the log and the report have the order of the description, first
// for those files, then for the others. A power failure may come at any moment: what is replaced is on the
// disk before, and so are all new files before other programs learn of them.
class InstallationRun
{
  public:
    InstallationRun(Product& product, InstallerUI& ui);
    int run(); // 0, or -1 when anything has failed

  private:
    struct File {
        const FileRecord* record = nullptr;
        int index = 0;
        std::string path, place; // the place has no links in it
        TUtils::ErrorCode error;
        bool existed = false;
        bool differs = false;
        bool isSaved = false; // what was there is in the backup
        ContentSum content;   // of what is written over an old file
        std::unique_ptr<platform::file_replacement> replacement;
    };

    bool attempt(void (InstallationRun::*steps)()); // false when they were broken off
    void checkPlace();
    void installOwnFiles();
    void installRest(); // in this run's turn
    std::vector<File> findFiles();
    void installFiles(std::vector<File> files);
    void leaveShared(std::vector<File>& files);
    bool isShared(const File& file) const;
    bool isWanted(const FileRecord& record);
    bool findPath(File& file);
    static std::vector<std::string> missingLevels(const std::string& folder); // the deepest one first
    TUtils::ErrorCode createFolder(const std::string& folder);
    void unpack(File& file) const; // on any thread
    TUtils::ErrorCode readContent(const File& file, FileBytes& content, std::string& expanded,
                                  std::string_view& text) const;
    void finish(File& file);
    TUtils::ErrorCode replace(File& file);
    std::int64_t foundAt(const std::string& path, bool existed) const;
    void flushFiles();

    // The log and the backup, in installation_records.cpp. Before the files:
    bool openRecords();
    std::string placeOfBackup() const; // empty: there is none
    bool restoreCutOff();
    bool placeRecords();
    bool openBackup();
    void readOlderLog();
    void findCutOff();
    void placeLog();
    void noteInstallation();
    void completeOlderLines();
    void readOlderFiles();
    void readRecordsAgain();

    // For each file:
    void backUp(std::vector<File>& batch);
    TUtils::ErrorCode backUp(File& file);
    TUtils::ErrorCode keepForFailure(const File& file);
    // Another product has come after the earlier installation and replaced its file. This one then comes
    // after that.
    bool isOvertaken(const std::string& path) const;
    void overtake(const std::string& path, const LogLine& line);
    // What others have changed in a file that this run or an earlier one has put over an old one. None for
    // other files.
    std::optional<std::vector<LaterChange>> changesInOurs(const std::string& path) const;
    // What has replaced a file that was backed up.
    void noteInstalled(const std::string& path, const std::vector<LaterChange>& others = {});

    // After all files:
    void keepOlderFiles();
    std::string failedBackup() const; // of what returns as the run has failed
    TUtils::ErrorCode writeWholeBackup(const std::string& path);
    void logCleanupItems();
    void publish();
    TUtils::ErrorCode publishRecords();
    void removeMovedRecords();
    TUtils::ErrorCode makeWay(const std::string& path);
    bool goesBack();
    void keepRecords(const TUtils::ErrorCode& reason);
    void moveRecordsAway();

    // The system around the files. Each step is false when something in it has failed. system_steps.cpp
    void changeSystem();
    bool updateEnvironment();
    bool updateIniFiles();
    void findRootsFiles();
    std::set<std::string> findEditedFiles();
    void nameOlderEdits();
    bool modifyFiles();
    bool isInOldFile(const LogLine& lines) const;
    bool hasGoneWithFile(const LogLine& lines) const;
    bool createShortcuts();
    std::optional<Shortcut> readShortcut(const DescriptionElement& element);
    bool createShortcut(const Shortcut& shortcut);
    bool updateFirewall();
    bool isPortLogged(std::string_view record) const;
    bool runAdditionalInstallations();
    template <typename Change>
    void forEachChange(ElementName element, Change change);
    template <typename Change>
    bool makeLogged(const LogLine& line, Change change);
    bool isInEnvironment(const char* name, const std::string& text, EnvironmentAction action) const;
    std::string expand(const char* text);
    std::string expandPlace(const char* text); // of a file or folder; empty when it names none

    // Where the log of an earlier installation was lost: what stands there exactly as this run would write it
    // is the product's. What it has added to a list goes before it is added anew, and the record of a value
    // changes. lost_changes.cpp
    bool findLostLog();
    void removeLostText(const char* name, const std::string& text, EnvironmentAction action);
    bool isLostFile(const std::string& path) const; // that is as this run writes it, and nobody else's
    LogLine claimLost(const LogLine& line, std::string_view name);

    void fail(const std::string& text); // also for the report's end
    void report(const std::string& text, int index);

    Product& product_;
    InstallerUI& ui_;
    PConsole* log_;
    bool failed_ = false;
    std::vector<const char*> failedSteps_;

    ActionLogWriter actions_;
    BackupFile backup_;
    BackupFile backupForFailure_;          // what returns only if this run fails
    std::string actionsPath_, backupPath_; // until they are published
    std::string finalBackupPath_, descriptionPath_;
    std::set<std::string> rootsFiles_;   // new ones that root acts on, also in a caller's home
    std::set<std::string> editedPlaces_; // of files in which the product sets values, or adds lines
    platform::file temporaryLog_;        // the log's lock as long as that is a temporary file
    platform::file backupLock_;          // held while the backup isn't published
    std::set<std::string> logged_;       // places of files and shortcuts in the new log
    std::string olderLogPath_, olderBackupPath_;
    std::set<std::string> cutOff_;     // logs of this product in other folders, where it was never finished
    ParsedActionLog olderLog_;         // of an earlier installation that is still there
    std::vector<LogLine> cutOffFiles_; // that installations which were cut off have added to it
    std::map<std::string, LogLine> olderFiles_; // its lines for them and for shortcuts, by place
    BackupFile olderBackup_;
    std::unordered_map<std::string, BackupFile::Record> olderRecords_; // by place
    std::optional<Neighbours> neighbours_; // as they are when this run's turn comes
    std::vector<std::string> lostFiles_;   // in the place of those whose log is lost
    std::vector<LogLine> overtakenLines_;  // of the older log
    std::vector<LogLine> replacedLines_;   // the same for lines that were added to files
    std::optional<InstallationTurn> turn_;
    std::vector<File> sharedFiles_; // that wait for it
    bool flushesEach_ = false;      // before it gets its name
    int wantedFiles_ = 0, finishedFiles_ = 0;
    std::set<std::string> replaced_;             // by this run
    std::set<std::string> savedNow_;             // places of files that this run has found and saved
    std::map<std::uint64_t, std::string> disks_; // that it writes to, with a folder on each
};
