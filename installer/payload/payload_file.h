#pragma once

#include "platform/file.h"
#include "utility/error_code.h"

// The file that holds a payload. Several threads may read it at once.
class PayloadFile
{
  public:
    TUtils::ErrorCode open(const char* path);
    std::int64_t size() const { return size_; }
    // All of these bytes, or a failure.
    TUtils::ErrorCode read(std::int64_t position, void* buffer, std::int64_t count) const;
    // Before memory is taken for them.
    TUtils::ErrorCode checkRange(std::int64_t position, std::int64_t count) const;

  private:
    platform::file file_;
    std::int64_t size_ = 0;
};
