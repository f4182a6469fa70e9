/*
 * Opens movies and reads their frames and sound. qivf_open checks the header, collects the
 * attributes and joins the index blocks into one table; from then on the movie is const, and
 * readers find a frame or its sound by the offset in that table. A frame's records are gathered
 * into one buffer first and its tiles are then decoded in parallel. Functions report result codes,
 * and the public ones that allocate catch exceptions as well.
 */
#include "platform/file.h"
#include "player/base/parallel.h"
#include "player/formats/qivf_records.h"
#include "player/formats/qivf_tiles.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <set>

namespace img {

// Filled by open_movie and unchanged afterwards, which is what lets several threads share it.
struct qivf_load_context {
    platform::file file;
    std::int64_t size = 0;
    std::uint64_t stamp = 0;
    qivf_header header;
    std::vector<std::string> attributes;
    std::vector<qivf_index_entry> index;

    // All of it or an error.
    int read_at(std::uint64_t offset, void* buffer, std::int64_t count) const
    {
        // The offset is tested first, so the difference can't be negative, and nothing is added
        // that could overflow. With a size of 1000, 16 bytes at 990 fail because 16 > 10.
        if (offset > static_cast<std::uint64_t>(size) || count > size - static_cast<std::int64_t>(offset))
            return qivf_end_of_file;
        std::int64_t done = 0;
        const int error = file.read_at(static_cast<std::int64_t>(offset), buffer, count, done);
        if (error) return qivf_result_from_errno(error);
        return done == count ? 0 : qivf_end_of_file;
    }

    // What stands in front of a record that lies in the file as a whole.
    int read_record(std::uint64_t offset, qivf_record& record) const
    {
        if (const int result = read_at(offset, &record, sizeof record)) return result;
        // Callers convert the length to an unsigned size and allocate that much, so a negative one
        // must stop here.
        if (record.length < 0) return qivf_bad_length;
        return record.length <= size - static_cast<std::int64_t>(offset + sizeof record) ? 0
                                                                                         : qivf_end_of_file;
    }
};

namespace {

using bytes = std::vector<unsigned char>;

// Calls take(type, data) for the parts of a record; one that runs past its end is the last.
template <class Take>
void walk_parts(std::span<const unsigned char> data, Take take)
{
    // Type and length, four bytes each, stand before the data. They are copied out because they
    // may lie at odd places: after a text of 5 bytes the next part begins at 13.
    while (data.size() >= sizeof(qivf_record)) {
        std::uint32_t head[2];
        std::memcpy(head, data.data(), sizeof head);
        data = data.subspan(sizeof head);
        if (head[1] > data.size()) return;
        take(head[0], data.first(head[1]));
        data = data.subspan(head[1]);
    }
}

std::string text_of(std::span<const unsigned char> data)
{
    return {data.begin(), data.end()};
}

int read_attributes(qivf_load_context& movie, std::uint64_t offset)
{
    qivf_record record;
    if (const int result = movie.read_record(offset, record)) return result;
    // Attributes are optional: another record at this place just means that there are none.
    if (record.type != qivf_attributes_record) return 0;
    bytes data(static_cast<std::size_t>(record.length));
    if (const int result = movie.read_at(offset + sizeof record, data.data(), record.length)) return result;
    walk_parts(data, [&](std::uint32_t type, auto part) {
        if (type == qivf_text_part) movie.attributes.push_back(text_of(part));
    });
    return 0;
}

int read_index(qivf_load_context& movie)
{
    if (movie.header.index == 0) return qivf_no_index;
    std::set<std::uint64_t> seen;
    std::int64_t total = 0;
    for (std::uint64_t block = movie.header.index; block != 0;) {
        qivf_record record;
        if (const int result = movie.read_record(block, record)) return result;
        // The payload is the offset of the next block, 8 bytes, and entries of 16. So 504 is the
        // smallest block, with 31 entries, and the remainder by 16 is 8.
        if (record.type != qivf_index_record || record.length < 504 || record.length % 16 != 8)
            return qivf_bad_index;
        // Blocks that come again or overlap would make a small file endless.
        total += record.length;
        if (!seen.insert(block).second || total > movie.size) return qivf_bad_index;

        const std::size_t count = movie.index.size();
        // The division drops the 8 bytes of the offset: 504 / 16 is 31.
        movie.index.resize(count + static_cast<std::size_t>(record.length) / sizeof(qivf_index_entry));
        std::uint64_t next = 0;
        if (const int result = movie.read_at(block + sizeof record, &next, sizeof next)) return result;
        if (const int result =
                movie.read_at(block + sizeof record + sizeof next, &movie.index[count], record.length - 8))
            return result;
        block = next;
    }
    // Counts up to the last place that has a picture: if that is entry 39 of 62, the count is 40,
    // and without a picture it is 0. The index keeps its length, so sound behind the last picture
    // can still be read.
    const auto last = std::find_if(movie.index.rbegin(), movie.index.rend(),
                                   [](const qivf_index_entry& entry) { return entry.frame != 0; });
    movie.header.frame_count = static_cast<std::uint32_t>(movie.index.rend() - last);
    return 0;
}

int open_movie(qivf_load_context& movie, const std::string& path)
{
    int error = movie.file.open(path, platform::open_mode::read, platform::access_hint::none);
    if (error == 0) error = movie.file.size(movie.size);
    if (error) return qivf_result_from_errno(error);
    if (const auto info = platform::examine(movie.file)) movie.stamp = info->stamp();

    qivf_record record;
    if (const int result = movie.read_record(0, record)) return result;
    // A longer header record is accepted. Its known part is read, and the attributes are looked
    // for behind its full length.
    if (record.type != qivf_header_record || record.length < static_cast<int>(sizeof(qivf_header)))
        return qivf_no_header;
    if (const int result = movie.read_at(sizeof record, &movie.header, sizeof movie.header)) return result;
    // Before anything uses the sizes, which later determine how much memory a frame takes.
    if (const int result = qivf_check_header(movie.header)) return result;
    if (const int result = read_attributes(movie, sizeof record + static_cast<std::uint64_t>(record.length)))
        return result;
    return read_index(movie);
}

// The records of one frame as they follow each other in the file. What lies there is known only after
// reading, but the next frame's place tells how much to take at once.
class frame_records
{
  public:
    frame_records(const qivf_load_context& movie, std::size_t number)
        : movie_(movie), begin_(movie.index[number].frame), expected_(expected_size(movie, number))
    {
    }

