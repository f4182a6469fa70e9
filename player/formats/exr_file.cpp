#include "player/formats/exr_file.h"

#include <OpenEXR/Iex.h>

#include <algorithm>

namespace img {

namespace {

// Red, green, blue, alpha and depth as halves.
constexpr std::int64_t most_bytes_per_pixel = 10;

// A small data window may lie in a large display window.
constexpr std::int64_t densest_display = 65536;

// How many bytes of samples one byte of file stands for at most.
std::int64_t densest_packing(Imf::Compression compression)
{
    switch (compression) {
    case Imf::NO_COMPRESSION:
        return 1;
    case Imf::RLE_COMPRESSION:
    case Imf::B44_COMPRESSION:
    case Imf::B44A_COMPRESSION:
        return 128;
    case Imf::ZIPS_COMPRESSION:
    case Imf::ZIP_COMPRESSION:
    case Imf::PXR24_COMPRESSION:
    case Imf::PIZ_COMPRESSION:
        return 2048;
    default:
        return 65536;
    }
}

std::int64_t stored_bytes_per_pixel(const Imf::ChannelList& channels)
{
    std::int64_t bytes = 0;
    for (auto c = channels.begin(); c != channels.end(); ++c)
        if (c.channel().xSampling == 1 && c.channel().ySampling == 1)
            bytes += c.channel().type == Imf::HALF ? 2 : 4;
    return std::clamp(bytes, std::int64_t{1}, most_bytes_per_pixel);
}

void check_window(const input_file& file, const Imath::Box2i& window, std::int64_t bytes_per_pixel,
                  std::int64_t packing)
{
    check_picture_size(file.path(), std::int64_t{window.max.x} - window.min.x + 1,
                       std::int64_t{window.max.y} - window.min.y + 1, bytes_per_pixel, file.size(), packing);
}

constexpr std::uint32_t magic = 20000630;
constexpr std::uint32_t several_parts = 0x1000; // a flag of the version

// Up to the next 0.
std::string read_name(input_file& file)
{
    std::string name;
    while (const std::uint8_t byte = file.byte()) {
        if (name.size() == 255) throw io::invalid_format(file.path(), "Invalid header");
        name += static_cast<char>(byte);
    }
    return name;
}

// The library makes room for an attribute before it reads it, whatever size a damaged file gives it. Leaves
// the file at its beginning.
input_file& check_attribute_sizes(input_file& file)
{
    if (file.size() >= 8 && file.little<std::uint32_t>() == magic) {
        const bool more_headers = file.little<std::uint32_t>() & several_parts;
        int attributes = 0;
        do {
            for (attributes = 0; !read_name(file).empty(); attributes++) {
                read_name(file); // its type
                const auto size = file.little<std::uint32_t>();
                if (file.skip(size) != size) throw io::invalid_format(file.path(), "Invalid attribute size");
            }
        } while (more_headers && attributes > 0);
    }
    file.seek(0);
    return file;
}

} // namespace

bool exr_input_stream::read(char bytes[], int count)
{
    if (file_.read(bytes, count) != count) throw Iex::InputExc("Unexpected end of file.");
    return file_.left() > 0;
}

exr_file::exr_file(const std::string& path) : bytes(path), stream(check_attribute_sizes(bytes)), parts(stream)
{
}

Imath::Box2i exr_intersection(const Imath::Box2i& a, const Imath::Box2i& b)
{
    return {{std::max(a.min.x, b.min.x), std::max(a.min.y, b.min.y)},
            {std::min(a.max.x, b.max.x), std::min(a.max.y, b.max.y)}};
}

exr_windows exr_check_windows(const input_file& file, const Imf::Header& header)
{
    exr_windows windows;
    windows.display = header.displayWindow();
    windows.data = header.dataWindow();
    check_window(file, windows.display, most_bytes_per_pixel, densest_display);
    check_window(file, windows.data, stored_bytes_per_pixel(header.channels()),
                 densest_packing(header.compression()));
    windows.overlap = exr_intersection(windows.display, windows.data);
    return windows;
}

} // namespace img
