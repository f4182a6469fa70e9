#include "installer/payload/payload_file.h"

#include "utility/error_text.h"

using TUtils::ErrorCode;

ErrorCode PayloadFile::open(const char* path)
{
    int error = file_.open(path, platform::open_mode::read);
    if (error == 0) error = file_.size(size_);
    return TUtils::systemFailure("PayloadFile::open", error);
}

ErrorCode PayloadFile::checkRange(std::int64_t position, std::int64_t count) const
{
    if (position >= 0 && count >= 0 && position <= size_ && count <= size_ - position) return {};
    return ErrorCode::make("PayloadFile::read", -1, "The file ends before byte %lld + %lld",
                           static_cast<long long>(position), static_cast<long long>(count));
}

ErrorCode PayloadFile::read(std::int64_t position, void* buffer, std::int64_t count) const
{
    if (auto error = checkRange(position, count)) return error;
    std::int64_t done = 0;
    if (const int error = file_.read_at(position, buffer, count, done))
        return TUtils::systemFailure("PayloadFile::read", error);
    if (done == count) return {};
    return ErrorCode::make("PayloadFile::read", -1, "%lld of %lld bytes read", static_cast<long long>(done),
                           static_cast<long long>(count));
}
