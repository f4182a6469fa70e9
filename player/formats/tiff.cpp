#include "player/base/parallel.h"
#include "player/formats/format.h"
#include "player/formats/tiff_samples.h"
#include "player/image/packed_rows.h"
#include "player/image/tables.h"

#include <tiffio.h>

#include <algorithm>
#include <memory>
#include <new>

namespace img {

namespace {

constexpr std::int64_t most_bytes_at_once = std::int64_t{2} << 30;
// Fax codes put a blank row into one bit.
constexpr std::int64_t most_packing = 65536;

using tiff_handle = std::unique_ptr<TIFF, decltype(&TIFFClose)>;

// What libtiff reads from or writes to. Exceptions can't pass through the library: the callbacks answer -1.
struct tiff_stream {
    input_file* file = nullptr; // reading
    file_bytes bytes;           // writing
    std::uint64_t position = 0;
    std::string error; // the library's last message
    bool lacks_tags = false;

    std::uint64_t size() const { return file ? static_cast<std::uint64_t>(file->size()) : bytes.size(); }
};

tmsize_t read_stream(thandle_t handle, void* to, tmsize_t count)
{
    auto& stream = *static_cast<tiff_stream*>(handle);
    const std::uint64_t size = stream.size();
    count = static_cast<tmsize_t>(
        std::min(static_cast<std::uint64_t>(count), size - std::min(size, stream.position)));
    try {
        if (stream.file) {
            stream.file->seek(static_cast<std::int64_t>(std::min(size, stream.position)));
            count = stream.file->read(to, count);
        } else {
            std::copy_n(stream.bytes.data() + stream.position, count, static_cast<unsigned char*>(to));
        }
    } catch (const std::exception& e) {
        stream.error = e.what();
        return -1;
    }
    stream.position += static_cast<std::uint64_t>(count);
    return count;
}

tmsize_t write_stream(thandle_t handle, void* from, tmsize_t count)
{
    auto& stream = *static_cast<tiff_stream*>(handle);
    const std::uint64_t end = stream.position + static_cast<std::uint64_t>(count);
    try {
        if (end > stream.bytes.size()) stream.bytes.resize(end);
    } catch (const std::bad_alloc&) {
        return -1;
    }
    std::copy_n(static_cast<unsigned char*>(from), count, stream.bytes.data() + stream.position);
    stream.position = end;
    return count;
}

toff_t seek_stream(thandle_t handle, toff_t distance, int from)
{
    auto& stream = *static_cast<tiff_stream*>(handle);
    if (from == SEEK_CUR) distance += stream.position;
    if (from == SEEK_END) distance += stream.size();
    return stream.position = distance;
}

int close_stream(thandle_t)
{
    return 0;
}
toff_t size_stream(thandle_t handle)
{
    return static_cast<tiff_stream*>(handle)->size();
}

int keep_error(TIFF*, void* user, const char*, const char* format, va_list arguments)
{
    char text[512];
    std::vsnprintf(text, sizeof text, format, arguments);
    static_cast<tiff_stream*>(user)->error = text;
    return 1;
}
// The library goes on without tags whose values lie behind the file's end, such as a palette.
int look_at_warning(TIFF*, void* user, const char*, const char* format, va_list)
{
    if (std::strstr(format, "IO error")) static_cast<tiff_stream*>(user)->lacks_tags = true;
    return 1;
}

// "m" in the mode: don't map the file into memory.
tiff_handle open_tiff(const std::string& path, const char* mode, tiff_stream& stream)
{
    const std::unique_ptr<TIFFOpenOptions, decltype(&TIFFOpenOptionsFree)> options(TIFFOpenOptionsAlloc(),
                                                                                   TIFFOpenOptionsFree);
    if (!options) throw std::bad_alloc();
    TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), most_bytes_at_once);
    TIFFOpenOptionsSetErrorHandlerExtR(options.get(), keep_error, &stream);
    TIFFOpenOptionsSetWarningHandlerExtR(options.get(), look_at_warning, &stream);
    return tiff_handle(TIFFClientOpenExt(path.c_str(), mode, &stream, read_stream, write_stream, seek_stream,
                                         close_stream, size_stream, nullptr, nullptr, options.get()),
                       TIFFClose);
}

