#include "player/base/xml_stream.h"

#include "player/base/exceptions.h"

#include <gtest/gtest.h>
#include <sstream>

namespace {

TEST(xml_stream, writes_this_text_and_reads_it_back)
{
    std::stringstream file;
    io::xml_stream_writer out(file);
    out.write_header();
    out.begin_record(2, "a");
    out.write_field("c d", "b");
    out.begin_map(1);
    out.write_wide_field(u"<\u00E9>");
    out.end_map();
    out.begin_sequence(1234567, "q");
    out.end_sequence();
    out.begin_plain_record();
    out.write_field("");
    out.end_record();
    out.end_record();
    out.write_footer();
    EXPECT_EQ(file.str(), R"(<?xml version="1.0" encoding="utf-8" standalone="yes"?>

<stream version="4">

<r v="2" name="a">
  <f name="b">c&#32;d</f>
  <m size="1">
    <f>&lt;é&gt;</f>
  </m>
  <q size="1234567" name="q">
  </q>
  <r>
    <f></f>
  </r>
</r>

</stream>
)");

    file.str("\xEF\xBB\xBF" + file.str());
    file.exceptions(std::ios::failbit | std::ios::badbit);
    io::xml_stream_reader in(file, "test");
    std::string text;
    std::u16string wide;
    in.read_header();
    EXPECT_EQ(in.begin_record(), 2);
    in.read_field(text);
    EXPECT_EQ(text, "c d");
    EXPECT_EQ(in.begin_map(), 1);
    in.read_wide_field(wide);
    EXPECT_EQ(wide, u"<\u00E9>");
    in.end_map();
    EXPECT_EQ(in.begin_sequence(), 1234567);
    in.end_sequence();
    in.begin_plain_record();
    in.read_field(text);
    EXPECT_EQ(text, "");
    in.end_record();
    in.end_record();
    in.read_footer();
}

TEST(xml_stream, older_streams_have_sequences_for_maps_and_records_without_versions)
{
    std::istringstream file("<?xml?><stream version=\"3\"><q size=\"2\"></q>\r\n<r name=\"x\"></r>");
    io::xml_stream_reader in(file, "test");
    in.read_header();
    EXPECT_EQ(in.begin_map(), 2);
    in.end_map();
    EXPECT_EQ(in.begin_record(), -1);
    in.end_record();
}

TEST(xml_stream, reads_empty_elements_as_editors_write_them)
{
    std::istringstream file("<r><f name=\"a\"/><q size=\"0\" /><f>b</f></r>");
    io::xml_stream_reader in(file, "test");
    std::string text = "old";
    in.begin_plain_record();
    in.read_field(text);
    EXPECT_EQ(text, "");
    EXPECT_EQ(in.begin_sequence(), 0);
    in.end_sequence();
    in.read_field(text);
    EXPECT_EQ(text, "b");
    in.end_record();
}

template <class Read>
std::string complaint(const char* text, Read read)
{
    std::istringstream file(text);
    io::xml_stream_reader in(file, "shot.xml");
    try {
        read(in);
    } catch (const io::invalid_format& e) {
        return std::string(e.name()) + ": " + e.message();
    }
    return "none";
}

TEST(xml_stream, says_what_it_expected)
{
    using reader = io::xml_stream_reader;
    EXPECT_EQ(complaint("<m>", [](reader& in) { in.begin_map(); }),
              "shot.xml: '<m size=\"(value)\">' expected.");
    EXPECT_EQ(complaint("<r name=\"x\" v=\"5\">", [](reader& in) { EXPECT_EQ(in.begin_record(), 5); }),
              "none");
    EXPECT_EQ(complaint("</r>", [](reader& in) { in.read_footer(); }), "shot.xml: '</stream>' expected.");
    EXPECT_EQ(complaint("x", [](reader& in) { in.read_footer(); }), "shot.xml: '<' expected.");
    EXPECT_EQ(complaint("", [](reader& in) { in.read_header(); }), "shot.xml: '<' expected.");
    EXPECT_EQ(complaint("<q size=\"-3\">", [](reader& in) { in.begin_sequence(); }),
              "shot.xml: Negative sequence size");
}

} // namespace
