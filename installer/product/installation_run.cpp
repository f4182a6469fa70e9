#include "installer/product/installation_run.h"

#include "installer/payload/installer_files.h"
#include "installer/payload/parallel_steps.h"
#include "installer/product/cleanup.h"
#include "installer/product/shared_place.h"
#include "installer/records/own_records.h"
#include "installer/system/change_lock.h"
#include "installer/system/errors.h"
#include "installer/system/file_copy.h"
#include "platform/replace_file.h"
#include "utility/error_text.h"
#include "utility/path.h"

#include <algorithm>

using TUtils::ErrorCode;

namespace {

constexpr const char* here = "Installer::install";
constexpr std::size_t batchSize = 64;
constexpr std::int64_t batchBytes = 256 << 20; // in memory at a time, but for larger files

// True when the file at the path has these bytes.
bool holds(const char* path, std::string_view content)
{
    const auto info = platform::examine(path);
    FileBytes old;
    return info && info->size == static_cast<std::int64_t>(content.size()) &&
           !InstallerFileUtils::readFileBuf(path, old) && old.view() == content;
}

// What the platform has to do to a new file.
void afterFileWritten(Product& product, const char* path, const FileRecord& file)
{
    if (!file.executable) return;
    platform::file installed;
    int error = installed.open(path, platform::open_mode::access);
    if (error == 0) error = platform::make_executable(installed);
    if (error != 0)
        PConsole::print(product.settings.log, "WARNING: Could not make %s executable: %s", path,
                        TUtils::systemErrorText(error).c_str());
}

} // namespace

InstallationRun::InstallationRun(Product& product, InstallerUI& ui)
    : product_(product), ui_(ui), log_(product.settings.log)
{
}

void InstallationRun::fail(const std::string& text)
{
    failed_ = true;
    PConsole::print(log_, "%s", text.c_str());
    product_.settings.report->add(text.c_str());
}

void InstallationRun::report(const std::string& text, int index)
{
    ui_.appendLogText(text.c_str(), index % 32 == 31);
}

int InstallationRun::run()
{
    PConsole::print(log_, "Installer UI implementation is %s", ui_.getUIName());
    if (!openRecords()) {
        product_.description.setControlVariable(ControlVariable::installError, "1");
        product_.failed = true;
        product_.settings.report->fillListControl(&ui_, "Encountered errors during installation:");
        return -1;
    }
    ui_.startProgressLine();
    const bool isWhole = attempt(&InstallationRun::installOwnFiles);
    turn_.emplace();
    readRecordsAgain();
    if (isWhole) attempt(&InstallationRun::installRest);
    ui_.appendLogText(nullptr, true);
    PConsole::print(log_, "error=%i, additionalErrors=%i", failed_, static_cast<int>(failedSteps_.size()));
    publish();
    turn_.reset();
    if (updateCleanupLog(product_) != 0)
        PConsole::print(log_, "ERROR: Could not update the installation cleanup log.");
    ui_.setProgress(100);
    ui_.endProgressLine();
    ui_.appendLogText(nullptr, true);
    ui_.setStatusText(failed_ ? "There were errors during the installation."
                              : "The installation was successful.");
    if (!failed_) {
        PConsole::print(log_, "No errors occurred.");
        return 0;
    }
    if (ui_.ignoreErrors()) {
        PConsole::print(log_, "There were errors but UI was set to ignore errors");
        return -1;
    }
    PConsole::print(log_, "WARNING: An error ocurred during installation");
    for (const char* step : failedSteps_) {
        PConsole::print(log_, "ERROR: Encountered an error during %s", step);
        product_.settings.report->add((std::string("Error during: ") + step).c_str());
    }
    product_.description.setControlVariable(ControlVariable::installError, "1");
    product_.failed = true;
    product_.settings.report->fillListControl(&ui_, "Encountered errors during installation:");
    return -1;
}

