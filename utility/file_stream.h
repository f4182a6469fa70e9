#pragma once

#include "platform/file.h"
#include "utility/stream.h"

#include <string>

// A file. Its failures carry the system's code and text: "(2) The system cannot find the file specified."
class PFileStream : public PStream
{
  public:
    enum Access : std::uint32_t { readAccess = 1, writeAccess = 2, fullAccess = 3 };
    enum Flags : std::uint32_t {
        openExisting = 0,
        append = 1,     // for Create() alone: keeps an old file and begins at its end
        openAlways = 2, // makes a missing file
        createAlways = 3,
        sequential = 0x04,
        writeThrough = 0x08,
        createNew = 0x10,  // fails for an old file, whatever else is said; only our user may read the new one
        own = 0x20,        // refuses what others than root can have written, see platform/own_file.h
        callersToo = 0x40, // the same, but for who has called sudo
        anyKind = 0x80     // also what is no file, such as a pipe
    };

    ~PFileStream() override = default;

    // What Open() opens.
    void SetParams(const char* name, std::uint32_t access, std::uint32_t flags);
    TUtils::ErrorCode Open() override;
    TUtils::ErrorCode OpenFile(const char* name, std::uint32_t access, std::uint32_t flags);
    // A file for reading and writing: emptied, unless the flags say `append` or `createNew`. A null name
    // keeps the stored one.
    TUtils::ErrorCode Create(const char* name, std::uint32_t flags = 0);
    TUtils::ErrorCode Close() override;
    int GetOpenCount() const override { return file_.is_open() ? 1 : 0; }
    const platform::file& file() const { return file_; }
    static std::int64_t GetFileSizeByName(const char* name); // -1 when it is missing

    TUtils::ErrorCode Flush() override; // down to the disk
    TUtils::ErrorCode Write(const void* data, std::int32_t n, std::int32_t* written) override;
    TUtils::ErrorCode Read(void* data, std::int32_t n, std::int32_t* got) override;
    TUtils::ErrorCode Seek(std::int64_t position) override; // also behind the end
    TUtils::ErrorCode SeekOff(std::int64_t distance) override;
    TUtils::ErrorCode SeekEnd(std::int64_t offset) override; // 0 is the end, negative offsets lie before it
    std::int64_t GetSize() override;
    std::int64_t Tell() override;
    bool IsEOF() override { return Tell() >= GetSize(); }
    TUtils::ErrorCode Truncate() override;

  private:
    TUtils::ErrorCode OpenAs(const char* location, platform::open_mode mode, std::uint32_t flags);
    TUtils::ErrorCode Move(const char* location, std::int64_t distance, platform::file::from where);

    std::string name_;
    std::uint32_t access_ = fullAccess;
    std::uint32_t flags_ = openAlways;
    bool writesThrough_ = false;
    platform::file file_;
};
