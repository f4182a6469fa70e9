#pragma once

#include "player/base/archive.h"
#include "player/base/geometry.h"
#include "player/document/record.h"
#include "player/image/color.h"
#include "player/image/image_record.h"
#include "player/media/shared_image.h"
#include "player/media/track_info.h"
#include "player/movies/wave_record.h"

#include <array>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

// Stores records in a packed archive: values without names.
class archive_sink
{
  public:
    // Packed files hold pictures and sound, too, that layers have from no other file.
    static constexpr bool holds_media = true;

    explicit archive_sink(io::binary_archive_writer& archive) : archive_(archive) {}

    template <class T>
    void operator()(const char*, const T& value)
    {
        put(value);
    }

  private:
    void put(bool value) { archive_.write_bool(value); }
    void put(std::int16_t value) { archive_.write_u16(static_cast<std::uint16_t>(value)); }
    void put(std::uint16_t value) { archive_.write_u16(value); }
    void put(std::int32_t value) { archive_.write_u32(static_cast<std::uint32_t>(value)); }
    void put(std::uint32_t value) { archive_.write_u32(value); }
    void put(double value) { archive_.write_double(value); }
    void put(const std::string& text) { archive_.write_string(text); }
    void put(const img::image& image) { img::write_image_record(archive_, image); }
    void put(const track_info::size& size)
    {
        put(size.width);
        put(size.height);
    }
    void put(const std::u16string& text)
    {
        archive_.write_sequence_size(static_cast<std::int64_t>(text.size()));
        for (const char16_t unit : text)
            archive_.write_wchar(unit);
    }
    void put(lib::color color)
    {
        archive_.write_type_version(typeid(lib::color), 0);
        const std::uint8_t bytes[4] = {color.alpha, color.red, color.green, color.blue};
        archive_.write_bytes(bytes, 4);
    }
    void put(const std::shared_ptr<wave_context>& clip)
    {
        if (clip)
            write_wave_record(archive_, *clip);
        else
            write_wave_record(archive_, wave_format(), {});
    }
    void put(const std::shared_ptr<shmem_context>& block)
    {
        if (block)
            write_shared_image_record(archive_, *block);
        else
            archive_.write_sequence_size(0);
    }
    void put(const std::vector<std::uint16_t>& values)
    {
        archive_.write_sequence_size(static_cast<std::int64_t>(values.size()));
        archive_.write_u16_array(values.data(), static_cast<std::int64_t>(values.size()));
    }

    template <class T>
    requires std::is_enum_v<T>
    void put(T value) { put(static_cast<std::int32_t>(value)); }
    template <class T>
    void put(const math::point2<T>& point)
    {
        put(point.x);
        put(point.y);
    }
    template <class First, class Second>
    void put(const std::pair<First, Second>& pair)
    {
        put(pair.first);
        put(pair.second);
    }
    template <class T>
    void put(const lib::shared_value<T>& value)
    {
        put(*value);
    }
    template <class T>
    void put(const std::vector<T>& list)
    {
        put_list(list);
    }
    template <class T>
    void put(const std::set<T>& list)
    {
        put_list(list);
    }
    template <class T, std::size_t n>
    void put(const std::array<T, n>& list)
    {
        put_list(list);
    }
    template <class Key, class T>
    void put(const std::map<Key, T>& map)
    {
        archive_.write_sequence_size(static_cast<std::int64_t>(map.size()));
        for (const auto& [key, value] : map) {
            put(key);
            put(value);
        }
    }
    template <has_record T>
    void put(const T& value)
    {
        archive_.write_type_version(typeid(T), record<T>::version);
        record<T>::write(*this, value);
    }

    template <class List>
    void put_list(const List& list)
    {
        archive_.write_sequence_size(static_cast<std::int64_t>(list.size()));
        for (const auto& value : list)
            put(value);
    }

    io::binary_archive_writer& archive_;
};
