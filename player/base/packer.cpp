#include "player/base/packer.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <zlib.h>

namespace io {

namespace {

constexpr std::size_t buffer_size = 8192;
// zlib counts in 32 bits.
constexpr std::int64_t longest_piece = std::int64_t{1} << 30;

} // namespace

struct packer::stream {
    std::array<unsigned char, buffer_size> buffer;
    z_stream zlib{};
    binary_writer& target;

    explicit stream(binary_writer& to) : target(to)
    {
        if (deflateInit(&zlib, Z_DEFAULT_COMPRESSION) != Z_OK)
            throw compression_error(target.name(), zlib.msg);
    }
    ~stream()
    {
        try {
            finish();
        } catch (...) {
        }
        deflateEnd(&zlib);
    }

    int deflate_once(int mode)
    {
        zlib.next_out = buffer.data();
        zlib.avail_out = buffer_size;
        const int result = deflate(&zlib, mode);
        if (result < 0) throw compression_error(target.name(), zlib.msg);
        target.write(buffer.data(), static_cast<std::int64_t>(buffer_size - zlib.avail_out));
        return result;
    }

    void finish()
    {
        zlib.avail_in = 0;
        while (deflate_once(Z_FINISH) != Z_STREAM_END) {
        }
        target.flush();
    }
};

packer::packer(binary_writer& target) : stream_(std::make_shared<stream>(target)) {}

void packer::write(const void* buffer, std::int64_t count)
{
    const auto* from = static_cast<const unsigned char*>(buffer);
    z_stream& zlib = stream_->zlib;
    while (count > 0) {
        const std::int64_t piece = std::min(count, longest_piece);
        zlib.next_in = const_cast<unsigned char*>(from); // zlib only reads it
        zlib.avail_in = static_cast<uInt>(piece);
        do {
            stream_->deflate_once(Z_NO_FLUSH);
        } while (zlib.avail_in > 0);
        from += piece;
        count -= piece;
    }
}

void packer::flush()
{
    stream_->finish();
}

const char* packer::name() const
{
    return stream_->target.name();
}

struct unpacker::stream {
    std::array<unsigned char, buffer_size> buffer;
    z_stream zlib{};
    binary_reader& source;
    bool ended = false;

    explicit stream(binary_reader& from) : source(from)
    {
        if (inflateInit(&zlib) != Z_OK) throw decompression_error(source.name(), zlib.msg);
    }
    ~stream() { inflateEnd(&zlib); }

    // Short only at the end of the zlib stream.
    std::int64_t inflate_piece(unsigned char* to, std::int64_t count)
    {
        zlib.next_out = to;
        zlib.avail_out = static_cast<uInt>(count);
        while (zlib.avail_out > 0) {
            if (zlib.avail_in == 0) {
                const std::int64_t filled = source.read(buffer.data(), buffer_size);
                if (filled <= 0) throw eof_error(source.name());
                zlib.next_in = buffer.data();
                zlib.avail_in = static_cast<uInt>(filled);
            }
            const int result = inflate(&zlib, Z_NO_FLUSH);
            ended = result == Z_STREAM_END;
            if (ended) break;
            if (result != Z_OK) throw decompression_error(source.name(), zlib.msg);
        }
        return count - zlib.avail_out;
    }
};

unpacker::unpacker(binary_reader& source) : stream_(std::make_shared<stream>(source)) {}

std::int64_t unpacker::read(void* buffer, std::int64_t count)
{
    if (count <= 0) return buffer ? 0 : count;
    std::array<unsigned char, buffer_size> skipped;
    auto* to = static_cast<unsigned char*>(buffer);
    std::int64_t done = 0;
    while (done < count) {
        const std::int64_t piece =
            std::min(count - done, buffer ? longest_piece : static_cast<std::int64_t>(skipped.size()));
        const std::int64_t produced = stream_->inflate_piece(buffer ? to + done : skipped.data(), piece);
        done += produced;
        if (produced == piece) continue;
        if (!buffer) throw seek_error(stream_->source.name(), errno);
        break;
    }
    return done;
}

void unpacker::check_end()
{
    unsigned char beyond;
    if (!stream_->ended) stream_->inflate_piece(&beyond, 1);
}

const char* unpacker::name() const
{
    return stream_->source.name();
}

} // namespace io
