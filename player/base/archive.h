#pragma once

#include "player/base/streams.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <typeindex>
#include <typeinfo>

// The player's compact record format: little-endian values without padding. Files start with a header;
// messages to helper programs don't. Each type of record stores its version once, before its first record.
namespace io {

// Every write goes straight to the target.
class binary_archive_writer
{
  public:
    explicit binary_archive_writer(binary_writer& target) : target_(target) {}

    void write_header();
    // Before each record. A second version of one type throws std::logic_error.
    void write_type_version(const std::type_info& type, std::uint32_t version);

    void write_bool(bool value) { write_char(value ? 1 : 0); }
    void write_char(char value) { write_bytes(&value, 1); }
    void write_u16(std::uint16_t value) { write_bytes(&value, 2); }
    void write_u32(std::uint32_t value) { write_bytes(&value, 4); }
    void write_u64(std::uint64_t value) { write_bytes(&value, 8); }
    void write_double(double value) { write_u64(std::bit_cast<std::uint64_t>(value)); }
    void write_wchar(char16_t value) { write_u32(value); }

    void write_bytes(const void* data, std::int64_t count);
    void write_u16_array(const std::uint16_t* data, std::int64_t count) { write_bytes(data, count * 2); }
    void write_u32_array(const std::uint32_t* data, std::int64_t count) { write_bytes(data, count * 4); }

    // Comes before the elements of every container. Throws io::logic_error when the count needs over 31 bits.
    void write_sequence_size(std::int64_t count);
    void write_string(std::string_view text);
    void write_string_map(const std::map<std::string, std::string>& map);

  private:
    binary_writer& target_;
    std::map<std::type_index, std::uint32_t> type_versions_;
};

// Reads what the writer wrote, in this version or an older one. Too few bytes throw io::eof_error.
class binary_archive_reader
{
  public:
    explicit binary_archive_reader(binary_reader& source) : source_(source) {}

    void read_header();
    // Below 0 for archives from before version 4, which store no versions: -1 for version 3 and so on.
    std::int32_t read_type_version(const std::type_info& type);
    // The same where nobody could go on behind a record that is newer than this: throws io::invalid_version.
    std::int32_t read_type_version(const std::type_info& type, std::int32_t newest);

    bool read_bool() { return read_char() != 0; }
    char read_char() { return read_value<char>(); }
    std::uint16_t read_u16() { return read_value<std::uint16_t>(); }
    std::uint32_t read_u32() { return read_value<std::uint32_t>(); }
    std::uint64_t read_u64() { return read_value<std::uint64_t>(); }
    double read_double() { return read_value<double>(); }
    char16_t read_wchar();

    void read_bytes(void* buffer, std::int64_t count) { read_exactly(source_, buffer, count); }
    void read_u16_array(std::uint16_t* buffer, std::int64_t count) { read_bytes(buffer, count * 2); }
    void read_u32_array(std::uint32_t* buffer, std::int64_t count) { read_bytes(buffer, count * 4); }

    std::int32_t read_sequence_size();
    void read_string(std::string& text);
    void read_string_map(std::map<std::string, std::string>& map);

    // Gives `array` (a vector, a string, a plane) `count` elements from the archive. It grows while they
    // arrive, so that a false count ends at the end of the data and not in an allocation of gigabytes.
    template <class Array>
    void read_array(Array& array, std::int64_t count);

    const char* stream_name() const { return source_.name(); }

  private:
    template <class T>
    T read_value()
    {
        T value;
        read_bytes(&value, sizeof value);
        return value;
    }
    void expect_bytes(std::uint32_t tag);

    binary_reader& source_;
    std::uint32_t version_ = 4;
    std::map<std::type_index, std::int32_t> type_versions_;
};

inline void read_bytes(binary_archive_reader& reader, void* buffer, std::int64_t count)
{
    reader.read_bytes(buffer, count);
}

template <class Array>
void binary_archive_reader::read_array(Array& array, std::int64_t count)
{
    constexpr std::int64_t element = sizeof(*array.data());
    constexpr std::int64_t first_step = (std::int64_t{1} << 20) / element;
    array.resize(0);
    for (std::int64_t done = 0; done < count;) {
        const std::int64_t step = std::min(count - done, std::max(first_step, done));
        array.resize(static_cast<std::size_t>(done + step));
        read_bytes(array.data() + done, step * element);
        done += step;
    }
}

} // namespace io
