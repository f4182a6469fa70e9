#pragma once

#include "player/base/archive.h"
#include "player/base/geometry.h"
#include "player/base/shared_value.h"
#include "player/base/xml_stream.h"
#include "player/document/record.h"
#include "player/image/color.h"
#include "player/image/image_record.h"
#include "player/media/track_info.h"
#include "player/movies/wave_record.h"
#include "player/persistence/from_string.h"

#include <array>
#include <limits>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

// Where stored records are read from: the counterparts of archive_sink and xml_sink. A source fills the
// values given to it, one after another:
//
//   from(to.width, to.height, one_of(to.blend_type, img::blend_type::difference, img::blend_type::normal));
//   if (version >= 5) from(to.fpcs2);
//
// For each record there is a function read_fields(from, to, version). It knows all versions up to the newest;
// what an older one lacks stays as it is, or gets what that version meant.

// An enumeration as files hold it, from 0 to the last value that they may have. Other numbers become
// `otherwise`.
template <class T>
struct one_of {
    one_of(T& to, T last_value, T if_unknown) : value(to), last(last_value), otherwise(if_unknown) {}
    T& value;
    T last;
    T otherwise;
};

// How values are made of other values is the same everywhere. A source adds how it reads the simplest ones
// and finds its way around lists, maps and records.
template <class Source>
class source
{
  public:
    template <class... T>
    void operator()(T&&... values)
    {
        (self().get(values), ...);
    }
    // For what isn't in use any more.
    template <class... T>
    void skip()
    {
        (take<T>(), ...);
    }
    template <class T>
    T take()
    {
        T value{};
        self().get(value);
        return value;
    }

  protected:
    template <class T>
    void get(one_of<T>& field)
    {
        const int number = take<std::int32_t>();
        field.value =
            number >= 0 && number <= static_cast<int>(field.last) ? static_cast<T>(number) : field.otherwise;
    }
    template <class T>
    void get(lib::shared_value<T>& value)
    {
        value = take<T>();
    }
    void get(track_info::size& size)
    {
        const auto stored = take<math::point2<std::int32_t>>();
        size = {stored.x, stored.y};
    }
    template <class T>
    void get(math::point2<T>& point)
    {
        self().begin_plain_record();
        (*this)(point.x, point.y);
        self().end_record();
    }
    template <class First, class Second>
    void get(std::pair<First, Second>& pair)
    {
        self().begin_plain_record();
        (*this)(pair.first, pair.second);
        self().end_record();
    }
    // Lists grow while their elements arrive: a false count ends at the end of the data. What a list holds
    // already is read over.
    template <class T>
    void get(std::vector<T>& list)
    {
        const auto count = static_cast<std::size_t>(self().begin_sequence());
        for (std::size_t i = 0; i < count; i++) {
            if (i == list.size()) list.emplace_back();
            self().get(list[i]);
        }
        list.resize(count);
        self().end_sequence();
    }
    template <class T>
    void get(std::set<T>& list)
    {
        list.clear();
        for (int i = self().begin_sequence(); i > 0; i--)
            list.insert(take<T>());
        self().end_sequence();
    }
    template <class T, std::size_t n>
    void get(std::array<T, n>& list)
    {
        if (self().begin_sequence() != n) throw io::invalid_array_size("(reader)");
        for (T& value : list)
            self().get(value);
        self().end_sequence();
    }
    template <class Key, class T>
    void get(std::map<Key, T>& map)
    {
        map.clear();
        for (int i = self().begin_map(); i > 0; i--) {
            self().begin_plain_record();
            T& value = map.insert_or_assign(take<Key>(), T()).first->second;
            self().get(value); // where it is to stay: a damaged file leaves what was read before
            self().end_record();
        }
        self().end_map();
    }
    template <has_record T>
    void get(T& value)
    {
        read_fields(self(), value, self().template begin_record<T>());
        self().end_record();
    }

  private:
    Source& self() { return static_cast<Source&>(*this); }
};

class archive_source : public source<archive_source>
{
  public:
    static constexpr bool holds_media = true;

    explicit archive_source(io::binary_archive_reader& archive) : archive_(archive) {}

    // The file's own record. It comes last, so that fields of a newer version do no harm.
    template <has_record T>
    void read_root(T& value)
    {
        read_fields(*this, value, archive_.read_type_version(typeid(T)));
    }

  private:
    friend class source<archive_source>;
    using source::get;

    void get(bool& value) { value = archive_.read_bool(); }
    void get(std::uint8_t& value) { value = static_cast<std::uint8_t>(archive_.read_char()); }
    void get(std::int16_t& value) { value = static_cast<std::int16_t>(archive_.read_u16()); }
    void get(std::int32_t& value) { value = static_cast<std::int32_t>(archive_.read_u32()); }
    void get(std::uint32_t& value) { value = archive_.read_u32(); }
    void get(double& value) { value = archive_.read_double(); }
    void get(std::string& text) { archive_.read_string(text); }
    void get(img::image& image) { img::read_image(archive_, image); }
    void get(std::u16string& text)
    {
        text.clear();
        for (int i = archive_.read_sequence_size(); i > 0; i--)
            text += archive_.read_wchar();
    }
    void get(lib::color& color)
    {
        archive_.read_type_version(typeid(lib::color), 0);
        (*this)(color.alpha, color.red, color.green, color.blue);
    }
    void get(std::shared_ptr<wave_context>& clip) { clip = read_wave_record(archive_); }
    // Numbers in one run.
    template <class T>
    requires std::is_arithmetic_v<T>
    void get(std::vector<T>& values) { archive_.read_array(values, archive_.read_sequence_size()); }

    template <class T>
    int begin_record()
    {
        return archive_.read_type_version(typeid(T), record<T>::version);
    }
    void begin_plain_record() {}
    void end_record() {}
    int begin_sequence() { return archive_.read_sequence_size(); }
    void end_sequence() {}
    int begin_map() { return archive_.read_sequence_size(); }
    void end_map() {}

    io::binary_archive_reader& archive_;
};

class xml_source : public source<xml_source>
{
  public:
    static constexpr bool holds_media = false;

    explicit xml_source(io::xml_stream_reader& stream) : stream_(stream) {}

    template <has_record T>
    void read_root(T& value)
    {
        get(value);
    }

  private:
    friend class source<xml_source>;
    using source::get;

    std::string read_text()
    {
        std::string text;
        stream_.read_field(text);
        return text;
    }
    void get(std::string& text) { stream_.read_field(text); }
    void get(std::u16string& text) { stream_.read_wide_field(text); }
    void get(std::uint8_t& value)
    {
        const auto number = lib::from_string<unsigned>(read_text());
        if (number > std::numeric_limits<std::uint8_t>::max()) throw lib::from_string_failed();
        value = static_cast<std::uint8_t>(number);
    }
    template <class T>
    requires std::is_arithmetic_v<T>
    void get(T& value) { value = lib::from_string<T>(read_text()); }
    void get(lib::color& color)
    {
        stream_.begin_record();
        (*this)(color.alpha, color.red, color.green, color.blue);
        stream_.end_record();
    }

    template <class T>
    int begin_record()
    {
        return stream_.begin_record();
    }
    void begin_plain_record() { stream_.begin_plain_record(); }
    void end_record() { stream_.end_record(); }
    int begin_sequence() { return stream_.begin_sequence(); }
    void end_sequence() { stream_.end_sequence(); }
    int begin_map() { return stream_.begin_map(); }
    void end_map() { stream_.end_map(); }

    io::xml_stream_reader& stream_;
};
