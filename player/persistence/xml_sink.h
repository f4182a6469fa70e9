#pragma once

#include "player/base/geometry.h"
#include "player/base/shared_value.h"
#include "player/base/xml_stream.h"
#include "player/document/record.h"
#include "player/image/color.h"
#include "player/media/track_info.h"

#include <array>
#include <charconv>
#include <map>
#include <set>
#include <string>
#include <type_traits>
#include <vector>

// Stores records as XML, for people who want to look into a composition or change it by hand. Pictures and
// sound have no place there.
class xml_sink
{
  public:
    static constexpr bool holds_media = false;

    explicit xml_sink(io::xml_stream_writer& stream) : stream_(stream) {}

    template <class T>
    void operator()(const std::string& name, const T& value)
    {
        put(name, value);
    }

  private:
    void put(const std::string& name, bool value) { stream_.write_field(value ? "1" : "0", name); }
    void put(const std::string& name, const std::string& text) { stream_.write_field(text, name); }
    void put(const std::string& name, const std::u16string& text) { stream_.write_wide_field(text, name); }
    void put(const std::string& name, double value)
    {
        char digits[32];
        const auto end =
            std::to_chars(digits, digits + sizeof digits, value, std::chars_format::general, 6).ptr;
        stream_.write_field({digits, end}, name);
    }
    void put(const std::string& name, const track_info::size& size)
    {
        put(name, math::point2<std::int32_t>{size.width, size.height});
    }
    void put(const std::string& name, lib::color color)
    {
        stream_.begin_record(0, name);
        put("a", color.alpha);
        put("r", color.red);
        put("g", color.green);
        put("b", color.blue);
        stream_.end_record();
    }

    template <class T>
    requires std::is_integral_v<T>
    void put(const std::string& name, T value) { stream_.write_field(std::to_string(value), name); }
    template <class T>
    requires std::is_enum_v<T>
    void put(const std::string& name, T value) { put(name, static_cast<std::int32_t>(value)); }
    template <class T>
    void put(const std::string& name, const math::point2<T>& point)
    {
        stream_.begin_plain_record(name);
        put("x", point.x);
        put("y", point.y);
        stream_.end_record();
    }
    template <class First, class Second>
    void put(const std::string& name, const std::pair<First, Second>& pair)
    {
        stream_.begin_plain_record(name);
        put("first", pair.first);
        put("second", pair.second);
        stream_.end_record();
    }
    template <class T>
    void put(const std::string& name, const lib::shared_value<T>& value)
    {
        put(name, *value);
    }
    template <class T>
    void put(const std::string& name, const std::vector<T>& list)
    {
        put_list(name, list);
    }
    template <class T>
    void put(const std::string& name, const std::set<T>& list)
    {
        put_list(name, list);
    }
    template <class T, std::size_t n>
    void put(const std::string& name, const std::array<T, n>& list)
    {
        put_list(name, list);
    }
    template <class Key, class T>
    void put(const std::string& name, const std::map<Key, T>& map)
    {
        stream_.begin_map(static_cast<std::int32_t>(map.size()), name);
        std::int32_t index = 0;
        for (const auto& [key, value] : map) {
            stream_.begin_plain_record(element_name(index++));
            put("key", key);
            put("value", value);
            stream_.end_record();
        }
        stream_.end_map();
    }
    template <has_record T>
    void put(const std::string& name, const T& value)
    {
        stream_.begin_record(record<T>::version, name);
        record<T>::write(*this, value);
        stream_.end_record();
    }

    template <class List>
    void put_list(const std::string& name, const List& list)
    {
        stream_.begin_sequence(static_cast<std::int32_t>(list.size()), name);
        std::int32_t index = 0;
        for (const auto& value : list)
            put(element_name(index++), value);
        stream_.end_sequence();
    }
    static std::string element_name(std::int32_t index) { return "[" + std::to_string(index) + "]"; }

    io::xml_stream_writer& stream_;
};
