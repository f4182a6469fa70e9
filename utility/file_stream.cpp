#include "utility/file_stream.h"

#include "platform/own_file.h"
#include "utility/error_text.h"

#include <cerrno>

using TUtils::ErrorCode;

namespace {

platform::open_mode mode_of(std::uint32_t access, std::uint32_t flags)
{
    using platform::open_mode;
    if (flags & PFileStream::createNew) return open_mode::create_private;
    const bool reads = access & PFileStream::readAccess;
    const bool writes = access & PFileStream::writeAccess;
    switch (flags & 3) {
    case PFileStream::openAlways:
        return open_mode::read_write;
    case PFileStream::createAlways:
        return reads ? open_mode::renew : open_mode::write;
    }
    return writes ? open_mode::update : open_mode::read;
}

} // namespace

void PFileStream::SetParams(const char* name, std::uint32_t access, std::uint32_t flags)
{
    name_ = name ? name : "";
    access_ = access;
    flags_ = flags;
}

// Opening an open stream again closes the old file first.
ErrorCode PFileStream::OpenAs(const char* location, platform::open_mode mode, std::uint32_t flags)
{
    if (name_.empty()) return ErrorCode::make(location, -1, "Empty file name");
    writesThrough_ = flags & writeThrough;
    if (flags & (own | callersToo))
        return TUtils::systemFailure(location,
                                     platform::open_own_file(file_, name_, mode, (flags & callersToo) != 0));
    const auto hint = flags & sequential ? platform::access_hint::sequential : platform::access_hint::none;
    const int error =
        flags & anyKind ? file_.open(name_, mode, hint) : file_.open_ordinary(name_, mode, hint);
    return TUtils::systemFailure(location, error);
}

ErrorCode PFileStream::Open()
{
    return OpenAs("PFileStream::Open", mode_of(access_, flags_), flags_);
}

ErrorCode PFileStream::OpenFile(const char* name, std::uint32_t access, std::uint32_t flags)
{
    SetParams(name, access, flags);
    return Open();
}

ErrorCode PFileStream::Create(const char* name, std::uint32_t flags)
{
    constexpr const char* location = "PFileStream::Create";
    if (name) name_ = name;
    if ((flags & 3) != append || flags & createNew)
        return OpenAs(location, mode_of(fullAccess, createAlways | (flags & createNew)), flags);
    // Not the system's append mode: that one ignores where a caller has moved to.
    auto error = OpenAs(location, platform::open_mode::read_write, flags);
    if (!error) error = SeekEnd(0);
    return error;
}

ErrorCode PFileStream::Close()
{
    return TUtils::systemFailure("PFileStream::Close", file_.is_open() ? file_.close() : EBADF);
}

std::int64_t PFileStream::GetFileSizeByName(const char* name)
{
    const auto info = platform::examine(name);
    return info ? info->size : -1;
}

ErrorCode PFileStream::Flush()
{
    return TUtils::systemFailure("PFileStream::Flush", file_.sync());
}

ErrorCode PFileStream::Write(const void* data, std::int32_t n, std::int32_t* written)
{
    int error = file_.write(data, n);
    if (error == 0 && writesThrough_) error = file_.sync();
    *written = error == 0 ? n : 0;
    return TUtils::systemFailure("PFileStream::Write", error);
}

ErrorCode PFileStream::Read(void* data, std::int32_t n, std::int32_t* got)
{
    std::int64_t done = 0;
    const int error = n < 0 ? EINVAL : file_.read(data, n, done);
    *got = static_cast<std::int32_t>(done);
    return TUtils::systemFailure("PFileStream::Read", error);
}

ErrorCode PFileStream::Move(const char* location, std::int64_t distance, platform::file::from where)
{
    std::int64_t position;
    return TUtils::systemFailure(location, file_.seek(distance, where, position));
}

ErrorCode PFileStream::Seek(std::int64_t position)
{
    return Move("PFileStream::Seek", position, platform::file::from::begin);
}

ErrorCode PFileStream::SeekOff(std::int64_t distance)
{
    return Move("PFileStream::SeekOff", distance, platform::file::from::current);
}

ErrorCode PFileStream::SeekEnd(std::int64_t offset)
{
    return Move("PFileStream::SeekEnd", offset, platform::file::from::end);
}

std::int64_t PFileStream::GetSize()
{
    std::int64_t bytes = 0;
    return file_.size(bytes) == 0 ? bytes : -1;
}

std::int64_t PFileStream::Tell()
{
    std::int64_t position = 0;
    return file_.seek(0, platform::file::from::current, position) == 0 ? position : -1;
}

ErrorCode PFileStream::Truncate()
{
    const std::int64_t position = Tell();
    return TUtils::systemFailure("PFileStream::Truncate", position < 0 ? EBADF : file_.truncate(position));
}
