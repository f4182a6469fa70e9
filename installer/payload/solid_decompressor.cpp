#include "installer/payload/solid_decompressor.h"

#include "installer/payload/archive_format.h"
#include "installer/payload/parallel_steps.h"
#include "installer/payload/zlib_stream.h"

#include <algorithm>
#include <limits>
#include <vector>

using TUtils::ErrorCode;

namespace {

constexpr const char* striped = "StripedSolidDecompressor::stripedDecompressData";

// Tools that look into installers find this text.
[[gnu::used, gnu::retain]] const char mark[] = "SupportsSolid64bitSizeZlib";

bool overlap(std::int64_t beginA, std::int64_t sizeA, std::int64_t beginB, std::int64_t sizeB)
{
    if (sizeA == 0 || sizeB == 0) return false;
    return beginA <= beginB ? beginB - beginA < sizeA : beginA - beginB < sizeB;
}

ErrorCode chunkFailure(std::size_t index, const SolidChunk& chunk, int result)
{
    return ErrorCode::make(
        striped, -29, "Decompressor (chunk %d) : Uncompressing data failed (size: %lld B; err: %d, msg: %s)",
        static_cast<int>(index), static_cast<long long>(chunk.rawSize), result, zlibErrorText(result));
}

// After this the numbers can be trusted: no chunk leaves the blob or touches another one.
ErrorCode checkChunks(const std::vector<SolidChunk>& chunks, std::int64_t blobSize, std::int64_t& rawSize)
{
    constexpr std::int64_t maxSize = std::numeric_limits<std::uint32_t>::max();
    const auto headerSize =
        static_cast<std::int64_t>(sizeof(SolidHeader) + chunks.size() * sizeof(SolidChunk));
    std::uint64_t sum = 0, end = 0;
    for (std::size_t i = 0; i < chunks.size(); ++i) {
        const SolidChunk& chunk = chunks[i];
        const int number = static_cast<int>(i);
        if (chunk.storedOffset < headerSize) {
            return ErrorCode::make(striped, -22,
                                   "Compressed offset is less than total header size (corrupted header - %d)",
                                   number);
        }
        if (chunk.rawOffset < 0) {
            return ErrorCode::make(striped, -23, "Uncompressed offset is negative (corrupted header - %d)",
                                   number);
        }
        if (chunk.rawSize < 0 || chunk.storedSize < 0 || chunk.rawSize > maxSize ||
            chunk.storedSize > maxSize || !mayExpandTo(chunk.storedSize, chunk.rawSize))
            return chunkFailure(i, chunk, zlibBadData);
        for (std::size_t j = 0; j < i; ++j) {
            const SolidChunk& other = chunks[j];
            if (overlap(chunk.storedOffset, chunk.storedSize, other.storedOffset, other.storedSize) ||
                overlap(chunk.rawOffset, chunk.rawSize, other.rawOffset, other.rawSize)) {
                return ErrorCode::make(striped, -24,
                                       "Overlapping offset/size ranges (corrupted header - %d %d)",
                                       static_cast<int>(j), number);
            }
        }
        sum += static_cast<std::uint64_t>(chunk.rawSize);
        end = std::max(end, static_cast<std::uint64_t>(chunk.rawOffset) +
                                static_cast<std::uint64_t>(chunk.rawSize));
    }
    if (sum != end) {
        return ErrorCode::make(
            striped, -25,
            "Accounted size (%lld) differs from uncompressed size (%lld) as reporterd (corrupted header)",
            static_cast<long long>(sum), static_cast<long long>(end));
    }
    for (std::size_t i = 0; i < chunks.size(); ++i) {
        const SolidChunk& chunk = chunks[i];
        if (chunk.storedOffset > blobSize) {
            return ErrorCode::make(striped, -27,
                                   "Decompressor (chunk %d): Seeking compressed offset failed (Error: %d) : "
                                   "(off: %lld)",
                                   static_cast<int>(i), -12, static_cast<long long>(chunk.storedOffset));
        }
        if (const std::int64_t left = blobSize - chunk.storedOffset; chunk.storedSize > left) {
            return ErrorCode::make(
                striped, -28,
                "Decompressor (chunk %d): Reading compressed data failed (Error: %d) : (off: %lld, size: "
                "%lld, read: %lld)",
                static_cast<int>(i), -11, static_cast<long long>(chunk.storedOffset),
                static_cast<long long>(chunk.storedSize), static_cast<long long>(left));
        }
    }
    rawSize = static_cast<std::int64_t>(sum);
    return {};
}

ErrorCode inflateChunk(const PayloadFile& file, std::int64_t blobPosition, std::size_t index,
                       const SolidChunk& chunk, char* output)
{
    FileBytes stored;
    if (!stored.allocate(chunk.storedSize)) return chunkFailure(index, chunk, zlibNoMemory);
    if (auto error = file.read(blobPosition + chunk.storedOffset, stored.data.get(), stored.size))
        return error;
    std::int64_t size = 0;
    const int result = zlibUncompress(stored.view(), output + chunk.rawOffset, chunk.rawSize, size);
    return result != zlibOk || size != chunk.rawSize ? chunkFailure(index, chunk, result) : ErrorCode();
}

} // namespace

bool ZlibSolidDecompressor::recognises() const
{
    SolidHeader header;
    const SolidHeader expected;
    if (size_ < static_cast<std::int64_t>(sizeof header)) return false;
    if (file_.read(position_, &header, sizeof header)) return false;
    return std::memcmp(&header, &expected, offsetof(SolidHeader, chunkCount)) == 0 && header.chunkCount > 0 &&
           header.chunkCount <= SolidHeader::maxChunks;
}

ErrorCode ZlibSolidDecompressor::decompressData(FileBytes& blob) const
{
    constexpr const char* here = "ZlibSolidDecompressor::decompressData";
    if (!recognises()) return ErrorCode::make(here, -21, "Invalid zlib compression header!");
    SolidHeader header;
    if (file_.read(position_, &header, sizeof header))
        return ErrorCode::make(here, -11, "Could not read the zlib compression header!");
    std::vector<SolidChunk> chunks(header.chunkCount);
    const auto tableSize = static_cast<std::int64_t>(chunks.size() * sizeof(SolidChunk));
    constexpr auto headerSize = static_cast<std::int64_t>(sizeof header);
    if (size_ - headerSize < tableSize || file_.read(position_ + headerSize, chunks.data(), tableSize))
        return ErrorCode::make(here, -11, "Could not read the thread number info!");

    std::int64_t rawSize = 0;
    if (auto error = checkChunks(chunks, size_, rawSize)) return error;
    FileBytes output;
    if (!output.allocate(rawSize)) {
        return ErrorCode::make(
            striped, -26, "Failed to allocate memory for the uncompressed cabinet (size: %lld, message: %s)",
            static_cast<long long>(rawSize), "out of memory");
    }
    auto error = runParallelSteps(chunks.size(), [&](std::size_t i) {
        return inflateChunk(file_, position_, i, chunks[i], output.data.get());
    });
    if (error) return error;
    blob = std::move(output);
    return {};
}
