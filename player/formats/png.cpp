#include "player/formats/format.h"
#include "player/formats/image_file.h"
#include "player/image/packed_rows.h"

#include <png.h>

#include <new>
#include <stdexcept>

namespace img {

namespace {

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
        if (!info) {
            png_destroy_read_struct(&png, nullptr, nullptr);
            throw std::bad_alloc();
        }
    }
    ~png_reader() { png_destroy_read_struct(&png, &info, nullptr); }
    png_reader(const png_reader&) = delete;
    png_reader& operator=(const png_reader&) = delete;
};

struct png_writer {
    png_structp png = nullptr;
    png_infop info = nullptr;
    png_writer()
    {
        png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, png_error_handler, png_warning_handler);
        if (png) info = png_create_info_struct(png);
        if (!info) {
            png_destroy_write_struct(&png, nullptr);
            throw std::bad_alloc();
        }
    }
    ~png_writer() { png_destroy_write_struct(&png, &info); }
    png_writer(const png_writer&) = delete;
    png_writer& operator=(const png_writer&) = delete;
};

void read_bytes(png_structp png, png_bytep to, std::size_t count)
{
    auto& file = *static_cast<input_file*>(png_get_io_ptr(png));
    if (file.read(to, static_cast<std::int64_t>(count)) != static_cast<std::int64_t>(count))
        png_error(png, "Read Error");
}

void write_bytes(png_structp png, png_bytep from, std::size_t count)
{
    auto& bytes = *static_cast<file_bytes*>(png_get_io_ptr(png));
    bytes.insert(bytes.end(), from, from + count);
}

void split_row(const std::uint8_t* row, image& out, int channels, int y)
{
    const std::size_t width = static_cast<std::size_t>(out.width);
    const std::size_t at = width * static_cast<std::size_t>(y);
    std::uint8_t* blue = out.planes[0].data() + at;
    if (channels == 1) {
        std::memcpy(blue, row, width);
        return;
    }
    std::uint8_t* green = out.planes[1].data() + at;
    std::uint8_t* red = out.planes[2].data() + at;
    if (channels == 3) {
        split_bgr24(row, red, green, blue, width);
        return;
    }
    std::uint8_t* alpha = out.planes[3].data() + at;
    if (channels == 4) {
        split_bgra32(row, red, green, blue, alpha, width);
        return;
    }
    for (std::size_t x = 0; x < width; x++) {
        blue[x] = green[x] = red[x] = row[2 * x];
        alpha[x] = row[2 * x + 1];
    }
}

class png_fmt final : public format
{
  public:
    const char* name() const override { return "png"; }

    void load(image& out, const std::string& path, const layer&) const override
    {
        input_file file(path);
        png_byte signature[8] = {};
        if (file.read(signature, 8) != 8 || png_sig_cmp(signature, 0, 8) != 0)
            throw io::invalid_signature(path);

        png_reader reader;
        png_structp png = reader.png;
        png_infop info = reader.info;
        png_set_read_fn(png, &file, read_bytes);
        png_set_sig_bytes(png, 8);
        // Texts, profiles and the like would only take time.
        png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_NEVER, nullptr, -1);
        png_read_info(png, info);
        // Eight pixels to a byte, and a deflate stream that stands for a thousand times its length.
        check_picture_size(path, png_get_image_width(png, info), png_get_image_height(png, info), 4,
                           file.size(), 8 * 1032);
        png_set_strip_16(png);
        png_set_expand(png);
        const bool interlaced = png_set_interlace_handling(png) > 1;
        png_read_update_info(png, info);

        const int width = static_cast<int>(png_get_image_width(png, info));
        const int height = static_cast<int>(png_get_image_height(png, info));
        const int channels = png_get_channels(png, info);
        static constexpr const char* layouts[] = {"L", "BGRA", "BGR", "BGRA"};
        if (channels < 1 || channels > 4) throw io::invalid_format(path, "Unsupported number of channels");
        begin_picture(out, path, layouts[channels - 1], 8, width, height);

        const std::size_t row_bytes = png_get_rowbytes(png, info);
        if (interlaced) {
            byte_plane pixels(row_bytes * static_cast<std::size_t>(height));
            std::vector<png_bytep> rows;
            for (int y = 0; y < height; y++)
                rows.push_back(pixels.data() + row_bytes * static_cast<std::size_t>(y));
            png_read_image(png, rows.data());
            for (int y = 0; y < height; y++)
                split_row(rows[static_cast<std::size_t>(y)], out, channels, y);
        } else {
            std::vector<std::uint8_t> row(row_bytes);
            for (int y = 0; y < height; y++) {
                png_read_row(png, row.data(), nullptr);
                split_row(row.data(), out, channels, y);
            }
        }
        png_read_end(png, nullptr);
    }

    void save(const image& in, const std::string& path, const export_options& options) const override
    {
        const std::vector<int> planes = planes_to_save_rgb(in, options.ignore_alpha);
        if (planes.empty()) throw io::invalid_format(path, "Cannot export an empty image");
        static constexpr int color_types[] = {PNG_COLOR_TYPE_GRAY, PNG_COLOR_TYPE_GRAY_ALPHA,
                                              PNG_COLOR_TYPE_RGB, PNG_COLOR_TYPE_RGB_ALPHA};

        file_bytes bytes;
        {
            png_writer writer;
            png_set_write_fn(writer.png, &bytes, write_bytes, nullptr);
            png_set_IHDR(writer.png, writer.info, static_cast<png_uint_32>(in.width),
                         static_cast<png_uint_32>(in.height), 8, color_types[planes.size() - 1],
                         PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
            png_write_info(writer.png, writer.info);
            std::vector<std::uint8_t> row(planes.size() * static_cast<std::size_t>(in.width));
            for (int y = 0; y < in.height; y++) {
                interleave_row(in, planes, y, row.data());
                png_write_row(writer.png, row.data());
            }
            png_write_end(writer.png, nullptr);
        }
        write_file(path, bytes);
    }
};

const png_fmt png;
const format_registration registration(png, {"png"});

} // namespace

} // namespace img
