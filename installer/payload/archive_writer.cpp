#include "installer/payload/archive_writer.h"

#include "installer/payload/archive_format.h"
#include "installer/payload/file_bytes.h"
#include "installer/payload/parallel_steps.h"
#include "installer/payload/payload_file.h"
#include "utility/error_text.h"
#include "utility/thread_manager.h"

#include <algorithm>
#include <libdeflate.h>
#include <map>
#include <tuple>

using TUtils::ErrorCode;

namespace {

constexpr std::int64_t headerSize = sizeof(EntryHeader);
constexpr std::int64_t usualChunk = 16 << 20;
constexpr int compressionLevel = 6; // 9 takes up to seven times as long for one or two percent

ErrorCode noMemory()
{
    return ErrorCode::make("writeArchive", -5, "Out of memory");
}

class Output
{
  public:
    Output(platform::file& file, std::int64_t position) : file_(file), position_(position) {}
    std::int64_t position() const { return position_; }
    void skip(std::int64_t bytes) { position_ += bytes; }
    ErrorCode write(const void* data, std::int64_t size)
    {
        const std::int64_t at = position_;
        position_ += size;
        return writeAt(at, data, size);
    }
    ErrorCode writeAt(std::int64_t at, const void* data, std::int64_t size)
    {
        return TUtils::systemFailure("writeArchive", file_.write_at(at, data, size));
    }

  private:
    platform::file& file_;
    std::int64_t position_;
};

EntryHeader headerOf(const ArchiveFile& file)
{
    EntryHeader header;
    header.tag = EntryHeader::fileTag;
    header.rawSize = header.storedSize = file.size;
    header.digest = file.digest;
    file.name.copy(header.name, sizeof header.name - 1);
    file.alias.copy(header.alias, sizeof header.alias - 1);
    return header;
}

ErrorCode deflate(const FileBytes& raw, FileBytes& stream)
{
    const std::unique_ptr<libdeflate_compressor, decltype(&libdeflate_free_compressor)> compressor(
        libdeflate_alloc_compressor(compressionLevel), libdeflate_free_compressor);
    if (!compressor) return noMemory();
    const auto size = static_cast<std::size_t>(raw.size);
    const std::size_t room = libdeflate_zlib_compress_bound(compressor.get(), size);
    if (!stream.allocate(static_cast<std::int64_t>(room))) return noMemory();
    stream.size = static_cast<std::int64_t>(
        libdeflate_zlib_compress(compressor.get(), raw.data.get(), size, stream.data.get(), room));
    return {};
}

// The files' blob before it is compressed: headers, data and the end's header.
class RawBlob
{
  public:
    explicit RawBlob(const ArchiveContents& contents);
    std::int64_t size() const { return size_; }
    ErrorCode read(std::int64_t begin, FileBytes& part) const; // as many bytes as the part has

