#include "installer/system/file_copy.h"

#include "utility/error_text.h"
#include "utility/file_stream.h"

#include <vector>

using TUtils::ErrorCode;

namespace {

ErrorCode failure(int error)
{
    if (error == 0) return {};
    return ErrorCode::make("copyInto", error, "%s", TUtils::getCrtErrorText(error).c_str());
}

} // namespace

ErrorCode copyInto(platform::staged_file& target, const std::string& source)
{
    PFileStream stream;
    if (auto error = stream.OpenFile(source.c_str(), PFileStream::readAccess, PFileStream::sequential))
        return error;
    std::vector<char> block(1 << 18);
    for (;;) {
        std::int32_t got = 0;
        if (auto error = stream.Read(block.data(), 1 << 18, &got)) return error;
        if (got <= 0) return {};
        if (const int error = target.write(block.data(), got)) return failure(error);
    }
}

ErrorCode copyWhole(const std::string& source, const std::string& target,
                    const std::optional<platform::file_access>& access)
{
    platform::staged_file file;
    if (const int error = file.open(target, access.has_value())) return failure(error);
    if (auto error = copyInto(file, source)) return error;
    if (access)
        if (const int error = platform::set_access(file.temporary_path(), *access)) return failure(error);
    return failure(file.commit(true));
}