bool InstallationRun::attempt(void (InstallationRun::*steps)())
{
    try {
        (this->*steps)();
        return true;
    } catch (const std::exception& error) {
        fail(std::string("ERROR: ") + error.what()); // what is there already must be uninstallable
        return false;
    }
}

// Somebody may have been faster, or their folder gives them a right to new files.
void InstallationRun::checkPlace()
{
    const std::string objection = objectionToPlace(product_, ui_);
    if (!objection.empty()) throw InstallerError("%s", objection.c_str());
}

void InstallationRun::installOwnFiles()
{
    product_.sharedFiles.note(); // copying takes long, and a host may save its settings meanwhile
    installFiles(findFiles());
    flushFiles();
    checkPlace(); // nobody else waits for an answer yet
}

void InstallationRun::installRest()
{
    // Flushing a disk takes all that others write there, too. Thousands of files are worth it.
    flushesEach_ = sharedFiles_.size() <= batchSize;
    installFiles(std::exchange(sharedFiles_, {}));
    if (!flushesEach_) flushFiles();
    ui_.appendLogText(nullptr, true);
    PConsole::print(log_, "Main installation complete, error=%i", failed_);
    product_.sharedFiles.findChanges([&](const std::string& path) {
        return replaced_.contains(path) || logged_.contains(neighbours_->placeOf(path));
    });
    checkPlace();
    changeSystem();
}

std::vector<InstallationRun::File> InstallationRun::findFiles()
{
    std::vector<File> files;
    for (int i = 0; i < product_.files.files.length(); ++i) {
        File file = {.record = &product_.files.files[i], .index = i};
        if (isWanted(*file.record) && findPath(file)) files.push_back(std::move(file));
    }
    wantedFiles_ = static_cast<int>(files.size());
    return files;
}

// Somebody's own file, or one that others may have replaced, or will. What an earlier installation has made
// is the product's alone.
bool InstallationRun::isShared(const File& file) const
{
    if (editedPlaces_.contains(file.place) || olderRecords_.contains(file.place) ||
        neighbours_->haveFile(file.place))
        return true;
    const auto older = olderFiles_.find(file.place);
    const bool isOwn =
        replaced_.contains(file.path) || (older != olderFiles_.end() && older->second.time() == 0);
    return !isOwn && platform::examine(file.path);
}

void InstallationRun::leaveShared(std::vector<File>& files)
{
    if (turn_) return;
    const auto shared =
        std::ranges::stable_partition(files, [&](const File& file) { return !isShared(file); });
    for (File& file : shared) {
        file.replacement.reset();
        sharedFiles_.push_back(std::move(file));
    }
    files.erase(shared.begin(), shared.end());
}

void InstallationRun::installFiles(std::vector<File> files)
{
    std::vector<File> batch;
    std::int64_t bytes = 0;
    const auto installBatch = [&] {
        // A failure belongs to its file and stops no other.
        const auto step = [&](std::size_t i) {
            unpack(batch[i]);
            return ErrorCode();
        };
        runParallelSteps(batch.size(), step).release();
        const ChangeLock lock; // others may replace the same files
        leaveShared(batch);    // others may have made them since
        backUp(batch);
        for (File& file : batch) {
            finish(file);
            ui_.setProgress(100 * finishedFiles_++ / wantedFiles_);
        }
        batch.clear();
        bytes = 0;
    };
    leaveShared(files);
    for (File& file : files) {
        if (const auto older = olderRecords_.find(file.place); older != olderRecords_.end())
            older->second.path = file.path; // as the new log names it
        // A second file for the same place has to find the first one there.
        const bool isTwice = std::ranges::any_of(batch, [&](const File& o) { return o.path == file.path; });
        const std::int32_t size = file.record->size;
        if (isTwice || batch.size() == batchSize || bytes + size > batchBytes) installBatch();
        batch.push_back(std::move(file));
        bytes += size;
    }
    installBatch();
}