  private:
    struct Entry {
        std::int64_t begin = 0;
        const std::string* path = nullptr;
        EntryHeader header;
    };
    std::vector<Entry> entries_;
    const std::optional<ArchiveProgram>& program_;
    std::int64_t size_ = 0;
};

RawBlob::RawBlob(const ArchiveContents& contents) : program_(contents.program)
{
    // A duplicate has no name of its own, so only files of the same name can share their data.
    std::map<std::tuple<std::string_view, std::int64_t, TUtils::Md5Digest>, std::string_view> aliases;
    for (const ArchiveFile& file : contents.files) {
        Entry entry{size_, &file.path, headerOf(file)};
        if (program_ && file.size == program_->size && file.digest == program_->digest) {
            entry.header.flags = EntryHeader::program;
            entry.header.storedSize = static_cast<std::int64_t>(program_->change.size());
        }
        const auto [first, isNew] = aliases.try_emplace({file.name, file.size, file.digest}, file.alias);
        if (!isNew) {
            entry.header.flags = EntryHeader::duplicate;
            entry.header.storedSize = 0;
            std::fill(std::begin(entry.header.name), std::end(entry.header.name), '\0');
            first->second.copy(entry.header.name, sizeof entry.header.name - 1);
        }
        size_ += headerSize + entry.header.storedSize;
        entries_.push_back(entry);
    }
    entries_.push_back({size_, nullptr, {}});
    size_ += headerSize;
}

ErrorCode RawBlob::read(std::int64_t begin, FileBytes& part) const
{
    const auto behind =
        std::upper_bound(entries_.begin(), entries_.end(), begin,
                         [](std::int64_t at, const Entry& entry) { return at < entry.begin; });
    std::int64_t done = 0;
    for (auto entry = behind - 1; done < part.size; ++entry) {
        std::int64_t within = begin + done - entry->begin;
        if (within < headerSize) {
            const std::int64_t count = std::min(headerSize - within, part.size - done);
            std::memcpy(part.data.get() + done, reinterpret_cast<const char*>(&entry->header) + within,
                        static_cast<std::size_t>(count));
            done += count;
            within += count;
        }
        const std::int64_t count =
            std::min(entry->header.storedSize - (within - headerSize), part.size - done);
        if (count <= 0) continue;
        if (entry->header.flags & EntryHeader::program) {
            program_->change.copy(part.data.get() + done, static_cast<std::size_t>(count),
                                  static_cast<std::size_t>(within - headerSize));
            done += count;
            continue;
        }
        PayloadFile file;
        auto error = file.open(entry->path->c_str());
        if (!error) error = file.read(within - headerSize, part.data.get() + done, count);
        if (error)
            return ErrorCode::wrap(std::move(error), "writeArchive", -1, "Can't read %s",
                                   entry->path->c_str());
        done += count;
    }
    return {};
}

ErrorCode writeDescription(const std::vector<ArchiveFile>& files, Output& output, PayloadHeader& header)
{
    const std::int64_t start = output.position();
    std::int64_t rawSize = headerSize;
    for (const ArchiveFile& file : files) {
        FileBytes raw, stream;
        if (!raw.allocate(file.size)) return noMemory();
        PayloadFile source;
        auto error = source.open(file.path.c_str());
        if (!error) error = source.read(0, raw.data.get(), raw.size);
        if (!error) error = deflate(raw, stream);
        if (error) return error;
        EntryHeader entry = headerOf(file);
        entry.storedSize = stream.size;
        if (auto failure = output.write(&entry, headerSize)) return failure;
        if (auto failure = output.write(stream.data.get(), stream.size)) return failure;
        rawSize += headerSize + file.size;
    }
    const EntryHeader end;
    if (auto error = output.write(&end, headerSize)) return error;
    if (output.position() - start > INT32_MAX || rawSize > INT32_MAX)
        return ErrorCode::make("writeArchive", -1, "The description has 2 GiB or more");
    header.descRawSize = static_cast<std::int32_t>(rawSize);
    header.descStoredSize = static_cast<std::int32_t>(output.position() - start);
    header.descCount = static_cast<std::int32_t>(files.size());
    return {};
}

ErrorCode writeFileData(const ArchiveContents& contents, Output& output, PayloadHeader& header)
{
    if (contents.files.empty()) return {};
    const RawBlob blob(contents);
    std::int64_t chunkSize = usualChunk;
    while (chunkSize * SolidHeader::maxChunks < blob.size())
        chunkSize += 1 << 20;
    SolidHeader solid;
    solid.chunkCount = static_cast<std::uint32_t>((blob.size() + chunkSize - 1) / chunkSize);
    std::vector<SolidChunk> chunks(solid.chunkCount);
    const auto tableSize = static_cast<std::int64_t>(chunks.size() * sizeof(SolidChunk));
    const std::int64_t start = output.position();
    if (auto error = output.write(&solid, sizeof solid)) return error;
    const std::int64_t table = output.position();
    output.skip(tableSize);

    // Compressed side by side, written in their order.
    std::vector<FileBytes> streams(static_cast<std::size_t>(TUtils::getNumThreads()) * 2);
    for (std::size_t first = 0; first < chunks.size(); first += streams.size()) {
        const std::size_t count = std::min(streams.size(), chunks.size() - first);
        auto error = runParallelSteps(count, [&](std::size_t i) {
            SolidChunk& chunk = chunks[first + i];
            chunk.rawOffset = static_cast<std::int64_t>(first + i) * chunkSize;
            chunk.rawSize = std::min(chunkSize, blob.size() - chunk.rawOffset);
            FileBytes raw;
            if (!raw.allocate(chunk.rawSize)) return noMemory();
            if (auto failure = blob.read(chunk.rawOffset, raw)) return failure;
            return deflate(raw, streams[i]);
        });
        for (std::size_t i = 0; i < count && !error; ++i) {
            chunks[first + i].storedOffset = output.position() - start;
            chunks[first + i].storedSize = streams[i].size;
            error = output.write(streams[i].data.get(), streams[i].size);
        }
        if (error) return error;
    }
    header.dataRawSize = blob.size();
    header.dataStoredSize = output.position() - start;
    header.dataCount = static_cast<std::int32_t>(contents.files.size());
    return output.writeAt(table, chunks.data(), tableSize);
}

ErrorCode writeInstallations(const std::vector<ArchiveFile>& archives, Output& output)
{
    InstallationsHeader header;
    header.count = static_cast<std::uint32_t>(archives.size());
    for (const ArchiveFile& archive : archives)
        header.size += static_cast<std::int64_t>(sizeof(InstallationHeader)) + archive.size;
    if (auto error = output.write(&header, sizeof header)) return error;
    for (const ArchiveFile& archive : archives) {
        InstallationHeader record;
        archive.name.copy(record.name, sizeof record.name - 1);
        archive.alias.copy(record.alias, sizeof record.alias - 1);
        record.size = archive.size;
        if (auto error = output.write(&record, sizeof record)) return error;
        PayloadFile source;
        if (auto error = source.open(archive.path.c_str())) return error;
        FileBytes piece;
        if (!piece.allocate(std::min(archive.size, usualChunk))) return noMemory();
        for (std::int64_t at = 0; at < archive.size; at += piece.size) {
            piece.size = std::min(piece.size, archive.size - at);
            if (auto error = source.read(at, piece.data.get(), piece.size)) return error;
            if (auto error = output.write(piece.data.get(), piece.size)) return error;
        }
    }
    return {};
}

} // namespace