template <class T>
T get(TIFF* tiff, std::uint32_t tag)
{
    T value{};
    TIFFGetFieldDefaulted(tiff, tag, &value);
    return value;
}

std::uint16_t half_of(std::uint16_t value)
{
    return value;
}
std::uint16_t half_of(float value)
{
    return float_table_index(value);
}
std::uint16_t half_of(double value)
{
    return float_table_index(static_cast<float>(value));
}

template <class T>
void to_halves(const unsigned char* from, std::uint8_t* to, int count)
{
    for (int x = 0; x < count; x++, from += sizeof(T), to += 2) {
        const std::uint16_t half = half_of(load_little<T>(from));
        std::memcpy(to, &half, 2);
    }
}

void to_halves(int bits, const unsigned char* from, std::uint8_t* to, int count)
{
    if (bits == 16) to_halves<std::uint16_t>(from, to, count);
    if (bits == 32) to_halves<float>(from, to, count);
    if (bits == 64) to_halves<double>(from, to, count);
}

// A file of floats. libtiff's own interface to pixels refuses them; here they keep their range as halves.
class float_tiff
{
  public:
    // Looks at the file's tags only.
    explicit float_tiff(TIFF* tiff)
        : tiff_(tiff), width_(static_cast<int>(get<std::uint32_t>(tiff, TIFFTAG_IMAGEWIDTH))),
          height_(static_cast<int>(get<std::uint32_t>(tiff, TIFFTAG_IMAGELENGTH))),
          sample_bytes_(get<std::uint16_t>(tiff, TIFFTAG_BITSPERSAMPLE) / 8),
          samples_(get<std::uint16_t>(tiff, TIFFTAG_SAMPLESPERPIXEL))
    {
        if (samples_ < 3) planes_ = {0, 3}; // grey and alpha
        planes_.resize(std::min(planes_.size(), static_cast<std::size_t>(samples_)));
    }

    bool is_one() const
    {
        const int bits = get<std::uint16_t>(tiff_, TIFFTAG_BITSPERSAMPLE);
        const int photometric = get<std::uint16_t>(tiff_, TIFFTAG_PHOTOMETRIC);
        return get<std::uint16_t>(tiff_, TIFFTAG_SAMPLEFORMAT) == SAMPLEFORMAT_IEEEFP &&
               (bits == 16 || bits == 32 || bits == 64) && TIFFScanlineSize64(tiff_) != 0 &&
               ((photometric == PHOTOMETRIC_RGB && samples_ >= 3) ||
                (photometric == PHOTOMETRIC_MINISBLACK && samples_ >= 1));
    }

    // Tiles and rows that can't be decoded stay zero, and the result is false.
    bool load(image& out, const input_file& file) const
    {
        const std::int64_t pixel_bytes = std::int64_t{samples_} * sample_bytes_;
        check_picture_size(file.path(), width_, height_, pixel_bytes, file.size(), most_packing);
        if (TIFFIsTiled(tiff_))
            check_picture_size(file.path(), get<std::uint32_t>(tiff_, TIFFTAG_TILEWIDTH),
                               get<std::uint32_t>(tiff_, TIFFTAG_TILELENGTH), pixel_bytes, file.size(),
                               most_packing);

        const bool alpha = planes_.back() == 3;
        begin_picture(out, file.path(), alpha ? "BGRA" : "BGR", 16, width_, height_);
        const auto take = [&](const unsigned char* values, int sample, int x, int y, int count) {
            if (sample >= std::ssize(planes_)) return;
            const std::size_t at =
                static_cast<std::size_t>(y) * static_cast<std::size_t>(width_) + static_cast<std::size_t>(x);
            to_halves(8 * sample_bytes_, values, out.planes[planes_[sample]].data() + 2 * at, count);
        };
        bool whole = read_tiff_samples(tiff_, file, take);
        if (!whole) {
            clear_rows_from(out, 0);
            whole = read_tiff_samples_slowly(tiff_, take);
        }
        if (samples_ < 3) {
            copy_plane(out.planes[1], out.planes[0]);
            copy_plane(out.planes[2], out.planes[0]);
        }
        return whole;
    }

