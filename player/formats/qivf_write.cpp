/*
 * Writes a movie step by step so that the file can be read after each successful call.
 * create_movie puts header, texts and an empty index block at the start; later records are
 * appended at writer.end, and only the current index block and the frame count are rewritten in
 * place. qivf_write_frames splits its items at block borders, write_items stores sounds, then
 * pictures, and fills in entries in memory, and write_index brings these to the file. The first
 * failed write stays in writer.failure, which stops further items and is returned by later calls.
 */
#include "platform/file.h"
#include "player/base/parallel.h"
#include "player/formats/image_file.h"
#include "player/formats/qivf_records.h"
#include "player/formats/qivf_tiles.h"

#include <algorithm>
#include <cstddef>

namespace img {

struct qivf_writer {
    platform::file file;
    qivf_header header;
    std::int64_t end = 0; // where the next record goes
    std::int64_t block_offset = 0;
    qivf_index_block block;
    std::size_t used = 0; // entries of the block
    int failure = 0;      // the first failed write

    // A writer dropped without qivf_finish still closes its file, but nobody sees the result.
    ~qivf_writer() { qivf_finish(*this); }

    int write_at(std::int64_t offset, std::span<const unsigned char> data)
    {
        const int result = qivf_result_from_errno(
            file.write_at(offset, data.data(), static_cast<std::int64_t>(data.size())));
        if (failure == 0) failure = result;
        return result;
    }
    // Returns where the bytes went.
    int append(std::span<const unsigned char> data, std::uint64_t* place = nullptr)
    {
        // The end moves only after a successful write, so no place is handed out for bytes that
        // failed.
        if (const int result = write_at(end, data)) return result;
        if (place) *place = static_cast<std::uint64_t>(end);
        end += static_cast<std::int64_t>(data.size());
        return 0;
    }
};

namespace {

// Frames whose tiles are coded at once: enough for all threads, and not much memory.
constexpr std::size_t frames_at_once = 8;

void add_record(file_bytes& to, std::uint32_t type, std::span<const unsigned char> data)
{
    to.little<std::uint32_t>(type);
    to.little<std::uint32_t>(static_cast<std::uint32_t>(data.size()));
    to.insert(to.end(), data.begin(), data.end());
}

// The bytes as they lie in memory, so a struct's layout is also the file's. The span points into
// the value, which has to outlive it.
template <class T>
std::span<const unsigned char> bytes_of(const T& value)
{
    return {reinterpret_cast<const unsigned char*>(&value), sizeof value};
}

// Without this overload the template would store the string object itself and not its characters.
std::span<const unsigned char> bytes_of(const std::string& text)
{
    return {reinterpret_cast<const unsigned char*>(text.data()), text.size()};
}

file_bytes index_record(const qivf_index_block& block)
{
    file_bytes record;
    add_record(record, qivf_index_record, bytes_of(block));
    return record;
}

// From here on the file can be read with everything written so far.
int write_index(qivf_writer& writer)
{
    // Entries first and the count second, so that the count in the file doesn't run ahead of them.
    // The count lies inside the header, which starts after the first record's 8-byte head.
    if (const int result = writer.write_at(writer.block_offset, index_record(writer.block))) return result;
    return writer.write_at(offsetof(qivf_header, frame_count) + sizeof(qivf_record),
                           bytes_of(writer.header.frame_count));
}

// The new block is in the file before the old one leads to it, so that the chain is never broken.
int start_block(qivf_writer& writer)
{
    // The new block has next = 0, the mark of the last one. The writer turns to it only when both
    // writes have succeeded. By then the old block must be full, as it isn't written again.
    std::uint64_t place = 0;
    if (const int result = writer.append(index_record({}), &place)) return result;
    writer.block.next = place;
    if (const int result = writer.write_at(writer.block_offset, index_record(writer.block))) return result;
    writer.block_offset = static_cast<std::int64_t>(place);
    writer.block = {};
    writer.used = 0;
    return 0;
}

int create_movie(qivf_writer& writer, const std::string& path, const std::vector<std::string>& attributes)
{
    if (const int error = writer.file.open(path, platform::open_mode::write))
        return writer.failure = qivf_result_from_errno(error);
    file_bytes texts;
    for (const std::string& text : attributes)
        add_record(texts, qivf_text_part, bytes_of(text));

    // The header holds the place of the index block, so this is worked out before anything is
    // written. The sum must match what is put together below: two record heads, the header and the
    // texts. A single text of 12 bytes makes texts.size() 8 + 12 = 20.
    writer.block_offset = static_cast<std::int64_t>(sizeof(qivf_record) + sizeof(qivf_header) +
                                                    sizeof(qivf_record) + texts.size());
    writer.header.index = static_cast<std::uint64_t>(writer.block_offset);
    writer.header.frame_count = 0;
    file_bytes start;
    add_record(start, qivf_header_record, bytes_of(writer.header));
    add_record(start, qivf_attributes_record, texts);
    add_record(start, qivf_index_record, bytes_of(writer.block));
    return writer.append(start);
}

int write_audio(qivf_writer& writer, std::span<const unsigned char> samples, std::uint64_t& place)
{
    // A record's length is a signed 32-bit number, so it can't describe more than this.
    if (samples.size() > INT32_MAX) return qivf_bad_length;
    file_bytes record;
    record.reserve(sizeof(qivf_record) + samples.size());
    add_record(record, qivf_audio_record, samples);
    return writer.append(record, &place);
}

file_bytes frame_record(const qivf_frame& frame)
{
    file_bytes parts;
    for (const timecode& time : frame.timecodes)
        add_record(parts, qivf_timecode_part, bytes_of(time));
    for (const std::string& text : frame.attributes)
        add_record(parts, qivf_text_part, bytes_of(text));
    file_bytes record;
    add_record(record, qivf_frame_record, parts);
    return record;
}

// Codes the tiles of some frames on all threads and writes them one frame after another. `places` are their
// entries in the index.
int write_pictures(qivf_writer& writer, std::span<const qivf_frame* const> frames,
                   std::span<qivf_index_entry* const> places)
{
    const qivf_header& header = writer.header;
    const auto tiles = static_cast<std::size_t>(qivf_tile_count(header));
    // One slot for each tile of each frame, so no two threads write to the same one: with 10 tiles
    // a frame, slot 23 is tile 3 of frame 2. Only `coding` is shared, and it is atomic.
    std::vector<file_bytes> records(tiles * frames.size());
    std::atomic<int> coding = 0;
    const auto encode = [&](int begin, int end) {
        for (auto i = static_cast<std::size_t>(begin); i < static_cast<std::size_t>(end); i++) {
            const qivf_tile tile = qivf_tile_at(header, static_cast<std::int64_t>(i % tiles));
            std::vector<unsigned char> stream;
            // A tile without lines, such as the second field of a band with one line, and a tile
            // that couldn't be coded both get a record with an empty stream. So each frame has the
            // same number of tile records.
            if (tile.lines > 0 &&
                !qivf_encode_tile_checked(*frames[i / tiles], tile, static_cast<int>(header.quality),
                                          static_cast<int>(header.entropy), stream))
                coding = qivf_not_encoded;
            add_record(records[i], qivf_tile_record, stream);
        }
    };
    parallel_ranges(static_cast<int>(records.size()), std::int64_t{header.width} * header.height, encode, 1);

    for (std::size_t i = 0; i < frames.size(); i++) {
        std::uint64_t place = 0;
        if (const int result = writer.append(frame_record(*frames[i]), &place)) return result;
        for (std::size_t tile = 0; tile < tiles; tile++)
            if (const int result = writer.append(records[i * tiles + tile])) return result;
        places[i]->frame = place; // only now is it whole
    }
    return coding;
}

// Items that all have an entry left in the index block.
int write_items(qivf_writer& writer, std::span<const qivf_write_item> items)
{
    // A view into the writer's own block: what is filled in here reaches the file with
    // write_index. Entries and frame count are taken for all items at once, so an item that is
    // empty or refused still uses up a frame number.
    const std::span entries = std::span(writer.block.entries).subspan(writer.used, items.size());
    writer.used += items.size();
    writer.header.frame_count += static_cast<std::uint32_t>(items.size());

    for (std::size_t i = 0; i < items.size(); i++)
        if (!items[i].audio.empty())
            if (const int result = write_audio(writer, items[i].audio, entries[i].audio)) return result;

    int first_failure = 0;
    const auto note = [&](int result) {
        if (first_failure == 0) first_failure = result;
    };
    std::vector<const qivf_frame*> frames;
    std::vector<qivf_index_entry*> places;
    for (std::size_t i = 0; i < items.size(); i++) {
        const qivf_frame* frame = items[i].frame;
        if (frame && frame->width != 0) {
            if (frame->width != static_cast<int>(writer.header.width))
                note(qivf_bad_width);
            else if (frame->height != static_cast<int>(writer.header.height))
                note(qivf_bad_height);
            else {
                frames.push_back(frame);
                places.push_back(&entries[i]);
            }
        }
        // Pictures go out in groups of 8, and the rest at the last item, even if that one has no
        // picture: 20 pictures go as 8, 8 and 4. A failed write ends the loop, while a tile that
        // couldn't be coded doesn't.
        if (frames.size() == frames_at_once || (i + 1 == items.size() && !frames.empty())) {
            note(write_pictures(writer, frames, places));
            if (writer.failure) break;
            frames.clear();
            places.clear();
        }
    }
    return first_failure;
}

} // namespace

std::shared_ptr<qivf_writer> qivf_create(const std::string& path, const qivf_header& header,
                                         const std::vector<std::string>& attributes, int& result)
{
    // Comes before the file is opened, so a refused header touches nothing on disk.
    result = qivf_check_header(header);
    if (result) return nullptr;
    std::shared_ptr<qivf_writer> writer;
    result = without_exceptions([&] {
        writer = std::make_shared<qivf_writer>();
        writer->header = header;
        return create_movie(*writer, path, attributes);
    });
    return result ? nullptr : writer;
}

int qivf_write_frames(qivf_writer& writer, std::span<const qivf_write_item> items)
{
    return without_exceptions([&] {
        int first_failure = writer.failure;
        const auto note = [&](int result) {
            if (first_failure == 0) first_failure = result;
        };
        while (!items.empty() && writer.failure == 0) {
            // A new block is started only when an item needs it. With 500 entries used, 20 items
            // go as 11 here and 9 in the next block.
            if (writer.used == writer.block.entries.size())
                if (const int result = start_block(writer)) return result;
            const std::size_t count = std::min(items.size(), writer.block.entries.size() - writer.used);
            note(write_items(writer, items.first(count)));
            items = items.subspan(count);
        }
        // Also reached when a failed write ended the loop, so that frames finished before it get
        // into the index.
        note(write_index(writer));
        return first_failure;
    });
}

int qivf_finish(qivf_writer& writer)
{
    // Closing can fail as well, but an earlier failed write takes precedence.
    const int result = qivf_result_from_errno(writer.file.close());
    if (writer.failure == 0) writer.failure = result;
    return writer.failure;
}

} // namespace img
