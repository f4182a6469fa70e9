/*
 * Reads and writes the flattened picture of PSD files, as 8 bits per value. Loading goes through
 * the header, tests the size before the planes are made, and then fills them channel by channel;
 * grey with alpha and CMYK are turned into colours at the end. Saving writes the same order of
 * parts without compression. Both keep one plane behind the other, so nothing has to be
 * interleaved.
 */
#include "player/formats/format.h"
#include "player/formats/image_file.h"
#include "player/formats/pack_bits.h"
#include "player/image/tables.h"

#include <algorithm>

namespace img {

namespace {

enum color_mode { grey = 1, rgb = 3, cmyk = 4 };

struct psd_header {
    int channels = 0;
    std::int64_t width = 0;
    std::int64_t height = 0;
    std::size_t value_bytes = 1; // the first is the high one
    int mode = rgb;
    bool packed = false;

    // Beyond alpha come masks that aren't shown.
    int used_channels() const { return std::min(channels, mode == grey ? 2 : 4); }
};

// Leaves the file at its pixels.
psd_header read_header(input_file& file)
{
    // Zeroed, so that a file too short for the signature fails the test for it, and one cut off
    // later counts as incomplete.
    unsigned char bytes[26] = {};
    const bool complete = file.read(bytes, sizeof bytes) == sizeof bytes;
    if (load_big<std::uint32_t>(bytes) != 0x38425053 || load_big<std::uint16_t>(bytes + 4) != 1) // "8BPS"
        throw io::invalid_signature(file.path());
    if (!complete) throw io::eof_error(file.path());

    psd_header header;
    header.channels = load_big<std::uint16_t>(bytes + 12);
    header.height = load_big<std::uint32_t>(bytes + 14);
    header.width = load_big<std::uint32_t>(bytes + 18);
    const int depth = load_big<std::uint16_t>(bytes + 22);
    if (depth != 8 && depth != 16) throw io::invalid_format(file.path(), "Invalid/unsupported bit depth");
    header.value_bytes = static_cast<std::size_t>(depth / 8);
    header.mode = load_big<std::uint16_t>(bytes + 24);
    // CMYK needs exactly four, because black fills the fourth plane while loading and leaves no
    // place for alpha.
    const bool fits = header.mode == grey   ? header.channels > 0
                      : header.mode == rgb  ? header.channels >= 3
                      : header.mode == cmyk ? header.channels == 4
                                            : false;
    if (!fits) throw io::invalid_format(file.path(), "Unsupported variant");

    // Every section begins with its length in four bytes, so it can be passed over unread.
    for (int section = 0; section < 3; section++) // colour table, resources, layers
        file.skip(file.big<std::uint32_t>());
    const int compression = file.big<std::uint16_t>();
    if (compression > 1) throw io::invalid_format(file.path(), "Unsupported compression method");
    header.packed = compression == 1;
    return header;
}

// One channel after the other, the high byte of each value.
void read_channels(input_file& file, const psd_header& header, image& out)
{
    std::vector<unsigned char> packed;
    if (header.packed) {
        // The table has two bytes per row for all channels, even those that aren't shown: 5
        // channels of 100 rows make 1000 bytes. The packed rows are read one after another and
        // don't need it.
        file.skip(2 * header.channels * header.height); // lengths of the rows
        packed.resize(static_cast<std::size_t>(file.left()));
        // Cut to what really arrived, so that the unpacking doesn't take the zeros behind it for
        // data.
        packed.resize(static_cast<std::size_t>(file.read(packed.data(), file.left())));
    }
    std::span<const unsigned char> rest(packed);
    const auto width = static_cast<std::size_t>(header.width);
    std::vector<std::uint8_t> row(width * header.value_bytes);

    // The file has red first and the planes have blue first, so channel 0 goes to plane 2. Alpha
    // is plane 3 even for grey, whose planes 1 and 2 are filled later by load.
    static constexpr int grey_planes[] = {0, 3}, color_planes[] = {2, 1, 0, 3};
    const int used = header.used_channels();
    for (int channel = 0; channel < used; channel++) {
        std::uint8_t* to = out.planes[used <= 2 ? grey_planes[channel] : color_planes[channel]].data();
        for (std::int64_t y = 0; y < header.height; y++, to += width) {
            const bool whole =
                header.packed ? unpack_bits(rest, row) : file.read_or_zero(row.data(), std::ssize(row));
            // A short row is noted and loading goes on, so a truncated file still shows its upper
            // part or its first channels.
            if (!whole) note_early_end(out);
            for (std::size_t x = 0; x < width; x++)
                to[x] = row[x * header.value_bytes];
        }
    }
}

// Inks are stored inverted: 255 is none.
void mix_inks(image& out)
{
    // Cyan, magenta and yellow lie in the planes of red, green and blue. As the values are
    // inverted, multiplying by black darkens them, and the products are the final colours. An ink
    // of 200 with black 128 looks up entry 200 * 256 + 128 = 51328.
    const std::uint8_t* black = out.planes[3].data();
    for (std::size_t k = 0; k < 3; k++)
        for (std::size_t i = 0; i < out.pixel_count(); i++)
            out.planes[k][i] = mul8_table[out.planes[k][i] * 256u + black[i]];
    // Name, depth and data go together, or black would be taken for alpha.
    out.names[3] = 0;
    out.bits[3] = 0;
    out.planes[3].clear();
}

class psd_fmt final : public format
{
  public:
    const char* name() const override { return "psd"; }

