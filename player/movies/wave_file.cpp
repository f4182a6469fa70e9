#include "player/base/streams.h"
#include "player/movies/wave_context.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <limits>
#include <new>
#include <vector>

namespace {

// What formats that need more than a number hold in place of it: whole numbers, here.
constexpr std::array<unsigned char, 16> pcm_format = {1,    0, 0, 0,    0,    0,    0x10, 0,
                                                      0x80, 0, 0, 0xAA, 0x00, 0x38, 0x9B, 0x71};
constexpr int extensible = 0xFFFE;

std::uint32_t number(const unsigned char* at, int bytes)
{
    std::uint32_t value = 0;
    while (bytes-- > 0)
        value = value << 8 | at[bytes];
    return value;
}

// Reads up to a chunk of the given name and returns its size.
std::uint32_t find_chunk(io::llfile& file, const char* name)
{
    for (;;) {
        std::array<unsigned char, 8> chunk;
        io::read_exactly(file, chunk.data(), chunk.size());
        const std::uint32_t size = number(chunk.data() + 4, 4);
        if (std::memcmp(chunk.data(), name, 4) == 0) return size;
        file.read(nullptr, std::int64_t{size} + size % 2);
    }
}

wave_format read_format(io::llfile& file)
{
    const std::uint32_t size = find_chunk(file, "fmt ");
    if (size < 16) throw io::invalid_format(file.name(), "Invalid format description");
    std::array<unsigned char, 40> bytes{};
    const std::int64_t known = std::min<std::int64_t>(size, bytes.size());
    io::read_exactly(file, bytes.data(), known);
    file.read(nullptr, size + size % 2 - known);

    const std::uint32_t tag = number(bytes.data(), 2);
    const bool is_pcm =
        tag == 1 || (tag == extensible && size >= 40 &&
                     std::memcmp(bytes.data() + 24, pcm_format.data(), pcm_format.size()) == 0);
    if (!is_pcm) throw io::invalid_format(file.name(), "Non-PCM formats are not supported");

    const std::uint32_t rate = number(bytes.data() + 4, 4);
    wave_format format{
        .rate = rate > std::numeric_limits<std::int32_t>::max() ? 0 : static_cast<std::int32_t>(rate),
        .bits = static_cast<std::int32_t>(number(bytes.data() + 14, 2)),
        .channels = static_cast<std::int32_t>(number(bytes.data() + 2, 2)),
    };
    if (!is_valid(format)) throw io::invalid_format(file.name(), "Invalid format description");
    format.bits = (format.bits + 7) / 8 * 8; // 12 bits, say, are the upper ones of two bytes
    return format;
}

} // namespace

std::shared_ptr<wave_context> load_wave_file(const std::string& path)
{
    io::llfile file(path, false);
    std::array<unsigned char, 12> start;
    io::read_exactly(file, start.data(), 4);
    if (std::memcmp(start.data(), "RIFF", 4) != 0)
        throw io::invalid_signature(file.name(), "Invalid RIFF signature");
    io::read_exactly(file, start.data() + 4, 8);
    if (std::memcmp(start.data() + 8, "WAVE", 4) != 0)
        throw io::invalid_signature(file.name(), "Invalid WAVE signature");

    const wave_format format = read_format(file);
    std::int64_t size = find_chunk(file, "data");
    std::int64_t rest = 0;
    if (file.handle().size(rest) != 0) throw io::eof_error(file.name());
    rest -= file.tell();
    // Who writes into a pipe can't go back to tell the length, and leaves none or one beyond all others.
    const bool is_last = std::int64_t{number(start.data() + 4, 4)} + 8 <= file.tell();
    if ((size >= 0x7FFFF000 && size > rest) || (size == 0 && is_last))
        size = rest - rest % format.frame_bytes();
    if (size > rest) throw io::eof_error(file.name());
    auto clip = make_wave_context_sized(format, size);
    if (!clip) throw std::bad_alloc();
    io::read_exactly(file, wave_context_samples(*clip).data(), size);
    return clip;
}

void wave_context_save(const wave_context& clip, const std::string& path)
{
    wave_context_wait(clip);
    const wave_format format = wave_context_format(clip);
    const auto samples = wave_context_samples(clip);
    const std::int64_t frame = std::int64_t{format.bits} * format.channels / 8;
    if (samples.size() > std::numeric_limits<std::uint32_t>::max() - 36)
        throw io::write_error(path, "A WAV file holds at most 4 GB");

    std::vector<unsigned char> header;
    const auto put_text = [&](const char* name) { header.insert(header.end(), name, name + 4); };
    const auto put = [&](std::int64_t value, int bytes) {
        for (; bytes-- > 0; value >>= 8)
            header.push_back(static_cast<unsigned char>(value));
    };
    const auto size = static_cast<std::int64_t>(samples.size());
    put_text("RIFF");
    put(size + 36, 4);
    put_text("WAVE");
    put_text("fmt ");
    put(16, 4);
    put(1, 2);
    put(format.channels, 2);
    put(format.rate, 4);
    put(frame * format.rate, 4);
    put(frame, 2);
    put(format.bits, 2);
    put_text("data");
    put(size, 4);

    io::file_replacement file(path);
    file.write(header.data(), static_cast<std::int64_t>(header.size()));
    file.write(samples.data(), size);
    file.commit();
}
