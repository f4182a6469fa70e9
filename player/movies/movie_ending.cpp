#include "player/movies/movie_ending.h"

#include "player/movies/movie_file.h"

#include <algorithm>
#include <cstdint>
#include <string>

namespace {

class bytes_of
{
  public:
    explicit bytes_of(const movie_file& file) : file_(file.file()) { file_.size(size); }

    std::string at(std::int64_t position, std::int64_t count) const
    {
        std::string bytes(static_cast<std::size_t>(count), 0);
        std::int64_t done = 0;
        if (position >= 0) file_.read_at(position, bytes.data(), count, done);
        bytes.resize(static_cast<std::size_t>(std::max<std::int64_t>(done, 0)));
        return bytes;
    }
    // 0 behind the end.
    std::uint64_t number(std::int64_t position, int count, bool little_endian = false) const
    {
        std::string bytes = at(position, count);
        if (std::ssize(bytes) < count) return 0;
        if (little_endian) std::ranges::reverse(bytes);
        std::uint64_t value = 0;
        for (const char c : bytes)
            value = value << 8 | static_cast<unsigned char>(c);
        return value;
    }
    bool reaches(std::uint64_t end) const { return end <= static_cast<std::uint64_t>(size); }

    std::int64_t size = 0;

  private:
    const platform::file& file_;
};

// MP4 and QuickTime: boxes, each with its length.
bool boxes_end_early(const bytes_of& file)
{
    for (std::int64_t at = 0; at < file.size;) {
        std::uint64_t length = file.number(at, 4);
        if (length == 1) length = file.number(at + 8, 8);
        if (length == 0) return false; // to the end of the file
        if (length < 8 || !file.reaches(static_cast<std::uint64_t>(at) + length)) return true;
        at += static_cast<std::int64_t>(length);
    }
    return false;
}

// Matroska's lengths have as many bytes as the first one has leading zeros, and one more. All ones: unknown.
bool segment_ends_early(const bytes_of& file)
{
    std::int64_t at = 4; // behind the first element's name
    for (int element = 0; element < 2; element++) {
        const std::uint64_t first = file.number(at, 1);
        if (first == 0) return false;
        const int count = __builtin_clz(static_cast<unsigned>(first)) - 23;
        const std::uint64_t all = (std::uint64_t{1} << 7 * count) - 1;
        const std::uint64_t length = file.number(at, count) & all;
        at += count;
        if (length == all) return false;
        if (!file.reaches(static_cast<std::uint64_t>(at) + length)) return true;
        at += static_cast<std::int64_t>(length) + 4;
    }
    return false;
}

bool avi_ends_early(const bytes_of& file)
{
    const std::uint64_t length = file.number(4, 4, true);
    return length < 0xFFFFFFF0 && !file.reaches(length + 8);
}

bool asf_ends_early(const bytes_of& file)
{
    constexpr std::string_view properties = "\xA1\xDC\xAB\x8C\x47\xA9\xCF\x11";
    const std::size_t at = file.at(0, 65536).find(properties);
    return at != std::string::npos && !file.reaches(file.number(static_cast<std::int64_t>(at) + 40, 8, true));
}

// Where the last part of an MXF file begins, as its first one says; 0 when that was written before it was
// known.
std::uint64_t mxf_footer(const bytes_of& file)
{
    constexpr std::string_view partition = "\x06\x0E\x2B\x34\x02\x05\x01\x01\x0D\x01\x02\x01\x01\x02";
    const std::size_t found = file.at(0, 65536 + 16).find(partition);
    if (found == std::string::npos) return 0;
    const auto at = static_cast<std::int64_t>(found) + 16;
    const std::uint64_t length = file.number(at, 1);
    const std::int64_t value = at + 1 + (length > 0x80 ? static_cast<std::int64_t>(length & 0x7F) : 0);
    const std::uint64_t footer = file.number(value + 24, 8);
    return footer ? footer + found : 0;
}

// Transport streams consist of packets, with or without something around them.
bool packets_end_early(const bytes_of& file)
{
    return file.size % 188 && file.size % 192 && file.size % 204;
}

// Flash video: each part is followed by its length, which its beginning has as well.
bool tag_ends_early(const bytes_of& file)
{
    const auto length = static_cast<std::int64_t>(file.number(file.size - 4, 4));
    return file.number(file.size - 4 - length + 1, 3) + 11 != static_cast<std::uint64_t>(length);
}

// What the last part that begins with these bytes has of itself. `length_of` gets its position.
template <class Length>
bool last_part_ends_early(const bytes_of& file, std::string_view beginning, Length length_of)
{
    const std::int64_t from = std::max<std::int64_t>(file.size - 131072, 0);
    const std::string ending = file.at(from, file.size - from);
    for (std::size_t at = ending.rfind(beginning); at != std::string::npos && at > 0;
         at = ending.rfind(beginning, at - 1)) {
        const std::int64_t begin = from + static_cast<std::int64_t>(at);
        if (const std::int64_t length = length_of(begin)) return begin + length > file.size;
    }
    return false;
}

// The last page of a whole file says that it is the last one.
bool ogg_ends_early(const bytes_of& file)
{
    constexpr unsigned last_page = 4;
    return last_part_ends_early(file, "OggS", [&](std::int64_t at) {
        if (!(file.number(at + 5, 1) & last_page)) return file.size;
        std::int64_t length = 27 + static_cast<std::int64_t>(file.number(at + 26, 1));
        for (const char segment : file.at(at + 27, length - 27))
            length += static_cast<unsigned char>(segment);
        return length;
    });
}

bool program_packet_ends_early(const bytes_of& file)
{
    constexpr std::string_view start("\0\0\1", 3);
    return last_part_ends_early(file, start, [&](std::int64_t at) -> std::int64_t {
        const std::uint64_t kind = file.number(at + 3, 1);
        const bool is_packet = kind >= 0xBB && kind < 0xF0; // others are parts of pictures
        return is_packet ? 6 + static_cast<std::int64_t>(file.number(at + 4, 2)) : 0;
    });
}

// At its end NUT has an index, whose length follows it.
bool lacks_nut_index(const bytes_of& file)
{
    const auto length = static_cast<std::int64_t>(file.number(file.size - 12, 8));
    return file.at(file.size - length, 2) != "NX";
}

// Uncompressed frames behind a line that describes them.
bool plain_frame_ends_early(const bytes_of& file, std::int64_t frame_bytes)
{
    const std::size_t first = file.at(0, 4096).find("\nFRAME");
    return first != std::string::npos && frame_bytes > 0 &&
           (file.size - static_cast<std::int64_t>(first) - 1) % frame_bytes != 0;
}

} // namespace

