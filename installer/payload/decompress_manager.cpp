#include "installer/payload/compressed_blob.h"
#include "installer/payload/file_manager.h"

#include <algorithm>
#include <string>

using TUtils::ErrorCode;

namespace {

constexpr std::int64_t headerSize = sizeof(PayloadHeader);

class DecompressManager : public FileManager
{
  public:
    ErrorCode init(const char* path, std::int64_t offset, int parts) override;
    void freeBlobs() override;
    bool containsFile(const char* alias) const override { return find(alias).blob != nullptr; }
    ErrorCode getFileInfo(const char* alias, CompressedFileEntry& entry) const override;
    ErrorCode extractFile(const char* alias, FileBytes& data, CompressedFileEntry* entry) const override;
    bool containsInstallation(const char* alias) const override { return findInstallation(alias) != nullptr; }
    ErrorCode extractInstallationFile(const char* alias, std::string_view& data,
                                      InstallationRecord& record) const override;

  private:
    struct Place {
        const CompressedBlob* blob = nullptr;
        int index = -1;
    };

    ErrorCode readHeader(const PayloadFile& file);
    ErrorCode extractInstallations(const PayloadFile& file, std::int64_t position);
    Place find(const char* alias) const;
    const InstallationRecord* findInstallation(const char* alias) const;

