#pragma once

#include "utility/stream.h"

// A block of the caller's memory, which has to stay. It never grows: what is written behind its end is cut.
class PBufStream : public PStream
{
  public:
    PBufStream() = default;
    PBufStream(void* data, std::int64_t size) : data_(static_cast<char*>(data)), size_(size) {}
    void SetBuffer(void* data, std::int64_t size); // the position stays

    TUtils::ErrorCode Open() override; // at the beginning
    TUtils::ErrorCode Close() override;
    int GetOpenCount() const override { return openCount_; }

    TUtils::ErrorCode Flush() override { return {}; }
    TUtils::ErrorCode Write(const void* data, std::int32_t n, std::int32_t* written) override;
    TUtils::ErrorCode Read(void* data, std::int32_t n, std::int32_t* got) override;
    TUtils::ErrorCode Seek(std::int64_t position) override;
    TUtils::ErrorCode SeekOff(std::int64_t distance) override;
    TUtils::ErrorCode SeekEnd(std::int64_t offset) override; // backwards from the last byte, which is 0
    std::int64_t GetSize() override { return size_; }
    std::int64_t Tell() override { return position_; }
    bool IsEOF() override { return position_ >= size_; }

  private:
    std::int64_t room() const { return position_ < size_ ? size_ - position_ : 0; }

    int openCount_ = 0;
    std::int64_t position_ = 0;
    char* data_ = nullptr;
    std::int64_t size_ = 0;
};
