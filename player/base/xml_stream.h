#pragma once

#include <cstdint>
#include <istream>
#include <ostream>
#include <string>
#include <string_view>

// Records as nested XML elements, one on a line: <m> a map, <q> a sequence, <r> a record, <f> a field. The
// order alone decides what a value means; names are for people who look into the file. Problems of the C++
// stream itself are the caller's to detect.
namespace io {

class xml_stream_writer
{
  public:
    explicit xml_stream_writer(std::ostream& target) : target_(target) {}

    void write_header();
    void write_footer();

    // An empty name makes an element without one. Names are written as they are and need no escaping.
    void begin_map(std::int32_t count, std::string_view name = {});
    void end_map() { end_element("m"); }
    void begin_sequence(std::int32_t count, std::string_view name = {});
    void end_sequence() { end_element("q"); }
    void begin_record(std::int32_t version, std::string_view name = {});
    void begin_plain_record(std::string_view name = {});
    void end_record() { end_element("r"); }

    void write_field(std::string_view text, std::string_view name = {});
    void write_wide_field(std::u16string_view text, std::string_view name = {});
    // For callers that compose a line of their own.
    std::ostream& indent_stream();

  private:
    void begin_element(std::string_view opening, std::string_view name);
    void end_element(std::string_view element);

    std::ostream& target_;
    std::int32_t indent_ = 0;
};

// What doesn't fit throws io::invalid_format, which tells the element that was expected.
class xml_stream_reader
{
  public:
    // `name` stands in every exception: a path, as a rule.
    xml_stream_reader(std::istream& source, std::string name) : source_(source), name_(std::move(name)) {}

    void read_header();
    void read_footer() { expect_tag("/stream"); }

    std::int32_t begin_map() { return read_size(version_ < 4 ? "q" : "m"); }
    void end_map() { expect_tag(version_ < 4 ? "/q" : "/m"); }
    std::int32_t begin_sequence() { return read_size("q"); }
    void end_sequence() { expect_tag("/q"); }
    // The record's version; below 0 for streams from before version 4, as in binary archives.
    std::int32_t begin_record();
    void begin_plain_record() { expect_tag("r"); }
    void end_record() { expect_tag("/r"); }

    void read_field(std::string& text);
    void read_wide_field(std::u16string& text);

    // The text up to the next element.
    void read_text(std::string& text);
    // The next tag has to begin with this; the rest of it doesn't matter.
    void expect_tag(std::string_view beginning);

  private:
    [[noreturn]] void fail(const std::string& expected) const;
    std::string read_tag();
    std::int32_t read_attribute(std::string_view element, std::string_view attribute);
    std::int32_t read_size(std::string_view element);

    std::istream& source_;
    std::string name_;
    std::int32_t version_ = 4;
    std::string next_tag_; // was read already, or is what <f/> leaves to be read
};

} // namespace io
