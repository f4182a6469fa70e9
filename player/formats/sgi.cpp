#include "player/formats/format.h"
#include "player/formats/image_file.h"

#include <algorithm>

namespace img {

namespace {

constexpr std::size_t header_size = 512;

// Samples of two bytes keep the first, high one.
void narrow_samples(const unsigned char* from, std::uint8_t* to, std::size_t count)
{
    for (std::size_t i = 0; i < count; i++)
        to[i] = from[2 * i];
}

// One run-length row. A packet is a count, which takes as much room as a sample, and its samples. False when
// some of the row is missing.
bool unpack_row(std::span<const unsigned char> from, std::size_t sample_bytes, std::span<std::uint8_t> row)
{
    while (!row.empty() && from.size() >= sample_bytes) {
        const unsigned header = from[sample_bytes - 1];
        from = from.subspan(sample_bytes);
        std::size_t count = std::min<std::size_t>(header & 0x7f, row.size());
        if (count == 0) break;
        if (header & 0x80) {
            count = std::min(count, from.size() / sample_bytes);
            if (sample_bytes == 1)
                std::copy_n(from.begin(), count, row.begin());
            else
                narrow_samples(from.data(), row.data(), count);
            from = from.subspan(count * sample_bytes);
        } else {
            if (from.size() < sample_bytes) break;
            std::fill_n(row.begin(), count, from[0]);
            from = from.subspan(sample_bytes);
        }
        row = row.subspan(count);
    }
    std::fill(row.begin(), row.end(), std::uint8_t{0});
    return row.empty();
}

class sgi_fmt final : public format
{
  public:
    const char* name() const override { return "sgi"; }

    void load(image& out, const std::string& path, const layer&) const override
    {
        const std::vector<unsigned char> bytes = read_file(path, failure_text::call);
        const std::span<const unsigned char> file(bytes);
        if (file.size() < 2 || load_big<std::uint16_t>(file.data()) != 474) throw io::invalid_signature(path);
        if (file.size() < header_size) throw io::eof_error(path);
        const int storage = file[2];
        const std::size_t sample_bytes = file[3];
        const int dimension = load_big<std::uint16_t>(&file[4]);
        const int width = load_big<std::uint16_t>(&file[6]);
        const int height = load_big<std::uint16_t>(&file[8]);
        const int channels = load_big<std::uint16_t>(&file[10]);
        if (storage > 1) throw io::invalid_format(path, "Invalid storage type");
        if (sample_bytes != 1 && sample_bytes != 2)
            throw io::invalid_format(path, "Invalid/unsupported bit depth");
        if (dimension != 2 && dimension != 3)
            throw io::invalid_format(path, "Unsupported number of dimensions");
        if (channels != 1 && channels != 3 && channels != 4)
            throw io::invalid_format(path, "Unsupported number of channels");
        check_picture_size(path, width, height, channels, static_cast<std::int64_t>(file.size()),
                           storage == 1 ? 64 : 1);

        const std::size_t w = static_cast<std::size_t>(width);
        const std::size_t rows = static_cast<std::size_t>(height) * static_cast<std::size_t>(channels);
        if (storage == 1 && file.size() < header_size + 4 * rows) throw io::eof_error(path);
        begin_picture(out, path, channels == 1 ? "L" : channels == 3 ? "BGR" : "BGRA", 8, width, height);
        // The file goes through red, green, blue and alpha, and through each from the bottom up.
        for (std::size_t i = 0; i < rows; i++) {
            const std::size_t channel = i / static_cast<std::size_t>(height);
            const std::size_t y = static_cast<std::size_t>(height) - 1 - i % static_cast<std::size_t>(height);
            const std::size_t plane = channels > 1 && channel < 3 ? 2 - channel : channel;
            const std::span<std::uint8_t> row(out.planes[plane].data() + y * w, w);
            if (storage == 1) {
                const std::size_t start = load_big<std::uint32_t>(&file[header_size + 4 * i]);
                if (start > file.size()) throw io::invalid_format(path, "Invalid row offset");
                if (!unpack_row(file.subspan(start), sample_bytes, row)) note_early_end(out);
                continue;
            }
            const std::size_t start = std::min(file.size(), header_size + i * w * sample_bytes);
            const std::size_t count = std::min(w, (file.size() - start) / sample_bytes);
            if (count < w) note_early_end(out);
            if (sample_bytes == 1)
                std::copy_n(file.begin() + static_cast<std::ptrdiff_t>(start), count, row.begin());
            else
                narrow_samples(file.data() + start, row.data(), count);
            std::fill(row.begin() + static_cast<std::ptrdiff_t>(count), row.end(), std::uint8_t{0});
        }
    }

    void save(const image& in, const std::string& path, const export_options& options) const override
    {
        std::vector<int> planes = planes_to_save_rgb(in, options.ignore_alpha);
        if (planes.empty()) throw io::logic_error(path, "Cannot export an empty image");
        if (planes.size() == 2) planes = {0, 0, 0, planes[1]};
        if (in.width > 0xffff || in.height > 0xffff)
            throw io::logic_error(path, "The image is too large for this format");

        file_bytes bytes;
        bytes.reserve(header_size + in.pixel_count() * planes.size());
        bytes.big<std::uint16_t>(474);
        bytes.big<std::uint8_t>(0); // not packed
        bytes.big<std::uint8_t>(1); // byte a sample
        bytes.big<std::uint16_t>(planes.size() == 1 ? 2 : 3);
        bytes.big<std::uint16_t>(static_cast<std::uint16_t>(in.width));
        bytes.big<std::uint16_t>(static_cast<std::uint16_t>(in.height));
        bytes.big<std::uint16_t>(static_cast<std::uint16_t>(planes.size()));
        bytes.resize(header_size);
        for (const int plane : planes)
            for (int y = in.height - 1; y >= 0; y--) {
                const std::uint8_t* row = in.planes[plane].data() +
                                          static_cast<std::size_t>(y) * static_cast<std::size_t>(in.width);
                bytes.insert(bytes.end(), row, row + in.width);
            }
        write_file(path, bytes, failure_text::call);
    }
};

const sgi_fmt sgi;
const format_registration registration(sgi, {"sgi", "sgi16", "rgb", "rgb16"});

} // namespace

} // namespace img