    // Where the next record's payload lies, for part().
    int next(std::uint32_t type, std::size_t& offset, std::size_t& length)
    {
        // Gives offsets instead of pointers, because need() may move the buffer when it grows.
        // Call part() only after the last next(), as its spans point into that buffer.
        qivf_record record;
        if (const int result = need(used_ + sizeof record)) return result;
        std::memcpy(&record, data_.data() + used_, sizeof record);
        if (record.length < 0) return qivf_bad_length;
        offset = used_ + sizeof record;
        length = static_cast<std::size_t>(record.length);
        if (const int result = need(offset + length)) return result;
        used_ = offset + length;
        return record.type == type ? 0 : qivf_wrong_record;
    }
    std::span<const unsigned char> part(std::size_t offset, std::size_t length) const
    {
        return {data_.data() + offset, length};
    }

  private:
    static std::size_t expected_size(const qivf_load_context& movie, std::size_t number)
    {
        const std::uint64_t pixels = std::uint64_t{movie.header.width} * movie.header.height;
        const std::uint64_t begin = movie.index[number].frame;
        std::uint64_t end = 0;
        // The nearest offset behind this frame ends it, be it picture or sound: from 1000, with
        // the next ones at 51000 and 50000, 49000 bytes are expected.
        if (number + 1 < movie.index.size())
            for (const std::uint64_t next : {movie.index[number + 1].frame, movie.index[number + 1].audio})
                if (next > begin) end = end ? std::min(end, next) : next;
        // Half a byte for each pixel is a good guess, and more than the pixels themselves can't be right.
        return static_cast<std::size_t>(end ? std::min(end - begin, 3 * pixels) : pixels / 2);
    }

    int need(std::size_t size)
    {
        if (size <= data_.size()) return 0;
        const auto left =
            static_cast<std::uint64_t>(movie_.size) - std::min<std::uint64_t>(begin_, movie_.size);
        if (size > left) return qivf_end_of_file;
        const std::size_t old = data_.size();
        // With 49000 expected, the first request for a record's head reads all of that at once. If
        // it isn't enough, the buffer doubles, or grows to `size` if that is more, but not past
        // the end of the file. Only the new bytes are read.
        data_.resize(std::max(size, std::min<std::size_t>(std::max(expected_, 2 * old), left)));
        return movie_.read_at(begin_ + old, data_.data() + old,
                              static_cast<std::int64_t>(data_.size() - old));
    }