bool ends_early(const movie_file& movie, std::string_view format, std::int64_t frame_bytes)
{
    const bytes_of file(movie);
    const auto is = [&](std::string_view name) { return format.starts_with(name); };
    if (is("mov")) return boxes_end_early(file);
    if (is("matroska")) return segment_ends_early(file);
    if (is("avi")) return avi_ends_early(file);
    if (is("asf")) return asf_ends_early(file);
    if (is("mxf")) return !file.reaches(mxf_footer(file) + 1);
    if (is("mpegts")) return packets_end_early(file);
    if (is("flv")) return tag_ends_early(file);
    if (is("ogg")) return ogg_ends_early(file);
    if (format == "mpeg") return program_packet_ends_early(file);
    if (is("apng")) return file.at(file.size - 8, 4) != "IEND";
    if (is("nut")) return lacks_nut_index(file);
    if (is("yuv4mpeg")) return plain_frame_ends_early(file, frame_bytes);
    if (is("gif")) return file.at(file.size - 1, 1) != ";";
    if (is("dv")) return file.size % 120000 && file.size % 144000; // frames of a tape
    return is("swf") && file.at(0, 1) == "F" && !file.reaches(file.number(4, 4, true));
}

bool lacks_index(const movie_file& movie, std::string_view format)
{
    if (!format.starts_with("mxf")) return false;
    const bytes_of file(movie);
    if (const std::uint64_t footer = mxf_footer(file)) return !file.reaches(footer + 1);
    constexpr std::string_view last_pack = "\x06\x0E\x2B\x34\x02\x05\x01\x01\x0D\x01\x02\x01\x01\x11";
    const auto length = static_cast<std::int64_t>(file.number(file.size - 4, 4));
    return file.at(file.size - length, std::ssize(last_pack)) != last_pack;
}
