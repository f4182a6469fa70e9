/*
 * Writes images to a binary archive field by field and reads them back in the same order, so a
 * change to one side needs its match on the other. Reading begins with the version, which decides
 * what follows the planes. The size is checked before planes and row spans are read, because both
 * are measured against it. The helpers throw as soon as a count, plane size, depth or origin does
 * not fit. A map is a count followed by pairs of name and record.
 */
#include "player/image/image_record.h"

#include <algorithm>

namespace img {

namespace {

constexpr std::int32_t image_version = 3;
constexpr std::int32_t plane_count = 8;
// Far outside of any picture, and yet sums of origins and sizes stay within 32 bits.
constexpr std::int32_t farthest_origin = 1 << 29;

// Signed fields travel as the same 32 bits and are cast back on reading: -1 is stored as
// 0xffffffff.
void write_timecode(io::binary_archive_writer& archive, const img::timecode& time)
{
    archive.write_type_version(typeid(img::timecode), 0);
    archive.write_u32(time.time);
    archive.write_u32(time.user_bits);
    archive.write_u32(static_cast<std::uint32_t>(time.subframe));
    archive.write_u32(static_cast<std::uint32_t>(time.subframes));
}

void read_timecode(io::binary_archive_reader& archive, img::timecode& time)
{
    archive.read_type_version(typeid(img::timecode), 0);
    time.time = archive.read_u32();
    time.user_bits = archive.read_u32();
    time.subframe = static_cast<std::int32_t>(archive.read_u32());
    time.subframes = static_cast<std::int32_t>(archive.read_u32());
}

// The keycode and, in the same record, the frame rate.
template <class Image>
auto keycode_fields(Image& image)
{
    // Writer and reader both walk this list of pointers, so its order is the order in the archive
    // and must not change.
    auto& code = image.keycode;
    return std::array{&code.film_mfc_code,   &code.film_type,   &code.prefix,
                      &code.count,           &code.perf_offset, &code.perfs_per_frame,
                      &code.perfs_per_count, &image.rate_num,   &image.rate_den};
}

// The fixed arrays are read by eight whatever the count says, so another count would leave the
// archive at the wrong place.
void expect_eight(io::binary_archive_reader& archive)
{
    if (archive.read_sequence_size() != plane_count) throw io::invalid_array_size("(reader)");
}

void require(bool good, const char* fault)
{
    if (!good) throw io::invalid_format("(reader)", fault);
}

bool is_stored_depth(int bits)
{
    return bits == 8 || bits == 16 || bits == 32;
}

void check_size(const img::image& image)
{
    // An empty image is let through here because checked_image_size gives 0 both for no pixels and
    // for too many.
    const bool empty = image.width == 0 || image.height == 0;
    require(image.width >= 0 && image.height >= 0, "Invalid image size");
    // Four bytes are the most that is_stored_depth allows for a value, so each named plane stays
    // within the limit too.
    require(empty || img::checked_image_size(image.width, image.height, 4) > 0, "Invalid image size");
    for (const int origin : {image.attributes[0], image.attributes[1]})
        require(origin >= -farthest_origin && origin <= farthest_origin, "Invalid image origin");
}

void read_planes(io::binary_archive_reader& archive, img::image& image)
{
    expect_eight(archive);
    for (int i = 0; i < plane_count; ++i) {
        const std::int32_t size = archive.read_sequence_size();
        if (image.names[i]) {
            require(is_stored_depth(image.bits[i]), "Invalid bit depth");
            // Compared before any pixel is read: 3 x 2 pixels of 16 bits need 12 bytes.
            require(static_cast<std::size_t>(size) == image.pixel_count() * image.bytes_per_value(i),
                    "Plane and image differ in size");
        }
        archive.read_array(image.planes[i], size);
        // A plane without a name must be read all the same, to bring the archive to the next one,
        // but its bytes are dropped.
        if (!image.names[i]) image.planes[i].clear();
    }
}

void read_spans(io::binary_archive_reader& archive, img::image& image)
{
    expect_eight(archive);
    for (auto& spans : image.spans) {
        const std::int32_t count = archive.read_sequence_size();
        require(count == 0 || count == image.height, "Invalid row spans");
        archive.read_array(spans, count);
        for (img::span& span : spans) {
            // The end is held against the corrected begin, so begin <= end <= width: with a width
            // of 3, {5, 1} becomes {3, 3}. Clamping needs a width of at least 0, which check_size
            // has made sure of.
            span.begin = std::clamp(span.begin, 0, image.width);
            span.end = std::clamp(span.end, span.begin, image.width);
        }
    }
}

} // namespace

void write_image_record(io::binary_archive_writer& archive, const img::image& image)
{
    // The count is of elements, not bytes, and the elements follow as they lie in memory.
    const auto write_sequence = [&](const auto& values) {
        const auto count = static_cast<std::int64_t>(values.size());
        archive.write_sequence_size(count);
        archive.write_bytes(values.data(), count * static_cast<std::int64_t>(sizeof(*values.data())));
    };
    archive.write_type_version(typeid(img::image), image_version);
    write_sequence(image.names);
    write_sequence(image.bits);
    archive.write_u32(static_cast<std::uint32_t>(image.width));
    archive.write_u32(static_cast<std::uint32_t>(image.height));
    write_sequence(image.attributes);
    archive.write_sequence_size(plane_count);
    for (const auto& plane : image.planes)
        write_sequence(plane);
    archive.write_sequence_size(plane_count);
    for (const auto& spans : image.spans)
        write_sequence(spans);
    archive.write_string(image.source_path);
    archive.write_u32(static_cast<std::uint32_t>(image.file_time));
    archive.write_u32(static_cast<std::uint32_t>(image.frame));
    write_timecode(archive, image.timecode);
    write_timecode(archive, image.timecode2);
    archive.write_type_version(typeid(img::keycode), 0);
    for (const std::int32_t* field : keycode_fields(image))
        archive.write_u32(static_cast<std::uint32_t>(*field));
    archive.write_string_map(image.metadata);
}

void write_image_map(io::binary_archive_writer& archive, const std::map<std::string, img::image>& map)
{
    archive.write_sequence_size(static_cast<std::int64_t>(map.size()));
    for (const auto& [name, image] : map) {
        archive.write_string(name);
        write_image_record(archive, image);
    }
}

void read_image(io::binary_archive_reader& archive, img::image& image)
{
    // The number can lie below zero, as for an archive with a header in the tests, hence the
    // limits of -3 and -1 below.
    const std::int32_t version = archive.read_type_version(typeid(img::image), image_version);
    expect_eight(archive);
    archive.read_bytes(image.names.data(), plane_count);
    expect_eight(archive);
    archive.read_bytes(image.bits.data(), plane_count);
    image.width = static_cast<std::int32_t>(archive.read_u32());
    image.height = static_cast<std::int32_t>(archive.read_u32());
    expect_eight(archive);
    archive.read_bytes(image.attributes.data(), sizeof image.attributes);
    check_size(image);
    read_planes(archive, image);
    if (version >= -3) {
        read_spans(archive, image);
        archive.read_string(image.source_path);
    }
    if (version >= -1) image.file_time = static_cast<std::int32_t>(archive.read_u32());
    if (version >= 1) image.frame = static_cast<std::int32_t>(archive.read_u32());
    // Version 1 holds timecode and keycode as text; from version 2 on they are numbers, with a
    // second timecode and the frame rate.
    if (version == 1) {
        std::string text;
        archive.read_string(text);
        image.timecode = img::parse_timecode(text);
        archive.read_string(text);
        image.keycode = img::parse_keycode(text);
    }
    if (version >= 2) {
        read_timecode(archive, image.timecode);
        read_timecode(archive, image.timecode2);
        archive.read_type_version(typeid(img::keycode), 0);
        for (std::int32_t* field : keycode_fields(image))
            *field = static_cast<std::int32_t>(archive.read_u32());
    }
    if (version >= 3) archive.read_string_map(image.metadata);
}

void read_image_map(io::binary_archive_reader& archive, std::map<std::string, img::image>& map)
{
    const std::int32_t count = archive.read_sequence_size();
    // A count that cannot be read throws before this and leaves the old map whole; a later failure
    // leaves the images read so far.
    map.clear();
    for (std::int32_t i = 0; i < count; ++i) {
        std::string name;
        archive.read_string(name);
        // A later image of the same name starts anew.
        read_image(archive, map[name] = img::image());
    }
}

} // namespace img
