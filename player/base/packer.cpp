/*
 * Packs bytes into a zlib stream on their way to another writer, and unpacks such a stream from
 * another reader. The packer collects input in a batch, compresses its blocks in parallel and
 * writes them in their order, with one header before the first and one checksum after the last.
 * Flushing it ends the stream, and writing afterwards throws. The unpacker pulls compressed bytes
 * through a small buffer and inflates just as many as its caller asks for.
 */
#include "player/base/packer.h"

#include "player/base/parallel.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <span>
#include <vector>
#include <zlib.h>

namespace io {

namespace {

using bytes = std::vector<unsigned char>;
using byte_view = std::span<const unsigned char>;

// What is packed is cut into blocks, so that all threads can work on it; each still refers to the end of the
// one before it. The cuts don't depend on the number of threads, and so neither do the packed bytes.
constexpr std::size_t block_size = 128 * 1024;
// A batch of 4 megabytes, which limits how much input is held in memory.
constexpr std::size_t most_waiting = 32 * block_size;
// Deflate can't refer further back than this.
constexpr std::size_t window_size = 32 * 1024;

// Blocks are packed without a header, so the stream gets its own, once.
constexpr unsigned char zlib_header[] = {0x78, 0x9C};

// Packs one block by itself, with the bytes before it as a dictionary. It touches no shared state
// but its own `packed`, so blocks can be done at the same time.
void pack_block(byte_view before, byte_view block, bool last, bytes& packed, const char* name)
{
    // Negative window bits make zlib leave out header and checksum; otherwise the blocks couldn't
    // be joined to one stream.
    constexpr int without_header = -MAX_WBITS;
    constexpr int memory_level = 8;
    z_stream zlib{};
    int result = deflateInit2(&zlib, Z_DEFAULT_COMPRESSION, Z_DEFLATED, without_header, memory_level,
                              Z_DEFAULT_STRATEGY);
    if (result != Z_OK) throw compression_error(name, zlib.msg);
    if (!before.empty()) deflateSetDictionary(&zlib, before.data(), static_cast<uInt>(before.size()));

    // Room for the worst case and the flush mark, so that a single call of deflate is enough.
    constexpr std::size_t flush_bytes = 16;
    packed.resize(deflateBound(&zlib, static_cast<uLong>(block.size())) + flush_bytes);
    zlib.next_in = const_cast<unsigned char*>(block.data()); // zlib only reads it
    zlib.avail_in = static_cast<uInt>(block.size());
    zlib.next_out = packed.data();
    zlib.avail_out = static_cast<uInt>(packed.size());
    // A sync flush ends at a whole byte without marking the end of the stream, so the next block
    // can follow directly.
    result = deflate(&zlib, last ? Z_FINISH : Z_SYNC_FLUSH);
    packed.resize(packed.size() - zlib.avail_out);
    deflateEnd(&zlib);
    if (result != (last ? Z_STREAM_END : Z_OK)) throw compression_error(name, zError(result));
}

} // namespace

// `waiting` never holds more than the window and one batch; as soon as it is that full, it is
// packed.
struct packer::stream {
    binary_writer& target;
    bytes waiting;          // the end of what is packed, then what isn't
    std::size_t window = 0; // the length of the first part
    uLong checksum = adler32(0, nullptr, 0);
    bool begun = false;
    bool finished = false;

    explicit stream(binary_writer& to) : target(to) {}
    // A destructor must not throw, so errors are lost here. Who wants to hear of them calls
    // flush() first. The target has to be alive still.
    ~stream()
    {
        try {
            finish();
        } catch (...) {
        }
    }

    void write(byte_view data)
    {
        if (finished) throw compression_error(target.name(), zError(Z_STREAM_ERROR));
        while (!data.empty()) {
            // Tops up the batch exactly, so cuts don't depend on how the caller divides the data.
            const std::size_t part = std::min(data.size(), window + most_waiting - waiting.size());
            waiting.insert(waiting.end(), data.begin(), data.begin() + static_cast<std::ptrdiff_t>(part));
            data = data.subspan(part);
            if (waiting.size() == window + most_waiting) pack(false);
        }
    }

    // May be called again: then it only flushes the target.
    void finish()
    {
        if (!finished) {
            pack(true);
            finished = true;
            // The checksum goes out with its highest byte first, as zlib wants it.
            unsigned char trailer[4];
            for (int i = 0; i < 4; ++i)
                trailer[i] = static_cast<unsigned char>(checksum >> (24 - 8 * i));
            target.write(trailer, 4);
        }
        target.flush();
    }

  private:
    // Packs everything behind the window and keeps the end of it as the next window.
    void pack(bool last)
    {
        const byte_view all = waiting;
        const byte_view fresh = all.subspan(window);
        // The last block of a stream is marked, so there is one even when nothing is left.
        const std::size_t count = std::max<std::size_t>(1, (fresh.size() + block_size - 1) / block_size);
        // 300 KB make three blocks of 128, 128 and 44 KB. Each has its own place here, so the
        // order of writing doesn't depend on which is done first.
        std::vector<bytes> packed(count);
        const auto pack_blocks = [&](int begin, int end) {
            for (auto i = static_cast<std::size_t>(begin); i < static_cast<std::size_t>(end); ++i) {
                const std::size_t start = window + i * block_size;
                // Only the very first block of the stream has nothing before it; at the start of a
                // later batch the window serves.
                const std::size_t before = std::min(start, window_size);
                pack_block(all.subspan(start - before, before),
                           all.subspan(start, std::min(block_size, all.size() - start)),
                           last && i + 1 == count, packed[i], target.name());
            }
        };
        parallel_ranges(static_cast<int>(count), static_cast<std::int64_t>(fresh.size()), pack_blocks, 1);

        if (!begun) target.write(zlib_header, sizeof zlib_header);
        begun = true;
        for (const bytes& block : packed)
            target.write(block.data(), static_cast<std::int64_t>(block.size()));
        // Covers the unpacked bytes. `fresh` is a view into `waiting`, so this must come before
        // the erasing below.
        checksum = adler32_z(checksum, fresh.data(), fresh.size());
        window = std::min(waiting.size(), window_size);
        waiting.erase(waiting.begin(), waiting.end() - static_cast<std::ptrdiff_t>(window));
    }
};

packer::packer(binary_writer& target) : stream_(std::make_shared<stream>(target)) {}

void packer::write(const void* buffer, std::int64_t count)
{
    if (count > 0)
        stream_->write({static_cast<const unsigned char*>(buffer), static_cast<std::size_t>(count)});
}

// Ends the stream instead of just passing on what waits.
void packer::flush()
{
    stream_->finish();
}

const char* packer::name() const
{
    return stream_->target.name();
}

namespace {

constexpr std::size_t buffer_size = 8192;
// zlib counts in 32 bits.
constexpr std::int64_t longest_piece = std::int64_t{1} << 30;

} // namespace

struct unpacker::stream {
    // Filled ahead of need, so the source may stand behind the end of the zlib stream afterwards.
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
        // Reads from the source only when the input is used up. A source that ends before the
        // stream does is an error, not a short result.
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

// Without a buffer the bytes are unpacked and dropped: skipping 20000 takes pieces of 8192, 8192
// and 3616. Reading past the end returns fewer bytes, while skipping past it throws.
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

// Who has read exactly the unpacked length may have stopped before zlib saw the checksum. Asking
// for one more byte makes it go on, and a wrong checksum throws.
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
