#pragma once

#include "installer/engine/content_sum.h"
#include "platform/file.h"
#include "platform/file_access.h"
#include "utility/console.h"
#include "utility/file_stream.h"

#include <map>
#include <string>
#include <vector>

class InstallerUI;

// The old content of files that an installation replaced, so that an uninstallation brings it back: a header,
// a record for each file, and a record without a name. Behind that end stands what other readers skip: who
// may use each file, and the digest of what replaced it.
class BackupFile
{
  public:
    struct Record {
        std::string path;
        std::int64_t size = 0;
        std::int64_t position = 0; // of its data
        ContentSum installed;      // what took its place
        bool hasDigest = false;
        std::optional<platform::file_access> access;
    };
    enum class Outcome { restored, left, failed }; // `left`: its user has changed it since

    static bool isBackupFile(const char* path);

    int openForWrite(const char* path);
    // Saves the file. Without a sum of what will replace it, that of its own content counts. A backup file is
    // never saved in another one.
    TUtils::ErrorCode addFile(const char* path, const ContentSum* installed);
    // Takes an older backup's record over. What replaces the file may be new.
    TUtils::ErrorCode addRecord(BackupFile& older, const Record& record, const ContentSum& installed);

    // Something else has replaced a file that was saved. Nothing for other files.
    TUtils::ErrorCode changeInstalled(const std::string& path, const ContentSum& installed);
    bool isEmpty() const { return written_.empty(); }

    int openForRead(const char* path);
    // The records up to the first that isn't whole. False when there is such a one.
    bool readRecords(std::vector<Record>& records);
    // Puts back each file that is missing, or still is what was installed. 0 when no record is damaged and no
    // file failed. The console and the interface may be null.
    int restore(PConsole* log, InstallerUI* ui);
    const std::map<std::string, Outcome>& outcomes() const { return outcomes_; }

    // Behind the name of a backup while its installation goes on.
    static constexpr const char* unfinished = ".part";
    // Puts back what an installation had replaced when it was cut off, and removes its backup. True also when
    // there is none. False, with a reason, when a file fails or the installation still goes on.
    static bool restoreUnfinished(const std::string& path, PConsole* log, std::string& failure);

    TUtils::ErrorCode close(); // a backup that is written is complete only if this succeeds

  private:
    enum class Mode { closed, reading, writing };

    TUtils::ErrorCode startRecord(Record& record);
    TUtils::ErrorCode endRecord(TUtils::ErrorCode error, std::int64_t start, Record record);
    TUtils::ErrorCode writeEnd();
    void readDetails(std::vector<Record>& records);
    Outcome restoreFile(const Record& record, PConsole* log, std::string& report);
    TUtils::ErrorCode copyBack(const Record& record);

    Mode mode_ = Mode::closed;
    bool failed_ = false; // no further record is written
    PFileStream file_;
    std::vector<Record> written_;
    std::map<std::string, Outcome> outcomes_;
};
