#pragma once

#include "installer/payload/file_bytes.h"
#include "utility/error_code.h"
#include "utility/md5.h"

#include <cstdint>
#include <memory>
#include <string_view>

enum PayloadParts { payloadFileData = 1, payloadDescription = 2, payloadInstallations = 4 };

// What the payload says about one of its files.
struct CompressedFileEntry {
    TUtils::CharString name; // as it was when packed
    TUtils::CharString alias;
    std::int64_t size = 0;
    TUtils::Md5Digest digest = {};
};

// A complete archive of another product inside the payload.
struct InstallationRecord {
    TUtils::CharString name;
    TUtils::CharString alias;
    std::int64_t offset = 0; // in the file that holds the payload
    std::int64_t size = 0;
};

// Where an installation takes its files from. They are asked for by their alias, exactly as it is written.
// Several threads may extract at once.
class FileManager
{
  public:
    virtual ~FileManager() = default;

    // Loads the parts (PayloadParts) that aren't loaded yet. Without a path, those of the archive that is
    // open.
    virtual TUtils::ErrorCode init(const char* path, std::int64_t offset, int parts) = 0;
    virtual void freeBlobs() = 0; // gives their memory back; init() loads them again

    virtual bool containsFile(const char* alias) const = 0;
    virtual TUtils::ErrorCode getFileInfo(const char* alias, CompressedFileEntry& entry) const = 0;
    virtual TUtils::ErrorCode extractFile(const char* alias, FileBytes& data,
                                          CompressedFileEntry* entry = nullptr) const = 0;

    virtual bool containsInstallation(const char* alias) const = 0;
    // The bytes stay the manager's and hold until freeBlobs().
    virtual TUtils::ErrorCode extractInstallationFile(const char* alias, std::string_view& data,
                                                      InstallationRecord& record) const = 0;
};

// The payload archive in the installer's own file or another one.
std::unique_ptr<FileManager> createDecompressManager();
