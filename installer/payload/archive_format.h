#pragma once

#include "utility/md5.h"

#include <cstdint>
#include <cstring>
#include <string_view>

// A payload archive as it lies in a file: the header, then the blobs with the description, the files and the
// embedded installations. Numbers are little-endian, and there are no gaps.
//
// A blob is a chain of entries: header, data, header, data and so on, closed by a header with the end's tag.
// It is stored as it stands, and then each file is a zlib stream; or it is solid, and the files are raw.
#pragma pack(push, 1)

struct PayloadHeader {
    static constexpr std::uint32_t magicWords[3] = {0x321f72ab, 0x489eb1ad, 0x6bdaf312};
    enum Flags : std::uint32_t { hasDescription = 1 }; // and knows the blobs' sizes

    std::uint32_t magic[3] = {magicWords[0], magicWords[1], magicWords[2]};
    std::int64_t dataRawSize = 0;
    std::int64_t dataStoredSize = 0;
    std::int32_t dataCount = 0;
    std::uint32_t flags = 0;
    std::int32_t descRawSize = 0;
    std::int32_t descStoredSize = 0;
    std::int32_t descCount = 0;
    std::int64_t installationsOffset = 0; // from this header on; 0 when there are none
    char reserved[16] = {};
};
static_assert(sizeof(PayloadHeader) == 72);

struct EntryHeader {
    static constexpr std::uint32_t fileTag = 0x63280020;
    static constexpr std::uint32_t endTag = 0x63280013;
    enum Flags : std::uint32_t {
        duplicate = 2, // has the data of the entry whose alias its name is
        program = 4    // is the program in front of the archive; the data is a ProgramChange
    };

    std::uint32_t tag = endTag;
    std::int64_t rawSize = 0;
    std::int64_t storedSize = 0;
    std::uint32_t flags = 0;
    TUtils::Md5Digest digest = {}; // of the raw data
    char name[300] = {};
    char alias[276] = {};
};
static_assert(sizeof(EntryHeader) == 616);

// The packer writes into the program. Behind this header stand the bytes that were there before.
struct ProgramChange {
    std::int64_t position = 0;
};
static_assert(sizeof(ProgramChange) == 8);

struct InstallationsHeader {
    std::uint32_t count = 0;
    std::int64_t size = 0; // of all that follows
    char reserved[32] = {};
};
static_assert(sizeof(InstallationsHeader) == 44);

struct InstallationHeader {
    char name[300] = {};
    char alias[260] = {};
    std::int64_t size = 0; // of the archive that follows
};
static_assert(sizeof(InstallationHeader) == 568);

struct SolidHeader {
    static constexpr std::uint32_t maxChunks = 256;

    char signature[8] = {'S', 'o', 'l', 'i', 'd', 'H', 'D', '\0'};
    std::uint32_t version = 100;
    std::uint32_t format = 0x20121111;
    std::uint32_t chunkCount = 0;
};
static_assert(sizeof(SolidHeader) == 20);

// A zlib stream of its own. Offsets count from the start of the blob, stored and rebuilt.
struct SolidChunk {
    std::int64_t rawOffset = 0;
    std::int64_t rawSize = 0;
    std::int64_t storedOffset = 0;
    std::int64_t storedSize = 0;
};
static_assert(sizeof(SolidChunk) == 32);

#pragma pack(pop)

// Texts fill their field at most, and then lack a terminator.
template <std::size_t size>
std::string_view textOf(const char (&field)[size])
{
    return {field, strnlen(field, size)};
}
