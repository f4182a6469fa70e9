/*
 * Reads and writes a block of memory as a stream. Both copy at position_ and advance it by the
 * number of bytes really moved, while the seeks change it only after a range check. Reaching the
 * end is no error: the count handed back is just smaller than the one asked for.
 */
#include "utility/buffer_stream.h"

#include <algorithm>
#include <cstring>

using TUtils::ErrorCode;

namespace {

ErrorCode outside(const char* location, std::int64_t position, std::int64_t size)
{
    return ErrorCode::make(location, -1, "Seek position=%lli, buffer size=%lli",
                           static_cast<long long>(position), static_cast<long long>(size));
}

} // namespace

void PBufStream::SetBuffer(void* data, std::int64_t size)
{
    data_ = static_cast<char*>(data);
    size_ = size;
}

ErrorCode PBufStream::Open()
{
    position_ = 0;
    openCount_++;
    return {};
}

ErrorCode PBufStream::Close()
{
    openCount_--;
    return {};
}

ErrorCode PBufStream::Write(const void* data, std::int32_t n, std::int32_t* written)
{
    *written = static_cast<std::int32_t>(std::clamp<std::int64_t>(n, 0, room()));
    if (*written > 0) std::memcpy(data_ + position_, data, static_cast<std::size_t>(*written));
    position_ += *written;
    return {};
}

ErrorCode PBufStream::Read(void* data, std::int32_t n, std::int32_t* got)
{
    *got = 0;
    // This comes before the check of n, so at the end even a negative size succeeds with 0 bytes.
    if (IsEOF()) return {};
    if (n < 0) return ErrorCode::make("PBufStream::Read", -1, "Invalid read size (%d)", n);
    *got = static_cast<std::int32_t>(std::min<std::int64_t>(n, room()));
    if (*got > 0) std::memcpy(data, data_ + position_, static_cast<std::size_t>(*got));
    position_ += *got;
    return {};
}

ErrorCode PBufStream::Seek(std::int64_t position)
{
    if (position < 0 || position > size_) return outside("PBufStream::Seek", position, size_);
    position_ = position;
    return {};
}

ErrorCode PBufStream::SeekOff(std::int64_t distance)
{
    std::int64_t position;
    // A sum that overflows becomes -1, which Seek() refuses, so the position stays.
    if (__builtin_add_overflow(position_, distance, &position)) position = -1;
    return Seek(position);
}

ErrorCode PBufStream::SeekEnd(std::int64_t offset)
{
    // With a size of 10, offset 0 gives position 9 and offset 9 gives 0. An empty buffer has no
    // last byte and refuses every offset.
    if (offset < 0 || offset >= size_) return outside("PBufStream::SeekEnd", offset, size_);
    position_ = size_ - 1 - offset;
    return {};
}
