#include "installer/engine/backup_file.h"

#include "installer/engine/installer_ui.h"
#include "platform/staged_file.h"
#include "utility/error_text.h"

#include <algorithm>
#include <cstring>

using TUtils::ErrorCode;

namespace {

constexpr char header[] = "Zantor Software installer backup file.\n"; // its NUL is part of it
constexpr const char* here = "BackupFile::addFile";
constexpr std::size_t maxPathLength = 1559;

// Behind the end, one for each record.
struct Details {
    platform::file_access access;
    TUtils::Md5Digest digest;
};
static_assert(sizeof(Details) == 28);

} // namespace

bool BackupFile::isBackupFile(const char* path)
{
    PFileStream file;
    char start[sizeof header];
    return !file.OpenFile(path, PFileStream::readAccess, 0) && !file.ReadBuffer(start, sizeof start - 1) &&
           std::memcmp(start, header, sizeof start - 1) == 0;
}

int BackupFile::openForWrite(const char* path)
{
    if (mode_ != Mode::closed) return -1;
    mode_ = Mode::writing;
    written_.clear();
    failed_ = file_.Create(path) || file_.WriteBuffer(header, sizeof header);
    return failed_ ? -1 : 0;
}

ErrorCode BackupFile::startRecord(Record& record)
{
    const auto length = static_cast<std::uint16_t>(record.path.size() + 1);
    if (record.path.size() > maxPathLength || file_.WriteBuffer(&length, sizeof length) ||
        file_.WriteBuffer(record.path.c_str(), length))
        return ErrorCode::make(here, -1, "Error writing file name");
    if (file_.WriteBuffer(&record.size, sizeof record.size))
        return ErrorCode::make(here, -1, "Error writing file size");
    if (file_.WriteBuffer(&record.installed.number, sizeof record.installed.number))
        return ErrorCode::make(here, -1, "Error writing check sum");
    record.position = file_.Tell();
    return {};
}

// What follows takes the place of a record that isn't whole.
ErrorCode BackupFile::endRecord(ErrorCode error, std::int64_t start, Record record)
{
    if (error) {
        failed_ = true;
        file_.Seek(start).release();
        file_.Truncate().release();
    } else {
        written_.push_back(std::move(record));
    }
    return error;
}

ErrorCode BackupFile::addFile(const char* path, const ContentSum* installed)
{
    if (mode_ != Mode::writing) return ErrorCode::make(here, -1, "Not in write mode");
    if (failed_) return ErrorCode::make(here, -1, "There is a previous error");
    if (isBackupFile(path)) return {};
    const std::int64_t start = file_.Tell();
    Record record = {.path = path, .access = platform::examine_access(path)};
    PFileStream source;
    const auto add = [&]() -> ErrorCode {
        if (auto error = source.OpenFile(path, PFileStream::readAccess, PFileStream::sequential))
            return ErrorCode::wrap(std::move(error), here, -1, "Error opening file");
        if (installed)
            record.installed = *installed;
        else if (const auto own = sumOfFile(path))
            record.installed = *own;
        else
            return ErrorCode::make(here, -1, "Error reading file");
        record.size = source.GetSize();
        if (auto error = startRecord(record)) return error;
        if (record.size == 0) return {};
        std::int64_t read = 0, written = 0;
        if (auto error = TUtils::copyStream(file_, source, record.size, &read, &written))
            return ErrorCode::wrap(std::move(error), here, -1, "Error copying stream");
        return {};
    };
    ErrorCode error = add();
    return endRecord(std::move(error), start, std::move(record));
}

ErrorCode BackupFile::addRecord(BackupFile& older, const Record& record, const ContentSum& installed)
{
    if (mode_ != Mode::writing) return ErrorCode::make(here, -1, "Not in write mode");
    if (failed_) return ErrorCode::make(here, -1, "There is a previous error");
    const std::int64_t start = file_.Tell();
    Record copy = record;
    copy.installed = installed;
    const auto add = [&]() -> ErrorCode {
        if (auto error = startRecord(copy)) return error;
        if (record.size == 0) return {};
        if (auto error = older.file_.Seek(record.position)) return error;
        std::int64_t read = 0, written = 0;
        return TUtils::copyStream(file_, older.file_, record.size, &read, &written);
    };
    ErrorCode error = add();
    return endRecord(std::move(error), start, std::move(copy));
}

ErrorCode BackupFile::changeInstalled(const std::string& path, const ContentSum& installed)
{
    const auto record = std::ranges::find(written_, path, &Record::path);
    if (record == written_.end()) return {};
    const std::int64_t end = file_.Tell();
    if (auto error = file_.Seek(record->position - 4)) return error; // the sum stands before the data
    if (auto error = file_.WriteBuffer(&installed.number, sizeof installed.number)) return error;
    record->installed = installed;
    return file_.Seek(end);
}

ErrorCode BackupFile::writeEnd()
{
    const std::uint16_t length = 1;
    if (auto error = file_.WriteBuffer(&length, sizeof length)) return error;
    if (auto error = file_.WriteBuffer("", 1)) return error;
    for (const Record& record : written_) {
        const Details details = {record.access.value_or(platform::file_access()), record.installed.digest};
        if (auto error = file_.WriteBuffer(&details, sizeof details)) return error;
    }
    return {};
}

ErrorCode BackupFile::close()
{
    ErrorCode error;
    if (mode_ == Mode::writing) error = writeEnd();
    if (mode_ != Mode::closed) {
        ErrorCode closing = file_.Close();
        if (!error) error = std::move(closing);
    }
    mode_ = Mode::closed;
    failed_ = false;
    return error;
}