    void load(image& out, const std::string& path, const layer&) const override
    {
        input_file file(path);
        const psd_header header = read_header(file);
        const int used = header.used_channels();
        // Has to precede begin_picture, which gets the size as int. PackBits makes at most 128
        // bytes out of two, hence 64.
        check_picture_size(path, header.width, header.height, 4, 4 * file.left(), header.packed ? 64 : 1);
        const char* const planes = used == 1 ? "L" : used == 3 ? "BGR" : "BGRA";
        begin_picture(out, path, planes, 8, static_cast<int>(header.width), static_cast<int>(header.height));
        read_channels(file, header, out);
        if (used == 2) {
            copy_plane(out.planes[1], out.planes[0]);
            copy_plane(out.planes[2], out.planes[0]);
        }
        if (header.mode == cmyk) mix_inks(out);
    }

    void save(const image& in, const std::string& path, const export_options& options) const override
    {
        std::vector<int> planes = planes_to_save_rgb(in, options.ignore_alpha);
        if (planes.empty()) throw io::logic_error(path, "Cannot export an empty image");
        // More channels, such as depth, only behind alpha: the fourth is taken for it.
        for (int i = 4; i < 8 && planes.size() >= 4; i++)
            if (in.names[i]) planes.push_back(i);

        file_bytes bytes;
        // 26 bytes of header and the 14 zeros behind it make 40.
        bytes.reserve(40 + in.pixel_count() * planes.size());
        bytes.text("8BPS");
        bytes.big<std::uint16_t>(1);
        bytes.zeros(6);
        bytes.big<std::uint16_t>(static_cast<std::uint16_t>(planes.size()));
        bytes.big<std::uint32_t>(static_cast<std::uint32_t>(in.height));
        bytes.big<std::uint32_t>(static_cast<std::uint32_t>(in.width));
        bytes.big<std::uint16_t>(8);
        // One or two planes are grey without or with alpha, the rule that used_channels applies in
        // reading.
        bytes.big<std::uint16_t>(planes.size() <= 2 ? grey : rgb);
        bytes.zeros(3 * 4 + 2); // no colour table, resources and layers; not packed
        for (const int plane : planes) {
            const byte_plane& from = in.planes[plane];
            bytes.insert(bytes.end(), from.begin(), from.end());
        }
        write_file(path, bytes);
    }
};

// Must stand before the registration, which refers to it: objects of one file are constructed in
// the order of their definitions.
const psd_fmt psd;
const format_registration registration(psd, {"psd"});

} // namespace

} // namespace img
