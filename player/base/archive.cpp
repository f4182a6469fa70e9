/*
 * Writes and reads the tagged, versioned records of the archive. Strings and maps are built from a
 * sequence size, which carries a tag of its own, followed by the elements, so a reader that has
 * lost its place notices at the next sequence. Writer and reader each remember the types they have
 * met, and must name them in the same order.
 */
#include "player/base/archive.h"

#include <limits>
#include <stdexcept>

namespace io {

static_assert(std::endian::native == std::endian::little, "values are stored as they lie in memory");

namespace {

constexpr std::uint32_t archive_tag = 0x1A42534C;  // "LSB" and 0x1A
constexpr std::uint32_t sequence_tag = 0x1A5D6E5B; // "[n]" and 0x1A
constexpr std::uint32_t newest_version = 4;

} // namespace

void binary_archive_writer::write_header()
{
    write_u32(archive_tag);
    write_u32(newest_version);
}

void binary_archive_writer::write_type_version(const std::type_info& type, std::uint32_t version)
{
    // emplace() leaves a known type's entry alone, so only the first call for a type puts its
    // version into the archive.
    const auto [known, first] = type_versions_.emplace(type, version);
    if (first)
        write_u32(version);
    else if (known->second != version)
        throw std::logic_error("io::version_conflict");
}

void binary_archive_writer::write_bytes(const void* data, std::int64_t count)
{
    if (count > 0) target_.write(data, count);
}

void binary_archive_writer::write_sequence_size(std::int64_t count)
{
    // The reader takes the count as a signed number, so 2147483647 is the largest that comes back
    // unchanged.
    if (count < 0 || count > std::numeric_limits<std::int32_t>::max())
        throw logic_error(target_.name(), "Sequence too long");
    write_u32(sequence_tag);
    write_u32(static_cast<std::uint32_t>(count));
}

void binary_archive_writer::write_string(std::string_view text)
{
    const auto size = static_cast<std::int64_t>(text.size());
    write_sequence_size(size);
    write_bytes(text.data(), size);
}

void binary_archive_writer::write_string_map(const std::map<std::string, std::string>& map)
{
    write_sequence_size(static_cast<std::int64_t>(map.size()));
    for (const auto& [key, value] : map) {
        write_string(key);
        write_string(value);
    }
}

void binary_archive_reader::expect_bytes(std::uint32_t tag)
{
    if (read_u32() != tag) throw invalid_signature(stream_name());
}

void binary_archive_reader::read_header()
{
    expect_bytes(archive_tag);
    version_ = read_u32();
    if (version_ > newest_version) throw invalid_version(stream_name());
}

std::int32_t binary_archive_reader::read_type_version(const std::type_info& type)
{
    // Nothing is read here: version 3 gives -1 and version 0 gives -4, and the next byte still
    // belongs to the record.
    if (version_ < 4) return static_cast<std::int32_t>(version_) - 4;
    const auto known = type_versions_.find(type);
    if (known != type_versions_.end()) return known->second;
    const auto version = static_cast<std::int32_t>(read_u32());
    type_versions_.emplace(type, version);
    return version;
}

std::int32_t binary_archive_reader::read_type_version(const std::type_info& type, std::int32_t newest)
{
    const std::int32_t version = read_type_version(type);
    if (version > newest) throw invalid_version(stream_name(), "A newer version of the program made it");
    return version;
}

char16_t binary_archive_reader::read_wchar()
{
    // Version 0 stored two bytes for a character and later ones four, of which the lower two are
    // kept.
    return static_cast<char16_t>(version_ == 0 ? read_u16() : read_u32());
}

std::int32_t binary_archive_reader::read_sequence_size()
{
    expect_bytes(sequence_tag);
    // A stored 0xFFFFFFFF turns into -1 here and is refused before anything is allocated.
    const auto count = static_cast<std::int32_t>(read_u32());
    if (count < 0) throw invalid_count(stream_name());
    return count;
}

void binary_archive_reader::read_string(std::string& text)
{
    read_array(text, read_sequence_size());
}

void binary_archive_reader::read_string_map(std::map<std::string, std::string>& map)
{
    const std::int32_t count = read_sequence_size();
    map.clear();
    for (std::int32_t i = 0; i < count; ++i) {
        // The key has to be complete before map[key] makes its entry. When a key comes twice, the
        // later value stays.
        std::string key;
        read_string(key);
        read_string(map[key]);
    }
}

} // namespace io