int BackupFile::openForRead(const char* path)
{
    if (mode_ != Mode::closed) return -1;
    if (file_.OpenFile(path, PFileStream::readAccess, 0)) return -1;
    mode_ = Mode::reading;
    char start[sizeof header];
    if (file_.ReadBuffer(start, sizeof start)) return -1;
    return std::memcmp(start, header, sizeof start) == 0 ? 0 : -1;
}

bool BackupFile::readRecords(std::vector<Record>& records)
{
    records.clear();
    const std::int64_t end = file_.GetSize();
    if (mode_ != Mode::reading || file_.Seek(sizeof header)) return false;
    for (;;) {
        char path[maxPathLength + 1];
        std::uint16_t length = 0;
        if (file_.ReadBuffer(&length, sizeof length) || length == 0 || length > sizeof path ||
            file_.ReadBuffer(path, length) || path[length - 1] != '\0')
            return false;
        if (length == 1) break;
        Record record = {.path = path};
        if (file_.ReadBuffer(&record.size, sizeof record.size) ||
            file_.ReadBuffer(&record.installed.number, sizeof record.installed.number))
            return false;
        record.position = file_.Tell();
        if (record.size < 0 || record.size > end - record.position ||
            file_.Seek(record.position + record.size))
            return false;
        records.push_back(std::move(record));
    }
    readDetails(records);
    return true;
}

void BackupFile::readDetails(std::vector<Record>& records)
{
    for (Record& record : records) {
        Details details;
        if (file_.ReadBuffer(&details, sizeof details)) return;
        record.installed.digest = details.digest;
        record.hasDigest = true;
        record.access = details.access;
    }
}

int BackupFile::restore(PConsole* log, InstallerUI* ui)
{
    if (mode_ != Mode::reading) return -1;
    std::vector<Record> records;
    bool complete = readRecords(records);
    const auto size = static_cast<double>(file_.GetSize());
    int count = 0;
    for (const Record& record : records) {
        std::string report;
        const Outcome outcome = restoreFile(record, log, report);
        outcomes_[record.path] = outcome;
        complete = complete && outcome != Outcome::failed;
        if (ui) {
            ui->processEventsUnlessBusy();
            if (!report.empty()) ui->appendLogText(report.c_str(), count % 32 == 31);
            const double done = static_cast<double>(record.position + record.size) / size;
            if (record.size > 0) ui->setProgress(std::min(100, static_cast<int>(done * 100 + 0.999999)));
        }
        ++count;
    }
    if (ui) ui->appendLogText(nullptr, true);
    return complete ? 0 : -1;
}

bool BackupFile::restoreUnfinished(const std::string& path, PConsole* log, std::string& failure)
{
    // Somebody else's could put any file anywhere. Installers run as root.
    const auto access = platform::examine_access(path);
    if (!access || access->owner != 0 || platform::is_link(path)) return true;
    platform::file lock;
    if (lock.open(path, platform::open_mode::update) != 0) return true;
    if (!lock.try_lock(true)) {
        failure = "ERROR: Another installer is installing this product";
        return false;
    }
    PConsole::print(log, "The last installation was cut off. Its backup is restored: %s", path.c_str());
    BackupFile backup;
    if (backup.openForRead(path.c_str()) == 0) backup.restore(log, nullptr); // it has no end
    backup.close().release();
    for (const auto& [file, outcome] : backup.outcomes()) {
        if (outcome != Outcome::failed) continue;
        failure = "FAILED to bring " + file + " back from " + path;
        return false;
    }
    platform::remove_file(path);
    return true;
}

BackupFile::Outcome BackupFile::restoreFile(const Record& record, PConsole* log, std::string& report)
{
    const char* path = record.path.c_str();
    if (platform::examine(path)) {
        if (record.size == 0 && !record.hasDigest) return Outcome::left;
        const auto current = sumOfFile(path);
        const bool unchanged = current && current->number == record.installed.number &&
                               (!record.hasDigest || current->digest == record.installed.digest);
        if (!unchanged) {
            PConsole::print(log, "Saved check sum different than existing one for %s; skipping", path);
            report = "Left " + record.path;
            return Outcome::left;
        }
    }
    if (auto error = copyBack(record)) {
        PConsole::print(log, "ERROR: Restoring %s: %s", path, error.toString().c_str());
        report = "FAILED to restore " + record.path;
        return Outcome::failed;
    }
    if (record.size == 0)
        PConsole::print(log, "Zero saved size for %s; creating blank file", path);
    else
        PConsole::print(log, "Restored %s", path);
    report = "Restore " + record.path;
    return Outcome::restored;
}

// Beside the target first: a backup or a disk that fails leaves it as it is.
ErrorCode BackupFile::copyBack(const Record& record)
{
    constexpr const char* restoring = "BackupFile::restore";
    const auto failure = [&](int error) {
        return ErrorCode::make(restoring, error, "%s", TUtils::getCrtErrorText(error).c_str());
    };
    const std::size_t name = record.path.find_last_of("/\\");
    if (name != std::string::npos) platform::make_directories(record.path.substr(0, name));
    platform::staged_file target;
    if (const int error = target.open(record.path, record.access.has_value())) return failure(error);
    if (auto error = file_.Seek(record.position)) return error;
    std::vector<char> block(1 << 18);
    for (std::int64_t left = record.size; left > 0;) {
        const auto piece = static_cast<std::int32_t>(std::min<std::int64_t>(left, 1 << 18));
        if (auto error = file_.ReadBuffer(block.data(), piece)) return error;
        if (const int error = target.write(block.data(), piece)) return failure(error);
        left -= piece;
    }
    if (record.access) {
        if (const int error = platform::set_access(target.temporary_path(), *record.access))
            return failure(error);
    }
    const int error = target.commit(true);
    return error != 0 ? failure(error) : ErrorCode();
}
