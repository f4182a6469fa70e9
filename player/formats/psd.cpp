#include "player/formats/format.h"
#include "player/formats/image_file.h"
#include "player/formats/pack_bits.h"
#include "player/image/tables.h"

#include <algorithm>

namespace img {

namespace {

enum color_mode { grey = 1, rgb = 3, cmyk = 4 };

class psd_fmt final : public format
{
  public:
    const char* name() const override { return "psd"; }

    void load(image& out, const std::string& path, const layer&) const override
    {
        input_file file(path);
        unsigned char header[26] = {};
        const bool complete = file.read(header, sizeof header) == sizeof header;
        if (load_big<std::uint32_t>(header) != 0x38425053 ||
            load_big<std::uint16_t>(header + 4) != 1) // "8BPS"
            throw io::invalid_signature(path);
        if (!complete) throw io::eof_error(path);
        const int channels = load_big<std::uint16_t>(header + 12);
        const std::int64_t height = load_big<std::uint32_t>(header + 14);
        const std::int64_t width = load_big<std::uint32_t>(header + 18);
        const int depth = load_big<std::uint16_t>(header + 22);
        const int mode = load_big<std::uint16_t>(header + 24);
        if (depth != 8 && depth != 16) throw io::invalid_format(path, "Invalid/unsupported bit depth");
        if ((mode != grey && mode != rgb && mode != cmyk) || channels == 0 || (mode == rgb && channels < 3) ||
            (mode == cmyk && channels != 4))
            throw io::invalid_format(path, "Unsupported variant");
        for (int section = 0; section < 3; section++) // colour table, resources, layers
            file.skip(file.big<std::uint32_t>());
        const int compression = file.big<std::uint16_t>();
        if (compression > 1) throw io::invalid_format(path, "Unsupported compression method");

        // Beyond alpha come masks that aren't shown.
        const int used = std::min(channels, mode == grey ? 2 : 4);
        check_picture_size(path, width, height, 4, 4 * file.left(), compression == 1 ? 64 : 1);
        begin_picture(out, path,
                      used == 1   ? "L"
                      : used == 3 ? "BGR"
                                  : "BGRA",
                      8, static_cast<int>(width), static_cast<int>(height));

        const std::size_t row_bytes = static_cast<std::size_t>(width * depth / 8);
        std::vector<unsigned char> packed;
        if (compression == 1) {
            file.skip(2 * channels * height); // lengths of the rows
            packed.resize(static_cast<std::size_t>(file.left()));
            packed.resize(static_cast<std::size_t>(file.read(packed.data(), file.left())));
        }
        std::span<const unsigned char> rest(packed);
        std::vector<std::uint8_t> row(row_bytes);
        // Red, green, blue, alpha; or grey and alpha.
        for (int channel = 0; channel < used; channel++) {
            const int plane = used == 2 ? 3 * channel : used > 2 && channel < 3 ? 2 - channel : channel;
            std::uint8_t* to = out.planes[static_cast<std::size_t>(plane)].data();
            for (std::int64_t y = 0; y < height; y++, to += width) {
                if (compression == 1)
                    unpack_bits(rest, row);
                else
                    file.read_or_zero(row.data(), static_cast<std::int64_t>(row.size()));
                const std::size_t step = static_cast<std::size_t>(depth / 8);
                for (std::size_t x = 0; x < static_cast<std::size_t>(width); x++)
                    to[x] = row[x * step];
            }
        }

        if (used == 2) {
            copy_plane(out.planes[1], out.planes[0]);
            copy_plane(out.planes[2], out.planes[0]);
        }
        if (mode == cmyk) { // stored inverted: 255 is no ink
            const std::uint8_t* black = out.planes[3].data();
            for (std::size_t k = 0; k < 3; k++)
                for (std::size_t i = 0; i < out.pixel_count(); i++)
                    out.planes[k][i] = mul8_table[out.planes[k][i] * 256u + black[i]];
            out.names[3] = 0;
            out.bits[3] = 0;
            out.planes[3].clear();
        }
    }

    void save(const image& in, const std::string& path, const export_options& options) const override
    {
        std::vector<int> planes = planes_to_save_rgb(in, options.ignore_alpha);
        if (planes.empty()) throw io::logic_error(path, "Cannot export an empty image");
        // More channels, such as depth, only behind alpha: the fourth is taken for it.
        for (int i = 4; i < 8 && planes.size() >= 4; i++)
            if (in.names[static_cast<std::size_t>(i)]) planes.push_back(i);

        file_bytes bytes;
        bytes.reserve(40 + in.pixel_count() * planes.size());
        bytes.text("8BPS");
        bytes.big<std::uint16_t>(1);
        bytes.zeros(6);
        bytes.big<std::uint16_t>(static_cast<std::uint16_t>(planes.size()));
        bytes.big<std::uint32_t>(static_cast<std::uint32_t>(in.height));
        bytes.big<std::uint32_t>(static_cast<std::uint32_t>(in.width));
        bytes.big<std::uint16_t>(8);
        bytes.big<std::uint16_t>(planes.size() <= 2 ? grey : rgb);
        bytes.zeros(3 * 4 + 2); // no colour table, resources and layers; not packed
        for (const int plane : planes) {
            const byte_plane& from = in.planes[static_cast<std::size_t>(plane)];
            bytes.insert(bytes.end(), from.begin(), from.end());
        }
        write_file(path, bytes);
    }
};

const psd_fmt psd;
const format_registration registration(psd, {"psd"});

} // namespace

} // namespace img
