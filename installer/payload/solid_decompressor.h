#pragma once

#include "installer/payload/file_bytes.h"
#include "installer/payload/payload_file.h"

// Rebuilds a blob that was compressed as a whole, in chunks that several threads inflate side by side.
class ZlibSolidDecompressor
{
  public:
    ZlibSolidDecompressor(const PayloadFile& file, std::int64_t position, std::int64_t size)
        : file_(file), position_(position), size_(size)
    {
    }
    // False for a blob that isn't solid.
    bool recognises() const;
    TUtils::ErrorCode decompressData(FileBytes& blob) const;

  private:
    const PayloadFile& file_;
    std::int64_t position_;
    std::int64_t size_; // as it is stored
};
