#include "player/formats/exr_attributes.h"
#include "player/formats/exr_format.h"
#include "player/formats/exr_zip.h"
#include "player/formats/half_rows.h"
#include "player/formats/image_file.h"

#include "player/base/parallel.h"
#include "player/image/color_encoding.h"

#include <OpenEXR/ImfChannelList.h>
#include <OpenEXR/ImfFrameBuffer.h>
#include <OpenEXR/ImfIO.h>
#include <OpenEXR/ImfOutputFile.h>

#include <algorithm>

namespace img {

namespace {

// The library writes the table of its chunks last, at the front: so the file is made in memory.
class memory_stream : public Imf::OStream
{
  public:
    explicit memory_stream(const std::string& path) : OStream(path.c_str()) {}
    void write(const char bytes[], int count) override
    {
        const auto size = static_cast<std::size_t>(count);
        if (at_ + size > bytes_.size()) bytes_.resize(at_ + size);
        std::memcpy(bytes_.data() + at_, bytes, size);
        at_ += size;
    }
    std::uint64_t tellp() override { return at_; }
    void seekp(std::uint64_t position) override { at_ = position; }
    file_bytes& bytes() { return bytes_; }

  private:
    file_bytes bytes_;
    std::size_t at_ = 0;
};

Imf::Compression compression_of(int option)
{
    switch (option) {
    case 1:
        return Imf::NO_COMPRESSION;
    case 2:
        return Imf::RLE_COMPRESSION;
    case 4:
        return Imf::B44A_COMPRESSION;
    case 5:
        return Imf::DWAA_COMPRESSION;
    case 6:
        return Imf::DWAB_COMPRESSION;
    default:
        return Imf::ZIP_COMPRESSION;
    }
}

using half_plane = lib::plane<std::uint16_t>;

// Writes blue, green, red and maybe alpha, each made a row at a time by fill(plane, y, row).
template <class Image, class Fill>
void write_exr(const Image& in, const std::string& path, const export_options& options, bool alpha, Fill fill)
{
    static constexpr const char* names[] = {"B", "G", "R", "A"};
    const std::size_t channels = alpha ? 4 : 3;
    const auto width = static_cast<std::size_t>(in.width);

    Imf::Header header(in.width, in.height, 1, Imath::V2f(0, 0), 1, Imf::INCREASING_Y,
                       compression_of(options.compression));
    exr_image_to_header(header, in.rate_num, in.rate_den, in.timecode, in.keycode);
    Imf::FrameBuffer source;
    std::array<half_plane, 4> planes;
    for (std::size_t i = 0; i < channels; i++) {
        planes[i].resize(in.pixel_count());
        header.channels().insert(names[i], Imf::Channel(Imf::HALF));
        source.insert(names[i],
                      Imf::Slice(Imf::HALF, reinterpret_cast<char*>(planes[i].data()), 2, 2 * width));
    }
    parallel_ranges(in.height, static_cast<std::int64_t>(in.pixel_count()), [&](int begin, int end) {
        for (int y = begin; y < end; y++)
            for (std::size_t i = 0; i < channels; i++)
                fill(i, y * width, planes[i].data() + y * width);
    });

    const bool is_zip = header.compression() == Imf::ZIP_COMPRESSION;
    memory_stream stream(path);
    {
        Imf::OutputFile writer(stream, header); // this writes the header and an empty table of chunks
        if (!is_zip) {
            writer.setFrameBuffer(source);
            writer.writePixels(in.height);
        }
    }
    if (is_zip) {
        std::vector<const std::uint16_t*> by_name;
        if (alpha) by_name.push_back(planes[3].data());
        for (std::size_t i = 0; i < 3; i++)
            by_name.push_back(planes[i].data());
        exr_add_zip_pixels(stream.bytes(), in.width, in.height, by_name);
    }
    write_file(path, stream.bytes());
}

} // namespace

void exr_fmt::save(const image& in, const std::string& path, const export_options& options) const
{
    const std::vector<int> planes = planes_to_save(in, options.ignore_alpha);
    if (planes.empty()) throw io::invalid_format(path, "Cannot export an empty image");
    const bool alpha = planes.size() % 2 == 0;
    std::array<int, 4> sources = {0, 0, 0, planes.back()};
    if (planes.size() >= 3) std::copy_n(planes.begin(), 3, sources.begin());

    std::array<std::uint16_t, 256> color_halves;
    std::array<std::uint16_t, 256> alpha_halves;
    for (std::size_t i = 0; i < 256; i++) {
        color_halves[i] = nearest_half(static_cast<float>(srgb_to_linear(static_cast<double>(i) / 255)));
        alpha_halves[i] = nearest_half(static_cast<float>(i) / 255);
    }
    write_exr(in, path, options, alpha, [&](std::size_t plane, std::size_t first, std::uint16_t* row) {
        const std::uint8_t* from = in.planes[sources[plane]].data() + first;
        const auto& halves = plane == 3 ? alpha_halves : color_halves;
        for (int x = 0; x < in.width; x++)
            row[x] = halves[from[x]];
    });
}

void exr_fmt::save_fp(const image_fp& in, const std::string& path, const export_options& options) const
{
    const bool alpha = in.has_alpha() && !options.ignore_alpha;
    write_exr(in, path, options, alpha, [&](std::size_t plane, std::size_t first, std::uint16_t* row) {
        float_row_to_half(in.planes[plane].data() + first, row, static_cast<std::size_t>(in.width));
    });
}

} // namespace img
