#pragma once

#include "player/base/packer.h"
#include "player/base/streams.h"
#include "player/document/archive_sink.h"
#include "player/persistence/source.h"
#include "player/persistence/xml_sink.h"

#include <sstream>
#include <string>

// The two encodings of all files in this folder. What stands in them comes from a function that takes any
// sink, or any source.

bool is_xml_file_name(const std::string& path);

// Reads a packed file, and ends with std::bad_alloc before a small file that unpacks to a huge one takes all
// of the machine's memory.
class careful_reader : public io::binary_reader
{
  public:
    explicit careful_reader(io::binary_reader& packed) : unpacked_(packed), buffered_(unpacked_) {}

    std::int64_t read(void* buffer, std::int64_t count) override;
    const char* name() const override { return unpacked_.name(); }
    void check_end() { unpacked_.check_end(); }

  private:
    io::unpacker unpacked_;
    io::buffered_reader buffered_;
    std::int64_t since_check_ = 0;
    std::int64_t small_values_ = 0; // in bytes
};

std::string read_whole_file(const std::string& path);

template <class Write>
void write_packed(io::binary_writer& to, const Write& write)
{
    io::packer packed(to);
    io::buffered_writer buffered(packed);
    io::binary_archive_writer archive(buffered);
    archive.write_header();
    archive_sink sink(archive);
    write(sink);
    buffered.flush();
}

template <class Read>
void read_packed(io::binary_reader& from, const Read& read)
{
    careful_reader unpacked(from);
    io::binary_archive_reader archive(unpacked);
    archive.read_header();
    archive_source source(archive);
    read(source);
    unpacked.check_end();
}

// The file is replaced whole or, after an error, stays as it was.
template <class Write>
void write_stream(const std::string& path, const Write& write)
{
    io::file_replacement file(path);
    if (is_xml_file_name(path)) {
        std::ostringstream text;
        io::xml_stream_writer stream(text);
        stream.write_header();
        xml_sink sink(stream);
        write(sink);
        stream.write_footer();
        const std::string all = std::move(text).str();
        file.write(all.data(), std::ssize(all));
    } else {
        write_packed(file, write);
    }
    file.commit();
}

template <class Read>
void read_stream(const std::string& path, const Read& read)
{
    if (is_xml_file_name(path)) {
        std::istringstream text(read_whole_file(path));
        text.exceptions(std::ios::failbit | std::ios::badbit);
        io::xml_stream_reader stream(text, path);
        try {
            stream.read_header();
            xml_source source(stream);
            read(source);
            stream.read_footer();
        } catch (const std::ios::failure&) {
            throw io::eof_error(path);
        }
    } else {
        io::file file(path, "rb");
        read_packed(file, read);
    }
}
