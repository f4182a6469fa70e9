#pragma once

#include "installer/payload/archive_format.h"
#include "installer/payload/file_bytes.h"
#include "installer/payload/payload_file.h"

#include <unordered_map>
#include <vector>

// A blob of the payload in memory, and its files by their alias.
class CompressedBlob
{
  public:
    // `size` is what the blob takes in the file, `count` how many entries it should have. After a failure
    // the blob is empty.
    TUtils::ErrorCode load(const PayloadFile& file, std::int64_t position, std::int64_t size, int count);
    // Files that are the program in front of the archive take their data from there. It has this size.
    TUtils::ErrorCode restoreProgram(const PayloadFile& file, std::int64_t size);
    void release() { *this = {}; }

    // The entry that has the data: a duplicate leads to the other one. Of several with this alias the last
    // one counts. -1 when there is none.
    int findEntry(std::string_view alias) const;
    EntryHeader entry(int index) const;
    TUtils::ErrorCode extract(int index, FileBytes& file) const;

  private:
    TUtils::ErrorCode readCompressHeaders(int count);
    bool isProgram(const EntryHeader& header) const { return isRaw_ && header.flags & EntryHeader::program; }
    TUtils::ErrorCode readProgram(const PayloadFile& file, std::int64_t size, std::string_view stored);
    std::string_view stored(int index) const;

    FileBytes bytes_;
    FileBytes program_;
    bool isRaw_ = false;                // the files aren't compressed any more
    std::vector<std::int64_t> entries_; // where their headers are
    std::unordered_map<std::string_view, int> aliases_;
};