bool InstallationRun::isWanted(const FileRecord& record)
{
    VariableManager& variables = product_.description.variables;
    const auto excludes = [&](const char* condition) {
        return *condition && variables.evaluateCondition(condition) == 0;
    };
    if (record.dest.empty() || excludes(record.condition.c_str())) return false;
    const auto& sets = product_.files.sets;
    return record.fileSet < 0 || record.fileSet >= sets.length() ||
           !excludes(sets[record.fileSet].condition.c_str());
}

// Also creates the folder. False when there is nothing to install there.
bool InstallationRun::findPath(File& file)
{
    const FileRecord& record = *file.record;
    CompressedFileEntry entry;
    if (auto error = product_.payload.archive().getFileInfo(record.alias.c_str(), entry)) {
        if (record.okIfMissing) return false;
        const std::string text = std::string("ERROR: File missing from the compressed cabinet! (alias: ") +
                                 record.alias.c_str() + ", error: " + error.toString().c_str() + ")";
        fail(text);
        report(text, file.index);
        return false;
    }
    std::string folder;
    const std::string missing = product_.description.variables.emptyStart(record.dest.c_str());
    if (!missing.empty() || !product_.description.variables.expand(record.dest.c_str(), folder) ||
        !TUtils::isAbsolutePath(folder.c_str())) {
        const std::string reason = missing.empty() ? "" : missing + " is empty, ";
        const std::string text =
            "ERROR: Expanding full destination of a file: " + std::string(record.dest.view()) + " (" +
            reason + "alias: " + record.alias.c_str() + ")";
        fail(text);
        report(text, file.index);
        return false;
    }
    folder = TUtils::plainPath(folder);
    if (!folder.ends_with(TUtils::separatorOf(folder.c_str()))) folder += TUtils::separatorOf(folder.c_str());
    file.path = folder + record.fileName.c_str();
    file.place = neighbours_->placeOf(file.path);
    // A field of the log can't hold it, and then nothing would ever remove it.
    if (breaksActionLog(file.path))
        file.error = ErrorCode::make(here, -1, "There is a tab or a line break in the path");
    else
        file.error = createFolder(folder);
    if (const auto disk = platform::examine_volume(folder)) disks_.emplace(disk->identity, folder);
    return true;
}

std::vector<std::string> InstallationRun::missingLevels(const std::string& folder)
{
    std::vector<std::string> missing;
    for (std::string level = folder.substr(0, folder.size() - 1);
         !level.empty() && !platform::examine(level) && !platform::is_link(level);
         level.resize(std::min(level.find_last_of("/\\"), level.size()))) {
        missing.push_back(level);
        if (level.find_last_of("/\\") == level.npos) break;
    }
    return missing;
}

// The log counts the levels that are new.
ErrorCode InstallationRun::createFolder(const std::string& folder)
{
    const std::vector<std::string> missing = missingLevels(folder);
    if (missing.empty()) return {};
    if (breaksActionLog(folder))
        return ErrorCode::make(here, -1, "There is a tab or a line break in the path");
    const std::string record = std::to_string(missing.size()) + "\t" + folder;
    if (auto error = actions_.add(LogLine(ActionKind::dir, record))) return error;
    const int error = platform::make_directories(folder.substr(0, folder.size() - 1));
    if (error == 0) return {};
    actions_.takeLastBack();
    for (const std::string& level : missing)
        platform::remove_directory(level);
    return TUtils::systemFailure(here, error);
}

ErrorCode InstallationRun::readContent(const File& file, FileBytes& content, std::string& expanded,
                                       std::string_view& text) const
{
    const FileRecord& record = *file.record;
    if (auto error = product_.payload.archive().extractFile(record.alias.c_str(), content)) return error;
    if (content.size > INT32_MAX)
        return ErrorCode::make(here, -1, "File too big to be installed (size %lld).",
                               static_cast<long long>(content.size));
    text = content.view();
    if (!record.expandVarsInFile || content.size == 0 || content.size >= expandableSize) return {};
    if (text.find('\0') != text.npos) return {}; // no text, or one in UTF-16
    // Without a variable there is nothing to expand.
    if (product_.description.variables.expand(content.data.get(), expanded)) text = expanded;
    return {};
}

