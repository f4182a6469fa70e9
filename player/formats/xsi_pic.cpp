#include "player/formats/format.h"
#include "player/formats/image_file.h"
#include "player/image/packed_rows.h"

#include <algorithm>

namespace img {

namespace {

// One record of every row: a channel, or all three colours together.
struct packet {
    bool run_length;
    int values; // bytes a pixel
    int plane;  // of a single channel
};

// `count` pixels of `values` bytes each.
void unpack_record(input_file& file, std::uint8_t* to, std::int64_t count, std::int64_t values)
{
    while (count > 0) {
        const int header = file.byte();
        const std::int64_t length = header < 128    ? header + 1
                                    : header == 128 ? file.big<std::uint16_t>()
                                                    : header - 127;
        if (length > count) throw io::invalid_format(file.path(), "Scanline overrun");
        if (header < 128) {
            file.read_exactly(to, length * values);
        } else {
            std::uint8_t pixel[3];
            file.read_exactly(pixel, values);
            for (std::int64_t i = 0; i < length; i++)
                std::copy_n(pixel, values, to + i * values);
        }
        to += length * values;
        count -= length;
    }
}

class xsi_pic_fmt final : public format
{
  public:
    const char* name() const override { return "pic"; }

    void load(image& out, const std::string& path, const layer&) const override
    {
        input_file file(path, failure_text::call);
        if (file.big<std::uint32_t>() != 0x5380f634) throw io::invalid_signature(path);
        file.skip(84);
        if (file.big<std::uint32_t>() != 0x50494354) throw io::invalid_signature(path); // "PICT"
        const int width = file.big<std::uint16_t>();
        const int height = file.big<std::uint16_t>();
        if (width == 0 || height == 0) throw io::invalid_format(path, "Invalid width/height");
        file.skip(8);

        std::vector<packet> packets;
        bool alpha = false;
        for (bool chained = true; chained;) {
            chained = file.byte() != 0;
            if (file.byte() != 8) throw io::invalid_format(path, "Invalid/unsupported channel bit depth");
            const int type = file.byte();
            if (type != 0 && type != 2)
                throw io::invalid_format(path, "Invalid/unsupported channel encoding");
            const int code = file.byte();
            switch (code) {
            case 0x20:
                packets.push_back({type == 2, 1, 0});
                break;
            case 0x40:
                packets.push_back({type == 2, 1, 1});
                break;
            case 0x80:
                packets.push_back({type == 2, 1, 2});
                break;
            case 0x10:
                packets.push_back({type == 2, 1, 3});
                break;
            case 0xe0:
                packets.push_back({type == 2, 3, 0});
                break;
            default:
                throw io::invalid_format(path, "Invalid/unsupported channel code");
            }
            alpha |= code == 0x10;
        }

        // A run of 65535 pixels takes four bytes.
        check_picture_size(path, width, height, 4, file.left(), 65536);
        begin_picture(out, path, alpha ? "BGRA" : "BGR", 8, width, height);
        clear_rows_from(out, 0); // a channel may be missing
        std::vector<std::uint8_t> colors(3 * static_cast<std::size_t>(width));
        for (int y = 0; y < height; y++) {
            const std::size_t at = static_cast<std::size_t>(y) * static_cast<std::size_t>(width);
            for (const packet& p : packets) {
                std::uint8_t* to =
                    p.values == 3 ? colors.data() : out.planes[static_cast<std::size_t>(p.plane)].data() + at;
                if (p.run_length)
                    unpack_record(file, to, width, p.values);
                else
                    file.read_exactly(to, std::int64_t{p.values} * width);
                if (p.values == 3)
                    split_bgr24(colors.data(), out.planes[2].data() + at, out.planes[1].data() + at,
                                out.planes[0].data() + at, static_cast<std::size_t>(width));
            }
        }
    }

    void save(const image&, const std::string& path, const export_options&) const override
    {
        throw io::logic_error(path, "Not implemented");
    }
};

const xsi_pic_fmt xsi_pic;
const format_registration registration(xsi_pic, {"pic"});

} // namespace

} // namespace img
