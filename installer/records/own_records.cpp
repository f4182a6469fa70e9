#include "installer/records/own_records.h"

#include "installer/records/action_log.h"
#include "platform/own_file.h"
#include "platform/replace_file.h"
#include "utility/xml.h"

#include <cerrno>

using TUtils::ErrorCode;

bool isOwnRecord(const std::string& path)
{
    platform::file file;
    return platform::open_own_file(file, path, platform::open_mode::read) == 0;
}

std::string objectionTo(const std::string& path)
{
    platform::file file;
    const int error = platform::open_own_file(file, path, platform::open_mode::read);
    if (error != EPERM && error != EACCES) return {};
    const std::string owner = platform::owner_name(path);
    std::string fault = "can be changed by others than root", remedy = "chmod go-w " + path;
    if (platform::is_link(path)) {
        fault = "is a link that " + owner + " has made";
        remedy = "put the file itself there";
    } else if (owner != "root") {
        fault = "belongs to " + owner;
        remedy = "chown root " + path;
    }
    return path + " " + fault + ", and root acts only on its own files. If you trust it: " + remedy;
}

std::string objectionToRecords(const std::string& log)
{
    std::string objection = objectionTo(log);
    ParsedActionLog records;
    if (!objection.empty() || readActionLog(log.c_str(), records)) return objection;
    for (const std::string& path : {records.descriptionPath, records.backupPath})
        if (objection.empty() && !path.empty()) objection = objectionTo(path);
    return objection;
}

ErrorCode parseOwnXml(PXML& tree, const char* path, int flags)
{
    constexpr const char* here = "parseOwnXml";
    PFileStream file;
    if (auto error = file.OpenFile(path, PFileStream::readAccess, PFileStream::own))
        return ErrorCode::wrap(std::move(error), here, -1, "Could not open file %s for parsing.", path);
    if (auto error = tree.ParseStreamStrict(file, flags)) {
        const int code = error.getCode();
        return ErrorCode::wrap(std::move(error), here, code, "Failed parsing XML file: %s", path);
    }
    return {};
}

int writeRecord(const std::string& path, std::string_view text)
{
    platform::file_replacement record;
    int error = record.open(path, platform::replace_as::secret);
    if (error == 0) error = record.write(text.data(), static_cast<std::int64_t>(text.size()));
    return error == 0 ? record.commit() : error;
}
