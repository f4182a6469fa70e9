#include "installer/product/registry_log.h"

#include "installer/payload/installer_files.h"
#include "installer/records/action_log_writer.h"
#include "installer/records/logged_settings.h"
#include "installer/records/own_records.h"

#include <cerrno>

RegistryLog::RegistryLog(Product& product) : product_(product)
{
    if (product.openLog)
        path_ = product.openLog->path();
    else if (product.description.getInstallLogFile(path_) < 0)
        path_.clear();
}

void RegistryLog::addKeys(int count, const std::string& place, const std::string& path)
{
    lines_.emplace_back(ActionKind::regKey, std::to_string(count) + "\t" + place + "\t" + path);
}

void RegistryLog::addValue(const SettingChange& change)
{
    const LogLine line(ActionKind::regVal, change.record());
    if (!change.isNothingNew() || !isThere(line)) lines_.push_back(line);
}

bool RegistryLog::isThere(const LogLine& line)
{
    if (!present_) readActionLog(path_.c_str(), present_.emplace()).release();
    return isLoggedAlready(*present_, line);
}

int RegistryLog::commit(platform::registry_transaction& transaction)
{
    if (product_.openLog) {
        for (const LogLine& line : lines_)
            product_.openLog->printLine(line.text.c_str());
        if (!lines_.empty()) product_.openLog->flush().release();
        const int error = product_.openLog->getError() ? EIO : transaction.commit();
        if (error != 0) product_.openLog->takeLastBack(static_cast<int>(lines_.size()));
        return error;
    }
    FileBytes old;
    if (lines_.empty() || InstallerFileUtils::readFileBuf(path_.c_str(), old, PFileStream::own))
        return transaction.commit();
    std::string text(old.view());
    for (const LogLine& line : lines_)
        text += line.text + "\r\n";
    int error = writeRecord(path_, text);
    if (error != 0) return error;
    error = transaction.commit();
    if (error != 0) writeRecord(path_, old.view());
    return error;
}
