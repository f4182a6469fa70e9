#include "installer/records/record_transaction.h"

#include "installer/payload/installer_files.h"
#include "installer/records/own_records.h"
#include "installer/system/change_lock.h"
#include "installer/system/file_copy.h"
#include "installer/system/undo_record.h"
#include "platform/file_access.h"
#include "utility/error_text.h"

#include <algorithm>
#include <cerrno>
#include <set>

using TUtils::ErrorCode;

namespace {

constexpr const char* here = "RecordTransaction::commit";
constexpr std::string_view replaceWord = "REPLACE", removeWord = "REMOVE";

std::string listOf(const std::string& log)
{
    return log + ".changes";
}

std::string newFileOf(const std::string& path)
{
    return path + ".next";
}

} // namespace

RecordTransaction::~RecordTransaction()
{
    for (const std::string& path : replaced_)
        removeRemains(path);
}

void RecordTransaction::removeRemains(const std::string& path)
{
    platform::remove_file(newFileOf(path));
}

std::string RecordTransaction::latest(const std::string& path) const
{
    return std::ranges::count(replaced_, path) > 0 ? newFileOf(path) : path;
}

ErrorCode RecordTransaction::write(const std::string& path, std::string_view text)
{
    replaced_.push_back(path);
    return TUtils::systemFailure(here, writeRecord(newFileOf(path), text), path);
}

ErrorCode RecordTransaction::copy(const std::string& from, const std::string& path)
{
    replaced_.push_back(path);
    PFileStream source;
    platform::file_replacement target;
    if (auto error = source.OpenFile(from.c_str(), PFileStream::readAccess, PFileStream::own)) return error;
    if (const int error = target.open(newFileOf(path), platform::replace_as::secret))
        return TUtils::systemFailure(here, error, path);
    if (auto error = copyInto(target, source)) return error;
    return TUtils::systemFailure(here, target.commit(), path);
}

std::string RecordTransaction::newFile(const std::string& path)
{
    replaced_.push_back(path);
    removeRemains(path); // somebody else may have put it there
    return newFileOf(path);
}

ErrorCode RecordTransaction::commit(const std::string& log)
{
    const std::string list = listOf(log);
    std::string text;
    for (const std::string& path : replaced_)
        text.append(replaceWord).append("\t").append(path).append("\n");
    for (const std::string& path : removed_)
        text.append(removeWord).append("\t").append(path).append("\n");
    if (const int error = writeRecord(list, text)) return TUtils::systemFailure(here, error, list);
    ErrorCode error = apply(replaced_, removed_);
    platform::remove_file(list);
    return error;
}

ErrorCode RecordTransaction::apply(const std::vector<std::string>& replaced,
                                   const std::vector<std::string>& removed)
{
    int failure = 0;
    std::string failed;
    std::set<std::string> folders;
    for (const std::string& path : replaced) {
        folders.insert(TUtils::folderAbove(path));
        const int error = platform::rename_file(newFileOf(path), path);
        if (error == 0 || error == ENOENT || failure != 0) continue; // it may have been done already
        failure = error;
        failed = path;
    }
    for (const std::string& path : removed)
        platform::remove_file(path);
    std::ranges::for_each(folders, platform::sync_folder);
    return TUtils::systemFailure(here, failure, failed);
}

bool RecordTransaction::isUnfinished(const std::string& log)
{
    return isOwnRecord(listOf(log));
}

void RecordTransaction::finish(const std::string& log)
{
    const std::string list = listOf(log);
    if (!isUnfinished(log)) return;
    const ChangeLock lock; // whoever is at it comes to its end
    FileBytes text;
    if (InstallerFileUtils::readFileBuf(list.c_str(), text, PFileStream::own)) return;
    std::vector<std::string> replaced, removed;
    for (std::string_view rest = text.view(); !rest.empty();) {
        const std::size_t end = std::min(rest.find('\n'), rest.size());
        const auto [word, path] = splitRecord(rest.substr(0, end));
        rest.remove_prefix(std::min(end + 1, rest.size()));
        if (word == removeWord)
            removed.emplace_back(path);
        else if (word != replaceWord)
            return; // another file of root's that somebody has given this name, with their texts in it
        else if (isOwnRecord(newFileOf(std::string(path))))
            replaced.emplace_back(path);
    }
    apply(replaced, removed).release();
    platform::remove_file(list);
}