void InstallationRun::unpack(File& file) const
{
    if (file.error) return;
    FileBytes content;
    std::string expanded;
    std::string_view text;
    file.existed = platform::examine(file.path).has_value();
    file.error = readContent(file, content, expanded, text);
    if (file.error) return;
    const bool isRoots = rootsFiles_.contains(file.path);
    const bool isWritten =
        !file.existed || !holds(file.path.c_str(), text) || (isRoots && !isOwnRecord(file.path));
    // What the product changes next counts as replaced, also where somebody has the same: its backup has the
    // file without these changes, and whoever brings it back knows it with them.
    file.differs = isWritten || editedPlaces_.contains(file.place);
    if (!file.differs) return;
    if (file.existed || olderRecords_.contains(file.place)) file.content = sumOf(text);
    if (!isWritten) return; // it stays its owner's
    file.replacement = std::make_unique<platform::file_replacement>();
    int error = file.replacement->open(file.path, platform::installed_as(isRoots));
    if (error == 0 && isRoots) error = platform::set_mode(file.replacement->file(), 0644);
    if (error == 0) error = file.replacement->write(text.data(), static_cast<std::int64_t>(text.size()));
    file.error = TUtils::systemFailure(here, error);
}

void InstallationRun::flushFiles()
{
    for (const auto& [disk, folder] : disks_) {
        if (const int error = platform::sync_volume(folder))
            fail("FAILED to write " + folder + ": " + TUtils::systemErrorText(error).c_str());
    }
}

void InstallationRun::finish(File& file)
{
    ui_.setStatusText(file.path.c_str());
    ui_.processEventsUnlessBusy();
    if (!file.error) file.error = replace(file);
    std::string text = (file.existed ? "Overwrite " : "Create ") + file.path;
    if (file.error) {
        file.replacement.reset();
        text = "FAILED to " + text + " (" + file.error.newest()->message + ")" + linkInWay(file.path);
        fail(text);
    }
    report(text, file.index);
}

// When somebody else has made the file: other products can tell by it who came later, and what had been
// changed before in the one that is in the backup.
std::int64_t InstallationRun::foundAt(const std::string& path, bool existed) const
{
    const std::string place = neighbours_->placeOf(path);
    const auto older = olderFiles_.find(place);
    if (older != olderFiles_.end() && !isOvertaken(path) && !savedNow_.contains(place))
        return older->second.time();
    return existed ? currentTime() : 0;
}

ErrorCode InstallationRun::replace(File& file)
{
    const FileRecord& record = *file.record;
    std::optional<LogLine> line;
    if (record.logKinds & logUninstall) {
        const bool isLost = file.existed && !file.differs && isLostFile(file.path);
        const bool isSaved = record.backupExisting || file.isSaved || olderRecords_.contains(file.place);
        line = LogLine::ofFile(ActionKind::file, isSaved && !isLost, file.path,
                               isLost ? 0 : foundAt(file.path, file.existed));
        if (auto error = actions_.add(*line)) return error;
        const bool isOwn = olderFiles_.contains(file.place) && !isOvertaken(file.path);
        if (file.existed && !file.differs && !isLost && !isOwn) product_.records.found.push_back(*line);
    }
    if (file.differs) {
        if (const int error = file.replacement ? file.replacement->commit(flushesEach_) : 0) {
            if (line) actions_.takeLastBack();
            return TUtils::systemFailure(here, error);
        }
        replaced_.insert(file.path);
        if (!file.existed && (!line || record.backupExisting)) product_.records.newFiles.push_back(file.path);
    }
    if (line) {
        overtake(file.path, *line);
        logged_.insert(file.place);
    }
    if (record.logKinds & logCleanup) product_.cleanupItems.add(CleanupKind::file, file.path);
    afterFileWritten(product_, file.path.c_str(), record);
    return {};
}