  private:
    TIFF* tiff_;
    int width_;
    int height_;
    int sample_bytes_;
    int samples_;
    std::vector<std::size_t> planes_{2, 1, 0, 3}; // where the file's first samples go
};

// A file of colours or greys with 8 or 16 bits, as most programs write them. Its picture is the one that
// libtiff's own interface to pixels makes of it.
class byte_tiff
{
  public:
    // Looks at the file's tags only.
    explicit byte_tiff(TIFF* tiff)
        : tiff_(tiff), photometric_(get<std::uint16_t>(tiff, TIFFTAG_PHOTOMETRIC)),
          is_deep_(get<std::uint16_t>(tiff, TIFFTAG_BITSPERSAMPLE) == 16),
          samples_(get<std::uint16_t>(tiff, TIFFTAG_SAMPLESPERPIXEL))
    {
        std::uint16_t extra = 0;
        const std::uint16_t* kinds = nullptr;
        TIFFGetFieldDefaulted(tiff, TIFFTAG_EXTRASAMPLES, &extra, &kinds);
        const int kind = extra > 0 ? kinds[0] : EXTRASAMPLE_UNSPECIFIED;
        if (samples_ > 3) alpha_ = 3; // whatever it calls itself
        if (samples_ == 2 && kind != EXTRASAMPLE_UNSPECIFIED) alpha_ = 1;
        colors_lack_alpha_ = alpha_ > 0 && kind == EXTRASAMPLE_UNASSALPHA;
    }

    bool is_one() const
    {
        const int bits = get<std::uint16_t>(tiff_, TIFFTAG_BITSPERSAMPLE);
        return (is_grey() ? photometric_ == PHOTOMETRIC_MINISBLACK || is_negative()
                          : photometric_ == PHOTOMETRIC_RGB) &&
               (bits == 8 || bits == 16) &&
               get<std::uint16_t>(tiff_, TIFFTAG_SAMPLEFORMAT) != SAMPLEFORMAT_IEEEFP &&
               get<std::uint16_t>(tiff_, TIFFTAG_ORIENTATION) == ORIENTATION_TOPLEFT;
    }

    // Tiles and rows that can't be decoded stay zero, and the result is false.
    bool load(image& out, const input_file& file) const
    {
        const auto take = [&](const unsigned char* values, int sample, int x, int y, int count) {
            take_samples(out, values, sample, x, y, static_cast<std::size_t>(count));
        };
        bool whole = read_tiff_samples(tiff_, file, take);
        if (!whole) {
            clear_rows_from(out, 0);
            whole = read_tiff_samples_slowly(tiff_, take);
        }
        if (colors_lack_alpha_) multiply_by_alpha(out);
        return whole;
    }

  private:
    bool is_grey() const { return samples_ < 3; }
    bool is_negative() const { return photometric_ == PHOTOMETRIC_MINISWHITE; }

    void take_samples(image& out, const unsigned char* values, int sample, int x, int y,
                      std::size_t count) const
    {
        if (sample != alpha_ && sample >= (is_grey() ? 1 : 3)) return;
        const std::size_t at =
            static_cast<std::size_t>(y) * static_cast<std::size_t>(out.width) + static_cast<std::size_t>(x);
        std::uint8_t* const to = out.planes[sample == alpha_ ? 3 : 2 - sample].data() + at;
        if (is_deep_)
            for (std::size_t i = 0; i < count; i++)
                to[i] = static_cast<std::uint8_t>((load_little<std::uint16_t>(values + 2 * i) + 128) / 257);
        else
            std::memcpy(to, values, count);
        if (sample > 0) return;
        if (is_negative())
            for (std::size_t i = 0; i < count; i++)
                to[i] = static_cast<std::uint8_t>(255 - to[i]);
        if (alpha_ < 0) std::memset(out.planes[3].data() + at, 255, count);
        if (is_grey())
            for (const std::size_t plane : {0, 1})
                std::memcpy(out.planes[plane].data() + at, to, count);
    }

