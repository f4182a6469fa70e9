/*
 * Loads PNG files into 8-bit planes and saves images as PNG. After the signature check,
 * load_plain_png gets the first try; what it turns down goes through libpng, which pulls its bytes
 * from a span in memory and hands back rows that are split into planes. Errors on that way are
 * thrown from libpng's error handler, and png_reader frees its structures.
 */
#include "player/formats/format.h"
#include "player/formats/image_file.h"
#include "player/formats/png_encode.h"
#include "player/formats/png_plain.h"
#include "player/formats/png_rows.h"

#include <png.h>

#include <algorithm>
#include <new>
#include <stdexcept>

namespace img {

namespace {

// libpng relies on this not returning; the exception takes the place of its longjmp.
[[noreturn]] void png_error_handler(png_structp, png_const_charp message)
{
    throw std::runtime_error(message);
}
void png_warning_handler(png_structp, png_const_charp) {}

struct png_reader {
    png_structp png = nullptr;
    png_infop info = nullptr;
    png_reader()
    {
        png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, png_error_handler, png_warning_handler);
        if (png) info = png_create_info_struct(png);
        // Also true when the first call failed, as `info` is then still null. The destructor won't
        // run after a throw here, so what exists is freed first.
        if (!info) {
            png_destroy_read_struct(&png, nullptr, nullptr);
            throw std::bad_alloc();
        }
    }
    ~png_reader() { png_destroy_read_struct(&png, &info, nullptr); }
    png_reader(const png_reader&) = delete;
    png_reader& operator=(const png_reader&) = delete;
};

void read_bytes(png_structp png, png_bytep to, std::size_t count)
{
    auto& file = *static_cast<std::span<const unsigned char>*>(png_get_io_ptr(png));
    // png_error ends in the handler above, which throws, so a short file never reaches the copy.
    if (count > file.size()) png_error(png, "Read Error");
    std::copy_n(file.data(), count, to);
    file = file.subspan(count);
}

class png_fmt final : public format
{
  public:
    const char* name() const override { return "png"; }

    void load(image& out, const std::string& path, const layer&) const override
    {
        std::vector<unsigned char> bytes = read_file(path);
        // The length comes first, since the comparison reads eight bytes.
        if (bytes.size() < 8 || png_sig_cmp(bytes.data(), 0, 8) != 0) throw io::invalid_signature(path);
        if (load_plain_png(out, path, bytes)) return;

        // A fresh copy, so that libpng doesn't depend on what the first try left in the buffer.
        bytes = read_file(path);
        std::span<const unsigned char> rest(bytes);
        png_reader reader;
        png_structp png = reader.png;
        png_infop info = reader.info;
        // libpng keeps the address of `rest`, which has to stay in place until the last read. It
        // starts at the signature, which libpng reads again itself.
        png_set_read_fn(png, &rest, read_bytes);
        // Texts, profiles and the like would only take time.
        png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_NEVER, nullptr, -1);
        png_read_info(png, info);
        png_set_strip_16(png);
        // Palettes become RGB, grey of fewer than 8 bits becomes 8, and transparent colours become
        // an alpha channel.
        png_set_expand(png);
        const bool interlaced = png_set_interlace_handling(png) > 1;
        // From here on, channels and row bytes are those after the conversions, so these have to
        // be requested before.
        png_read_update_info(png, info);

        const int channels = png_get_channels(png, info);
        begin_png(out, path, channels, png_get_image_width(png, info), png_get_image_height(png, info),
                  static_cast<std::int64_t>(bytes.size()));
        const std::size_t row_bytes = png_get_rowbytes(png, info);
        // An interlaced picture arrives in seven passes that each fill in some of the pixels, so
        // it must be held as a whole. Otherwise one row is enough.
        byte_plane pixels(row_bytes * static_cast<std::size_t>(interlaced ? out.height : 1));
        if (interlaced) {
            std::vector<png_bytep> rows;
            for (int y = 0; y < out.height; y++)
                rows.push_back(pixels.data() + row_bytes * static_cast<std::size_t>(y));
            png_read_image(png, rows.data());
            for (int y = 0; y < out.height; y++)
                split_png_row(rows[y], out, channels, y);
        } else {
            for (int y = 0; y < out.height; y++) {
                png_read_row(png, pixels.data(), nullptr);
                split_png_row(pixels.data(), out, channels, y);
            }
        }
        // Reads the chunks up to IEND, so a file cut off behind its pixels still fails.
        png_read_end(png, nullptr);
    }

    void save(const image& in, const std::string& path, const export_options& options) const override
    {
        const std::vector<int> planes = planes_to_save_rgb(in, options.ignore_alpha);
        if (planes.empty()) throw io::invalid_format(path, "Cannot export an empty image");
        write_file(path, encode_png(in, planes));
    }
};

const png_fmt png;
const format_registration registration(png, {"png"});

} // namespace

} // namespace img