    const qivf_load_context& movie_;
    std::uint64_t begin_;
    std::size_t expected_;
    std::size_t used_ = 0;
    lib::plane<unsigned char> data_;
};

void clear_tile(qivf_frame& frame, const qivf_tile& tile)
{
    for (byte_plane& plane : frame.planes)
        for (int line = 0; line < tile.lines; line++) {
            const std::int64_t row = tile.y + std::int64_t{tile.step} * line;
            std::memset(plane.data() + row * frame.width + tile.x, 0, static_cast<std::size_t>(tile.width));
        }
}

int read_frame(const qivf_load_context& movie, std::size_t number, qivf_frame& frame)
{
    const qivf_header& header = movie.header;
    const std::int64_t tiles = qivf_tile_count(header);
    // Keeps a small file with a huge tile count from claiming memory below, and the count within
    // int for parallel_ranges.
    if (tiles > std::min<std::int64_t>(movie.size / 8, INT32_MAX))
        return qivf_end_of_file; // each takes 8 bytes

    frame_records records(movie, number);
    struct place {
        std::size_t offset, length;
    } head;
    if (const int result = records.next(qivf_frame_record, head.offset, head.length)) return result;
    std::vector<place> streams(static_cast<std::size_t>(tiles));
    // Tiles have no index of their own, so the heads must be followed in order before any can be
    // decoded.
    for (place& stream : streams)
        if (const int result = records.next(qivf_tile_record, stream.offset, stream.length)) return result;

    // Errors in the records have returned by now and left the caller's frame untouched.
    frame.width = static_cast<int>(header.width);
    frame.height = static_cast<int>(header.height);
    for (byte_plane& plane : frame.planes)
        plane.resize(std::size_t{header.width} * header.height);
    frame.timecodes.clear();
    frame.attributes.clear();
    walk_parts(records.part(head.offset, head.length), [&](std::uint32_t type, auto part) {
        // A timecode of another size is passed over, as the bytes are copied straight into the
        // struct.
        if (type == qivf_timecode_part && part.size() == sizeof(timecode))
            std::memcpy(&frame.timecodes.emplace_back(), part.data(), part.size());
        else if (type == qivf_text_part)
            frame.attributes.push_back(text_of(part));
    });

    // Set from several threads at once. One bad tile doesn't stop the rest.
    std::atomic<bool> failed = false;
    const auto decode = [&](int begin, int end) {
        for (int i = begin; i < end; i++) {
            const qivf_tile tile = qivf_tile_at(header, i);
            const place& stream = streams[i];
            // A tile without lines still has its record, but nothing to decode.
            if (tile.lines == 0 ||
                qivf_decode_tile_checked(frame, tile, records.part(stream.offset, stream.length)))
                continue;
            clear_tile(frame, tile);
            failed = true;
        }
    };
    parallel_ranges(static_cast<int>(tiles), std::int64_t{frame.width} * frame.height, decode, 1);
    return failed ? qivf_not_decoded : 0;
}

} // namespace

std::shared_ptr<const qivf_load_context> qivf_open(const std::string& path, int& result)
{
    std::shared_ptr<qivf_load_context> movie;
    // The allocation is inside, too, so that running out of memory becomes a result. A movie that
    // failed halfway is dropped below and its file closed.
    result = without_exceptions([&] {
        movie = std::make_shared<qivf_load_context>();
        return open_movie(*movie, path);
    });
    return result ? nullptr : movie;
}

std::uint64_t qivf_file_stamp(const qivf_load_context& movie)
{
    return movie.stamp;
}

const qivf_header& qivf_get_header(const qivf_load_context& movie)
{
    return movie.header;
}

const std::vector<std::string>& qivf_get_attributes(const qivf_load_context& movie)
{
    return movie.attributes;
}

int qivf_read_frame(const qivf_load_context& movie, std::int64_t number, qivf_frame& frame)
{
    const auto at = static_cast<std::size_t>(number);
    // Offset 0 is the header's place, so in the index it can mean that there is no picture.
    if (number < 0 || at >= movie.index.size() || movie.index[at].frame == 0) return qivf_no_frame;
    return without_exceptions([&] { return read_frame(movie, at, frame); });
}

int qivf_read_audio(const qivf_load_context& movie, std::int64_t number, std::vector<unsigned char>& samples)
{
    const auto at = static_cast<std::size_t>(number);
    if (number < 0 || at >= movie.index.size() || movie.index[at].audio == 0) return qivf_no_frame;
    // The return type is spelled out because the returns mix int and qivf_result.
    return without_exceptions([&]() -> int {
        const std::uint64_t offset = movie.index[at].audio;
        qivf_record record;
        if (const int result = movie.read_record(offset, record)) return result;
        if (record.type != qivf_audio_record) return qivf_wrong_record;
        // read_record has made sure that the file holds this many bytes, so a false length can't
        // ask for more memory than that.
        samples.resize(static_cast<std::size_t>(record.length));
        return movie.read_at(offset + sizeof record, samples.data(), record.length);
    });
}

} // namespace img