ErrorCode measureFiles(std::vector<ArchiveFile>& files)
{
    return runParallelSteps(files.size(), [&](std::size_t i) -> ErrorCode {
        ArchiveFile& file = files[i];
        PayloadFile source;
        if (auto error = source.open(file.path.c_str()))
            return ErrorCode::wrap(std::move(error), "measureFiles", -1, "Can't read %s", file.path.c_str());
        file.size = source.size();
        FileBytes piece;
        if (!piece.allocate(std::min<std::int64_t>(file.size, 256 * 1024))) return noMemory();
        TUtils::Md5Context digest;
        for (std::int64_t at = 0; at < file.size; at += piece.size) {
            piece.size = std::min(piece.size, file.size - at);
            if (auto error = source.read(at, piece.data.get(), piece.size))
                return ErrorCode::wrap(std::move(error), "measureFiles", -1, "Can't read %s",
                                       file.path.c_str());
            digest.update(piece.view());
        }
        file.digest = digest.finish();
        return {};
    });
}

ErrorCode writeArchive(const ArchiveContents& contents, platform::file& file, std::int64_t& position)
{
    Output output(file, position);
    PayloadHeader header;
    header.flags = PayloadHeader::hasDescription;
    output.skip(sizeof header);
    if (auto error = writeDescription(contents.description, output, header)) return error;
    if (auto error = writeFileData(contents, output, header)) return error;
    if (!contents.installations.empty()) {
        header.installationsOffset = output.position() - position;
        if (auto error = writeInstallations(contents.installations, output)) return error;
    }
    if (auto error = output.writeAt(position, &header, sizeof header)) return error;
    position = output.position();
    return {};
}
