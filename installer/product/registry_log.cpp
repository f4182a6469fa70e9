#include "installer/product/registry_log.h"

#include "installer/payload/installer_files.h"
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
    lines_.push_back("REGKEY\t" + std::to_string(count) + "\t" + place + "\t" + path);
}

void RegistryLog::addValue(const SettingChange& change)
{
    const std::string record = change.record();
    if (!change.isNothingNew() || !isThere(record)) lines_.push_back("REGVAL\t" + record);
}

bool RegistryLog::isThere(const std::string& record)
{
    if (!present_) readActionLog(path_.c_str(), present_.emplace()).release();
    return isLoggedAlready(*present_, ActionKind::regVal, record);
}

int RegistryLog::commit(platform::registry_transaction& transaction)
{
    if (product_.openLog) {
        for (const std::string& line : lines_)
            product_.openLog->printLine(line.c_str());
        if (!lines_.empty()) product_.openLog->flush().release();
        const int error = product_.openLog->getError() ? EIO : transaction.commit();
        if (error != 0) product_.openLog->takeLastBack(static_cast<int>(lines_.size()));
        return error;
    }
    FileBytes old;
    if (lines_.empty() || InstallerFileUtils::readFileBuf(path_.c_str(), old, PFileStream::own))
        return transaction.commit();
    std::string text(old.view());
    for (const std::string& line : lines_)
        text += line + "\r\n";
    int error = writeRecord(path_, text);
    if (error != 0) return error;
    error = transaction.commit();
    if (error != 0) writeRecord(path_, old.view());
    return error;
}
