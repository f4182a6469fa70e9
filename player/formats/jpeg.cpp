/*
 * Reads JPEG files into separate 8-bit planes and writes images as JPEG. Loading goes from the
 * header through a size check and the choice of a pixel layout to a loop over single rows. Saving
 * refuses images the format can't hold and leaves the rest to encode_jpeg. Library errors arrive
 * as exceptions, and the wrapper objects free the library's memory on the way out.
 */
#include "player/formats/format.h"
#include "player/formats/image_file.h"
#include "player/formats/jpeg_encode.h"
#include "player/formats/jpeg_library.h"
#include "player/image/packed_rows.h"

namespace img {

namespace {

class jpeg_fmt final : public format
{
  public:
    const char* name() const override { return "jpeg"; }

    void load(image& out, const std::string& path, const layer&) const override
    {
        const std::vector<unsigned char> bytes = read_file(path);
        jpeg_decompressor jpeg(bytes);
        // TRUE makes a stream that holds only tables an error. The call also sets out_color_space
        // from what the file contains, which the choice below relies on.
        jpeg_read_header(jpeg.get(), TRUE);
        // A block of 16 x 16 pixels takes a byte at least.
        check_picture_size(path, jpeg->image_width, jpeg->image_height, 3,
                           static_cast<std::int64_t>(bytes.size()), 768);
        const bool color = jpeg->out_color_space == JCS_RGB;
        // Files with four components, such as CMYK, end here.
        if (!color && jpeg->out_color_space != JCS_GRAYSCALE)
            throw io::invalid_format(path, "Invalid number of channels");
        if (color) jpeg->out_color_space = JCS_EXT_BGRX; // words are taken apart faster than three bytes
        jpeg_start_decompress(jpeg.get());

        const std::size_t width = jpeg->output_width;
        begin_picture(out, path, color ? "BGR" : "L", 8, static_cast<int>(width),
                      static_cast<int>(jpeg->output_height));
        std::vector<std::uint8_t> row(4 * width);
        while (jpeg->output_scanline < jpeg->output_height) {
            // Worked out before the read, which moves output_scanline on.
            const std::size_t at = width * jpeg->output_scanline;
            // Grey rows are decoded straight into their plane; only colour needs the detour
            // through `row`.
            std::uint8_t* to = color ? row.data() : out.planes[0].data() + at;
            jpeg_read_scanlines(jpeg.get(), &to, 1);
            if (color)
                split_bgrx32(row.data(), out.planes[0].data() + at, out.planes[1].data() + at,
                             out.planes[2].data() + at, width);
        }
        // This reads on to the end marker and may itself run out of data, so ended_early is asked
        // afterwards.
        jpeg_finish_decompress(jpeg.get());
        if (jpeg.ended_early()) note_early_end(out);
    }

    void save(const image& in, const std::string& path, const export_options& options) const override
    {
        if (!in.names[0]) throw io::invalid_format(path, "Cannot export an empty image");
        if (in.names[1] && !in.names[2])
            throw io::invalid_format(path, "JPEG does not support two channel images");
        write_file(path, encode_jpeg(in, options.quality, true));
    }
};

const jpeg_fmt jpeg;
// Objects in one file are constructed in order, so `jpeg` has to stand above its registration.
const format_registration registration(jpeg, {"jpg", "jpeg", "jpe"});

} // namespace

std::vector<unsigned char> encode_jpeg(const image& in, int quality, bool compact)
{
    // True leaves alpha out, so one plane means grey and three mean colour. The image must have a
    // plane; save checks that before it calls.
    const std::vector<int> planes = planes_to_save_rgb(in, true);
    std::vector<unsigned char> bytes;
    // The compressor keeps a pointer to `bytes`, which is therefore declared first.
    jpeg_compressor jpeg(bytes);
    jpeg->image_width = static_cast<JDIMENSION>(in.width);
    jpeg->image_height = static_cast<JDIMENSION>(in.height);
    jpeg->input_components = static_cast<int>(planes.size());
    jpeg->in_color_space = planes.size() == 1 ? JCS_GRAYSCALE : JCS_RGB;
    // The defaults depend on in_color_space and overwrite quality, sampling and coding, so they
    // come after the one and before the others.
    jpeg_set_defaults(jpeg.get());
    jpeg_set_quality(jpeg.get(), quality, TRUE);
    // Colour at full resolution.
    jpeg->comp_info[0].h_samp_factor = 1;
    // The default is 2 for the first component and 1 for the others, which would halve the colour
    // both ways.
    jpeg->comp_info[0].v_samp_factor = 1;
    jpeg->optimize_coding = compact;
    jpeg_start_compress(jpeg.get(), TRUE);
    std::vector<std::uint8_t> row(planes.size() * static_cast<std::size_t>(in.width));
    for (int y = 0; y < in.height; y++) {
        interleave_row(in, planes, y, row.data());
        JSAMPROW from = row.data();
        jpeg_write_scanlines(jpeg.get(), &from, 1);
    }
    // Until this call the last bytes are still in the compressor's buffer.
    jpeg_finish_compress(jpeg.get());
    return bytes;
}

} // namespace img
