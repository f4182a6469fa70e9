#include "player/base/xml_stream.h"

#include "player/base/exceptions.h"
#include "player/base/text.h"

#include <charconv>
#include <utility>

namespace io {

void xml_stream_writer::write_header()
{
    target_ << "<?xml version=\"1.0\" encoding=\"utf-8\" standalone=\"yes\"?>\n\n<stream version=\"4\">\n\n";
}

void xml_stream_writer::write_footer()
{
    target_ << "\n</stream>\n";
}

std::ostream& xml_stream_writer::indent_stream()
{
    return target_ << std::string(static_cast<std::size_t>(indent_), ' ');
}

void xml_stream_writer::begin_element(std::string_view opening, std::string_view name)
{
    indent_stream() << '<' << opening;
    if (!name.empty()) target_ << " name=\"" << name << '"';
    target_ << ">\n";
    indent_ += 2;
}

void xml_stream_writer::end_element(std::string_view element)
{
    indent_ -= 2;
    indent_stream() << "</" << element << ">\n";
}

namespace {

// A number here never takes the separators that a stream's locale may ask for.
std::string with_attribute(std::string_view opening, std::int32_t value)
{
    return std::string(opening) + "=\"" + std::to_string(value) + '"';
}

} // namespace

void xml_stream_writer::begin_map(std::int32_t count, std::string_view name)
{
    begin_element(with_attribute("m size", count), name);
}

void xml_stream_writer::begin_sequence(std::int32_t count, std::string_view name)
{
    begin_element(with_attribute("q size", count), name);
}

void xml_stream_writer::begin_record(std::int32_t version, std::string_view name)
{
    begin_element(with_attribute("r v", version), name);
}

void xml_stream_writer::begin_plain_record(std::string_view name)
{
    begin_element("r", name);
}

void xml_stream_writer::write_field(std::string_view text, std::string_view name)
{
    indent_stream() << "<f";
    if (!name.empty()) target_ << " name=\"" << name << '"';
    target_ << '>' << xml_escape(text) << "</f>\n";
}

void xml_stream_writer::write_wide_field(std::u16string_view text, std::string_view name)
{
    write_field(wide_to_utf8(text), name);
}

void xml_stream_reader::fail(const std::string& expected) const
{
    throw invalid_format(name_, "'" + expected + "' expected.");
}

std::string xml_stream_reader::read_tag()
{
    if (!next_tag_.empty()) return std::exchange(next_tag_, {});
    source_ >> std::ws;
    if (source_.get() != '<') fail("<");
    std::string tag;
    std::getline(source_, tag, '>');
    if (tag.ends_with('/')) next_tag_ = '/' + tag.substr(0, tag.find_first_of(" \t\r\n/"));
    return tag;
}

void xml_stream_reader::expect_tag(std::string_view beginning)
{
    if (!read_tag().starts_with(beginning)) fail('<' + std::string(beginning) + '>');
}

std::int32_t xml_stream_reader::read_attribute(std::string_view element, std::string_view attribute)
{
    const std::string tag = read_tag();
    const std::string opening = std::string(attribute) + "=\"";
    const std::size_t found = tag.find(opening);
    if (!tag.starts_with(element) || found == tag.npos)
        fail('<' + std::string(element) + ' ' + opening + "(value)\">");
    std::int32_t value = 0;
    std::from_chars(tag.data() + found + opening.size(), tag.data() + tag.size(), value);
    return value;
}

void xml_stream_reader::read_header()
{
    if (source_.peek() == 0xEF) {
        char mark[3] = {};
        source_.read(mark, 3);
        if (std::string_view(mark, 3) != "\xEF\xBB\xBF") fail("<");
    }
    std::string tag = read_tag();
    if (!tag.starts_with("?xml")) next_tag_ = std::move(tag); // scripts may leave the declaration out
    version_ = read_attribute("stream", "version");
}

std::int32_t xml_stream_reader::read_size(std::string_view element)
{
    const std::int32_t size = read_attribute(element, "size");
    if (size < 0) throw invalid_count(name_);
    return size;
}

std::int32_t xml_stream_reader::begin_record()
{
    if (version_ >= 4) return read_attribute("r", "v");
    expect_tag("r");
    return version_ - 4;
}

void xml_stream_reader::read_text(std::string& text)
{
    text.clear();
    if (!next_tag_.empty()) return;
    std::string escaped;
    std::getline(source_, escaped, '<');
    if (source_.good()) source_.unget();
    text = xml_unescape(escaped);
}

void xml_stream_reader::read_field(std::string& text)
{
    expect_tag("f");
    read_text(text);
    expect_tag("/f");
}

void xml_stream_reader::read_wide_field(std::u16string& text)
{
    std::string narrow;
    read_field(narrow);
    text = utf8_to_wide(narrow);
}

} // namespace io
