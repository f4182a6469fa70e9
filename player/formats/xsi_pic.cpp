#include "player/formats/format.h"
#include "player/formats/image_file.h"
#include "player/image/packed_rows.h"

#include <algorithm>

namespace img {

namespace {

// What a record of a row can hold: a channel, or all three colours together.
struct record_kind {
    int code;
    int values;        // bytes a pixel
    std::size_t plane; // of a single channel
};
constexpr std::size_t alpha_plane = 3;
constexpr record_kind record_kinds[] = {
    {0x20, 1, 0}, {0x40, 1, 1}, {0x80, 1, 2}, {0x10, 1, alpha_plane}, {0xe0, 3, 0},
};

struct pic_header {
    struct record {
        record_kind kind;
        bool run_length;
    };
    int width = 0;
    int height = 0;
    std::vector<record> records; // of each row
};

// Leaves the file at its pixels.
pic_header read_header(input_file& file)
{
    if (file.big<std::uint32_t>() != 0x5380f634) throw io::invalid_signature(file.path());
    file.skip(84);
    if (file.big<std::uint32_t>() != 0x50494354) throw io::invalid_signature(file.path()); // "PICT"
    pic_header header;
    header.width = file.big<std::uint16_t>();
    header.height = file.big<std::uint16_t>();
    if (header.width == 0 || header.height == 0)
        throw io::invalid_format(file.path(), "Invalid width/height");
    file.skip(8);

    for (bool chained = true; chained;) {
        chained = file.byte() != 0;
        if (file.byte() != 8) throw io::invalid_format(file.path(), "Invalid/unsupported channel bit depth");
        const int encoding = file.byte();
        if (encoding != 0 && encoding != 2)
            throw io::invalid_format(file.path(), "Invalid/unsupported channel encoding");
        const auto kind = std::ranges::find(record_kinds, file.byte(), &record_kind::code);
        if (kind == std::end(record_kinds))
            throw io::invalid_format(file.path(), "Invalid/unsupported channel code");
        header.records.push_back({*kind, encoding == 2});
    }
    return header;
}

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
        const pic_header header = read_header(file);
        const bool alpha = std::ranges::any_of(
            header.records, [](const pic_header::record& one) { return one.kind.plane == alpha_plane; });

        // A run of 65535 pixels takes four bytes.
        check_picture_size(path, header.width, header.height, 4, file.left(), 65536);
        begin_picture(out, path, alpha ? "BGRA" : "BGR", 8, header.width, header.height);
        clear_rows_from(out, 0); // a channel may be missing
        const auto width = static_cast<std::size_t>(header.width);
        std::vector<std::uint8_t> colors(3 * width);
        for (std::size_t at = 0; at < out.pixel_count(); at += width) {
            for (const auto& [kind, run_length] : header.records) {
                std::uint8_t* const to =
                    kind.values == 3 ? colors.data() : out.planes[kind.plane].data() + at;
                if (run_length)
                    unpack_record(file, to, header.width, kind.values);
                else
                    file.read_exactly(to, std::int64_t{kind.values} * header.width);
                if (kind.values == 3)
                    split_bgr24(colors.data(), out.planes[2].data() + at, out.planes[1].data() + at,
                                out.planes[0].data() + at, width);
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