    static void multiply_by_alpha(image& out)
    {
        const auto pixels = static_cast<std::int64_t>(out.pixel_count());
        parallel_ranges(out.height, pixels, [&](int begin, int end) {
            const std::uint8_t* alpha = out.planes[3].data();
            for (const std::size_t plane : {0, 1, 2})
                for (std::ptrdiff_t i = std::ptrdiff_t{begin} * out.width;
                     i < std::ptrdiff_t{end} * out.width; i++) {
                    std::uint8_t& color = out.planes[plane].data()[i];
                    color = static_cast<std::uint8_t>((color * alpha[i] + 127) / 255);
                }
        });
    }

    TIFF* tiff_;
    int photometric_;
    bool is_deep_;
    int samples_;
    int alpha_ = -1; // which sample it is
    bool colors_lack_alpha_;
};

// Samples of one kind, side by side in each pixel.
void set_tags(TIFF* tiff, int width, int height, int samples, int bits)
{
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, height);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, bits);
    if (bits == 32) TIFFSetField(tiff, TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_IEEEFP);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, COMPRESSION_LZW);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, samples >= 3 ? PHOTOMETRIC_RGB : PHOTOMETRIC_MINISBLACK);
    TIFFSetField(tiff, TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, samples);
    if (samples % 2 == 0) {
        std::uint16_t kind = EXTRASAMPLE_ASSOCALPHA;
        TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &kind);
    }
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, 128);
}

// `fill_row(y, row)` puts one row's samples side by side.
template <class T, class Fill>
void write_tiff(const std::string& path, int width, int height, int samples, const Fill& fill_row)
{
    tiff_stream stream;
    bool complete = false;
    {
        const tiff_handle tiff = open_tiff(path, "wm", stream);
        if (!tiff) throw io::write_error(path, stream.error);
        set_tags(tiff.get(), width, height, samples, 8 * sizeof(T));
        std::vector<T> row(static_cast<std::size_t>(samples) * static_cast<std::size_t>(width));
        complete = true;
        for (int y = 0; complete && y < height; y++) {
            fill_row(y, row.data());
            complete = TIFFWriteScanline(tiff.get(), row.data(), static_cast<std::uint32_t>(y), 0) >= 0;
        }
        complete = complete && TIFFFlush(tiff.get());
    }
    if (!complete) throw io::write_error(path, stream.error);
    write_file(path, stream.bytes);
}

void note_damage(image& out, const tiff_stream& stream)
{
    note_early_end(out);
    if (!stream.error.empty()) out.fault = stream.error;
}

// The file's rows are columns of the picture.
bool lies(std::uint16_t orientation)
{
    return orientation >= ORIENTATION_LEFTTOP && orientation <= ORIENTATION_LEFTBOT;
}

lib::plane<std::uint32_t> stand_up(const lib::plane<std::uint32_t>& lying, std::size_t columns,
                                   std::size_t rows, std::uint16_t orientation)
{
    const bool from_right = orientation == ORIENTATION_RIGHTTOP || orientation == ORIENTATION_RIGHTBOT;
    const bool from_bottom = orientation == ORIENTATION_LEFTBOT || orientation == ORIENTATION_RIGHTBOT;
    lib::plane<std::uint32_t> picture(lying.size());
    for (std::size_t row = 0; row < rows; row++)
        for (std::size_t column = 0; column < columns; column++) {
            const std::size_t x = from_right ? rows - 1 - row : row;
            const std::size_t y = from_bottom ? columns - 1 - column : column;
            picture.data()[y * rows + x] = lying.data()[row * columns + column];
        }
    return picture;
}

