#include "installer/payload/compressed_blob.h"

#include "installer/payload/solid_decompressor.h"
#include "installer/payload/zlib_stream.h"

#include <algorithm>
#include <cstddef>

using TUtils::ErrorCode;

namespace {

constexpr std::int64_t headerSize = sizeof(EntryHeader);

} // namespace

ErrorCode CompressedBlob::load(const PayloadFile& file, std::int64_t position, std::int64_t size, int count)
{
    constexpr const char* here = "DecompressHelpers::decompressBlob";
    release();
    if (position > file.size()) {
        return ErrorCode::make("DecompressManager::decompressBlob", -6,
                               "Failed to seek in compressed stream.");
    }
    if (size <= 0 || count <= 0) {
        return ErrorCode::make(here, 2,
                               "Invalid size specification for data blob reading (cs: %lld, cnt: %d)!",
                               static_cast<long long>(size), count);
    }
    const auto readingFailed = [&](ErrorCode error) {
        const int code = error.getCode();
        return ErrorCode::wrap(std::move(error), here, -3, "Error in stream reading: %d", code);
    };
    if (auto error = file.checkRange(position, size)) return readingFailed(std::move(error));

    const ZlibSolidDecompressor solid(file, position, size);
    isRaw_ = solid.recognises();
    ErrorCode error;
    if (isRaw_) {
        error = solid.decompressData(bytes_);
    } else if (!bytes_.allocate(size)) {
        error = ErrorCode::make(
            here, -5, "Failed to allocate memory for the compressed binary blob (size: %lld, message: %s)",
            static_cast<long long>(size), "out of memory");
    } else if (auto failure = file.read(position, bytes_.data.get(), size)) {
        error = readingFailed(std::move(failure));
    }
    if (!error) error = readCompressHeaders(count);
    if (error) release();
    return error;
}

ErrorCode CompressedBlob::readCompressHeaders(int count)
{
    constexpr const char* here = "DecompressHelpers::readCompressHeaders";
    const auto expected = static_cast<std::size_t>(std::min<std::int64_t>(count, bytes_.size / headerSize));
    entries_.reserve(expected);
    aliases_.reserve(expected);
    for (std::int64_t position = 0;;) {
        if (position < 0 || bytes_.size - position < headerSize) {
            return ErrorCode::make(here, -4, "Buffer overflow (size: %lld, offset: %lld)!",
                                   static_cast<long long>(bytes_.size), static_cast<long long>(position));
        }
        const char* start = bytes_.data.get() + position;
        EntryHeader header;
        std::memcpy(&header, start, sizeof header);
        if (header.tag == EntryHeader::endTag) return {};
        if (header.tag != EntryHeader::fileTag)
            return ErrorCode::make(here, -2, "Encountered invalid compressed file version!");

        // The key stays valid: it lies in the blob.
        const std::string_view alias(start + offsetof(EntryHeader, alias), textOf(header.alias).size());
        aliases_.insert_or_assign(alias, static_cast<int>(entries_.size()));
        entries_.push_back(position);
        // The next step refuses a position outside of the blob.
        if (header.storedSize < 0 ||
            __builtin_add_overflow(position + headerSize, header.storedSize, &position))
            position = -1;
    }
}

int CompressedBlob::findEntry(std::string_view alias) const
{
    EntryHeader header;
    // Duplicates may lead to each other.
    for (std::size_t steps = 0; steps <= entries_.size(); ++steps) {
        const auto found = aliases_.find(alias);
        if (found == aliases_.end()) return -1;
        header = entry(found->second);
        if (!(header.flags & EntryHeader::duplicate)) return found->second;
        alias = textOf(header.name);
    }
    return -1;
}

EntryHeader CompressedBlob::entry(int index) const
{
    EntryHeader header;
    std::memcpy(&header, bytes_.data.get() + entries_[static_cast<std::size_t>(index)], sizeof header);
    return header;
}

std::string_view CompressedBlob::stored(int index) const
{
    const auto begin = static_cast<std::size_t>(entries_[static_cast<std::size_t>(index)] + headerSize);
    return bytes_.view().substr(begin, static_cast<std::size_t>(entry(index).storedSize));
}

ErrorCode CompressedBlob::restoreProgram(const PayloadFile& file, std::int64_t size)
{
    TUtils::Md5Digest digest = {};
    for (int i = 0; i < static_cast<int>(entries_.size()); ++i) {
        const EntryHeader header = entry(i);
        if (!isProgram(header)) continue;
        if (!program_.data) {
            if (auto error = readProgram(file, size, stored(i))) return error;
            digest = TUtils::computeMd5(program_.view());
        }
        if (header.digest != digest || header.rawSize != size) {
            return ErrorCode::make("CompressedBlob::restoreProgram", -3,
                                   "The program in front of the archive isn't the one it was packed with");
        }
    }
    return {};
}

// As it was before this change.
ErrorCode CompressedBlob::readProgram(const PayloadFile& file, std::int64_t size, std::string_view stored)
{
    if (!program_.allocate(size)) {
        return ErrorCode::make("CompressedBlob::restoreProgram", -5,
                               "Failed to allocate memory for the program (size: %lld)",
                               static_cast<long long>(size));
    }
    if (auto error = file.read(0, program_.data.get(), size)) return error;
    ProgramChange change;
    if (stored.size() < sizeof change) return {};
    std::memcpy(&change, stored.data(), sizeof change);
    stored.remove_prefix(sizeof change);
    if (change.position >= 0 && change.position <= size - static_cast<std::int64_t>(stored.size()))
        stored.copy(program_.data.get() + change.position, stored.size());
    return {};
}

ErrorCode CompressedBlob::extract(int index, FileBytes& file) const
{
    constexpr const char* here = "DecompressManager::extractFile";
    const EntryHeader header = entry(index);
    const std::string_view stored = isProgram(header) ? program_.view() : this->stored(index);
    const auto storedSize = static_cast<std::int64_t>(stored.size());
    if (header.rawSize < 0 || (isRaw_ && header.rawSize > storedSize)) {
        return ErrorCode::make(here, -4, "Invalid input parameters for file decompression (file index: %d).",
                               index);
    }
    if (storedSize <= 0 && header.rawSize > 0) {
        return ErrorCode::make(here, 2, "Decompressed file is empty. (size: %lld)",
                               static_cast<long long>(storedSize));
    }
    const auto inflatingFailed = [&](int result) {
        return ErrorCode::wrap(ErrorCode::make("DecompressHelpers::zlibDecompress", result,
                                               "Encountered error in zlib decompression!"),
                               here, -1, "ZLib decompression error.");
    };
    if (!isRaw_ && !mayExpandTo(storedSize, header.rawSize)) return inflatingFailed(zlibBadData);

    // Enough for a stream that yields a little more than it should.
    const std::int64_t room = header.rawSize + (isRaw_ || header.rawSize == 0 ? 0 : 1024);
    FileBytes output;
    if (!output.allocate(room)) {
        return ErrorCode::make(
            here, -5, "Failed to allocate memory for the decompressed file (size: %lld, message: %s)",
            static_cast<long long>(room), "out of memory");
    }
    if (isRaw_) {
        stored.copy(output.data.get(), static_cast<std::size_t>(header.rawSize));
    } else if (header.rawSize > 0) {
        const int result = zlibUncompress(stored, output.data.get(), room, output.size);
        if (result != zlibOk) return inflatingFailed(result);
        output.data[static_cast<std::size_t>(output.size)] = '\0';
    }
    file = std::move(output);
    return {};
}