    std::string path_;
    std::int64_t offset_ = -1;
    bool headerRead_ = false;
    int loaded_ = 0; // PayloadParts
    PayloadHeader header_;
    CompressedBlob description_;
    CompressedBlob fileData_;
    FileBytes installationBytes_;
    std::int64_t installationsPosition_ = 0; // of these bytes in the file
    std::vector<InstallationRecord> installations_;
};

// What the manager tells about an entry.
CompressedFileEntry describe(const EntryHeader& header)
{
    return {textOf(header.name), textOf(header.alias), header.rawSize, header.digest};
}

ErrorCode DecompressManager::init(const char* path, std::int64_t offset, int parts)
{
    constexpr const char* here = "DecompressManager::init";
    if (path && *path && offset >= 0) {
        freeBlobs();
        headerRead_ = false;
        path_ = path;
        offset_ = offset;
    }
    if (path_.empty() || offset_ < 0) {
        return ErrorCode::make(here, -1,
                               "The decompression manager was not initialized properly! (offset: %lld)",
                               static_cast<long long>(offset_));
    }
    PayloadFile file;
    if (auto error = file.open(path_.c_str()))
        return ErrorCode::wrap(std::move(error), here, -6, "Failed reading input file: %s", path_.c_str());
    if (offset_ > file.size() - headerSize) {
        return ErrorCode::make(here, -4, "The supplied file offset %lld is bigger than the file size %lld!",
                               static_cast<long long>(offset_), static_cast<long long>(file.size()));
    }
    if (!headerRead_) {
        if (auto error = readHeader(file)) return error;
    }

    const bool hasDescription = header_.flags & PayloadHeader::hasDescription;
    const std::int64_t first = offset_ + headerSize;
    const std::int64_t descriptionSize = hasDescription ? std::max(header_.descStoredSize, 0) : 0;
    const int missing = parts & ~loaded_;
    if (missing & payloadDescription && descriptionSize > 0) {
        if (auto error = description_.load(file, first, descriptionSize, header_.descCount)) return error;
        loaded_ |= payloadDescription;
    }
    if (missing & payloadFileData && header_.dataStoredSize > 0) {
        const std::int64_t size = hasDescription ? header_.dataStoredSize : file.size() - first;
        auto error = fileData_.load(file, first + descriptionSize, size, header_.dataCount);
        if (!error) error = fileData_.restoreProgram(file, offset_);
        if (error) {
            fileData_.release();
            return error;
        }
        loaded_ |= payloadFileData;
    }
    if (missing & payloadInstallations && header_.installationsOffset > 0) {
        if (header_.installationsOffset >= file.size() - offset_) {
            return ErrorCode::make(
                here, -4, "The supplied installations header offset %lld is bigger than the file size %lld!",
                static_cast<long long>(header_.installationsOffset), static_cast<long long>(file.size()));
        }
        if (auto error = extractInstallations(file, offset_ + header_.installationsOffset)) return error;
        loaded_ |= payloadInstallations;
    }
    return {};
}

void DecompressManager::freeBlobs()
{
    description_.release();
    fileData_.release();
    installationBytes_ = {};
    installations_ = {};
    loaded_ = 0;
}

ErrorCode DecompressManager::readHeader(const PayloadFile& file)
{
    PayloadHeader header;
    if (auto error = file.read(offset_, &header, sizeof header)) return error;
    if (std::memcmp(header.magic, PayloadHeader::magicWords, sizeof header.magic) != 0)
        return ErrorCode::make("DecompressManager::init", -3, "Binary header control values mismatch!");
    header_ = header;
    headerRead_ = true;
    return {};
}

ErrorCode DecompressManager::extractInstallations(const PayloadFile& file, std::int64_t position)
{
    constexpr const char* here = "DecompressManager::extractInstallations";
    InstallationsHeader header;
    if (auto error = file.read(position, &header, sizeof header))
        return ErrorCode::wrap(std::move(error), here, -6, "Failed to read in stream.");
    if (header.count == 0) return {};
    position += static_cast<std::int64_t>(sizeof header);
    const auto readingFailed = [&](ErrorCode error) {
        const int code = error.getCode();
        return ErrorCode::wrap(std::move(error), here, -3, "Error in stream reading: %d", code);
    };
    if (auto error = file.checkRange(position, header.size)) return readingFailed(std::move(error));
    FileBytes bytes;
    if (!bytes.allocate(header.size)) {
        return ErrorCode::make(
            here, -5, "Failed to allocate memory for the installations binary blob (size: %lld, message: %s)",
            static_cast<long long>(header.size), "out of memory");
    }
    if (auto error = file.read(position, bytes.data.get(), bytes.size))
        return readingFailed(std::move(error));

    std::vector<InstallationRecord> records;
    constexpr std::int64_t recordSize = sizeof(InstallationHeader);
    for (std::int64_t at = 0; records.size() < header.count;) {
        InstallationHeader record;
        if (bytes.size - at >= recordSize) std::memcpy(&record, bytes.data.get() + at, sizeof record);
        at += recordSize;
        if (at > bytes.size || record.size < 0 || record.size > bytes.size - at)
            return ErrorCode::make(here, -3, "Unexpected end of data in installations blob");
        records.push_back({textOf(record.name), textOf(record.alias), position + at, record.size});
        at += record.size;
    }
    installations_ = std::move(records);
    installationBytes_ = std::move(bytes);
    installationsPosition_ = position;
    return {};
}

DecompressManager::Place DecompressManager::find(const char* alias) const
{
    if (!alias || !*alias) return {};
    for (const CompressedBlob* blob : {&description_, &fileData_}) {
        if (const int index = blob->findEntry(alias); index >= 0) return {blob, index};
    }
    return {};
}

ErrorCode DecompressManager::getFileInfo(const char* alias, CompressedFileEntry& entry) const
{
    constexpr const char* here = "DecompressManager::getFileInfo";
    if (!alias || !*alias) return ErrorCode::make(here, 2, "Empty alias for getting file info!");
    const auto [blob, index] = find(alias);
    if (!blob) return ErrorCode::make(here, -7, "Could not find alias for file info (%s)!", alias);
    entry = describe(blob->entry(index));
    return {};
}

ErrorCode DecompressManager::extractFile(const char* alias, FileBytes& data, CompressedFileEntry* entry) const
{
    constexpr const char* here = "DecompressManager::extractFile";
    if (!alias || !*alias) return ErrorCode::make(here, 2, "Empty alias for decompressing file!");
    const auto [blob, index] = find(alias);
    if (!blob)
        return ErrorCode::make(here, -7, "Could not find requested alias in compressed binary (%s)!", alias);
    if (auto error = blob->extract(index, data)) return error;
    if (entry) *entry = describe(blob->entry(index));
    return {};
}

const InstallationRecord* DecompressManager::findInstallation(const char* alias) const
{
    if (!alias || !*alias) return nullptr;
    const auto found = std::find_if(installations_.begin(), installations_.end(),
                                    [&](const auto& record) { return record.alias.view() == alias; });
    return found != installations_.end() ? &*found : nullptr;
}

ErrorCode DecompressManager::extractInstallationFile(const char* alias, std::string_view& data,
                                                     InstallationRecord& record) const
{
    constexpr const char* here = "DecompressManager::extractInstallationFile";
    if (!alias || !*alias) return ErrorCode::make(here, 2, "Empty alias for extracting file!");
    const InstallationRecord* found = findInstallation(alias);
    if (!found) return ErrorCode::make(here, -7, "Could not find requested installation alias (%s)!", alias);
    record = *found;
    data = installationBytes_.view().substr(static_cast<std::size_t>(record.offset - installationsPosition_),
                                            static_cast<std::size_t>(record.size));
    return {};
}

} // namespace

std::unique_ptr<FileManager> createDecompressManager()
{
    return std::make_unique<DecompressManager>();
}