// False when some of the picture can't be decoded. One that lies on its side stays so.
bool read_rgba(TIFF* tiff, std::uint32_t width, std::uint32_t height, std::uint32_t* raster)
{
    TIFFRGBAImage reader;
    char message[1024];
    if (!TIFFRGBAImageOK(tiff, message) || !TIFFRGBAImageBegin(&reader, tiff, 1, message))
        throw io::invalid_format(TIFFFileName(tiff), "Unsupported TIFF variant");
    reader.req_orientation = ORIENTATION_TOPLEFT;
    if (lies(reader.orientation)) reader.orientation = ORIENTATION_TOPLEFT; // it would be mirrored
    const bool whole = TIFFRGBAImageGet(&reader, raster, width, height);
    TIFFRGBAImageEnd(&reader);
    return whole;
}

class tiff_fmt final : public format
{
  public:
    const char* name() const override { return "tiff"; }

    void load(image& out, const std::string& path, const layer&) const override
    {
        input_file file(path);
        tiff_stream stream;
        stream.file = &file;
        const tiff_handle tiff = open_tiff(path, "rm", stream);
        // What describes the picture mostly comes last, so half-written files lack it.
        if (!tiff && stream.position >= stream.size()) throw io::eof_error(path);
        if (!tiff) throw io::invalid_format(path, "Unsupported TIFF variant");

        if (const float_tiff floats(tiff.get()); floats.is_one()) {
            if (!floats.load(out, file) || stream.lacks_tags) note_damage(out, stream);
            return;
        }

        const auto width = get<std::uint32_t>(tiff.get(), TIFFTAG_IMAGEWIDTH);
        const auto height = get<std::uint32_t>(tiff.get(), TIFFTAG_IMAGELENGTH);
        check_picture_size(path, width, height, 8, file.size(), most_packing);
        const auto orientation = get<std::uint16_t>(tiff.get(), TIFFTAG_ORIENTATION);
        begin_picture(out, path, "BGRA", 8, static_cast<int>(lies(orientation) ? height : width),
                      static_cast<int>(lies(orientation) ? width : height));
        if (stream.lacks_tags) note_damage(out, stream);
        if (const byte_tiff bytes(tiff.get()); bytes.is_one()) {
            if (!bytes.load(out, file)) note_damage(out, stream);
            return;
        }

        // Up to the first strip or tile that can't be decoded.
        lib::plane<std::uint32_t> raster(std::size_t{width} * height);
        if (!read_rgba(tiff.get(), width, height, raster.data())) note_damage(out, stream);
        if (lies(orientation)) raster = stand_up(raster, width, height, orientation);
        split_bgra32(reinterpret_cast<const std::uint8_t*>(raster.data()), out.planes[2].data(),
                     out.planes[1].data(), out.planes[0].data(), out.planes[3].data(), raster.size());
    }

    void save(const image& in, const std::string& path, const export_options& options) const override
    {
        const std::vector<int> planes = planes_to_save_rgb(in, options.ignore_alpha);
        if (planes.empty()) throw io::invalid_format(path, "Cannot export an empty image");
        write_tiff<std::uint8_t>(path, in.width, in.height, static_cast<int>(planes.size()),
                                 [&](int y, std::uint8_t* row) { interleave_row(in, planes, y, row); });
    }

    void save_fp(const image_fp& in, const std::string& path, const export_options& options) const override
    {
        const int samples = in.has_alpha() && !options.ignore_alpha ? 4 : 3;
        write_tiff<float>(path, in.width, in.height, samples, [&](int y, float* row) {
            const std::size_t at = static_cast<std::size_t>(y) * static_cast<std::size_t>(in.width);
            for (std::size_t x = 0; x < static_cast<std::size_t>(in.width); x++) {
                for (std::size_t k = 0; k < 3; k++)
                    *row++ = in.planes[2 - k][at + x];
                if (samples == 4) *row++ = in.planes[3][at + x];
            }
        });
    }
};

const tiff_fmt tiff;
const format_registration registration(tiff, {"tiff", "tif", "tx", "tex"});
const format_registration registration_of_floats(tiff, {"ftif"}, file_colors::linear);

} // namespace

} // namespace img
