#include "player/formats/exr_attributes.h"
#include "player/formats/exr_chunks.h"
#include "player/formats/exr_file.h"
#include "player/formats/exr_format.h"
#include "player/formats/exr_layers.h"
#include "player/formats/half_rows.h"

#include "player/base/parallel.h"

#include <OpenEXR/ImfFrameBuffer.h>
#include <OpenEXR/ImfInputPart.h>
#include <OpenEXR/ImfRgbaFile.h>
#include <OpenEXR/ImfThreading.h>

#include <optional>

namespace img {

namespace {

using sample_plane = lib::plane<std::uint8_t>;

constexpr std::array<char, 8> all_planes = {'B', 'G', 'R', 'A', 'Z'};
constexpr std::array<char, 8> color_planes = {'B', 'G', 'R'};

// The picture's size and everything that the header tells about it. A plane that won't be written whole
// begins with fresh memory: it comes zeroed, and costs nothing where nobody draws.
void begin_exr_picture(image& out, const exr_file& in, int part, const exr_windows& windows,
                       const std::array<char, 8>& planes, int bits, bool written_whole)
{
    if (!written_whole) out.clear();
    allocate_image_as(out, planes, bits, windows.width(), windows.height());
    out.set_source_path(in.bytes.path());
    out.attributes[0] = windows.width() / 2;
    out.attributes[1] = windows.height() / 2;
    exr_header_to_image(in.parts.header(part), out);
}

// Calls body(y) for every row that is stored and shown.
template <class Body>
void for_overlap_rows(const exr_windows& windows, Body body)
{
    const int rows = windows.overlap.max.y - windows.overlap.min.y + 1;
    parallel_ranges(rows, std::int64_t{rows} * windows.width(), [&](int begin, int end) {
        for (int i = begin; i < end; i++)
            body(windows.overlap.min.y + i);
    });
}

// Samples of one channel for the stored rows that are shown, at the data window's whole width.
struct channel_samples {
    channel_samples(const exr_windows& windows, std::size_t sample_size)
        : windows_(windows), size_(sample_size),
          bytes_(static_cast<std::size_t>(windows.data_width()) * sample_size *
                 static_cast<std::size_t>(windows.overlap.max.y - windows.overlap.min.y + 1))
    {
    }
    Imf::Slice slice(Imf::PixelType type)
    {
        return Imf::Slice::Make(type, bytes_.data(), Imath::V2i(windows_.data.min.x, windows_.overlap.min.y),
                                windows_.data_width(), windows_.height(), size_,
                                size_ * static_cast<std::size_t>(windows_.data_width()));
    }
    // The first sample of the row that the picture shows.
    template <class T>
    const T* row(int y) const
    {
        const std::size_t line = static_cast<std::size_t>(y - windows_.overlap.min.y);
        return reinterpret_cast<const T*>(bytes_.data()) +
               line * static_cast<std::size_t>(windows_.data_width()) + windows_.skipped_columns();
    }

  private:
    const exr_windows& windows_;
    std::size_t size_;
    sample_plane bytes_;
};

// Where the shown part of a stored row goes.
template <class T>
T* shown_row(image& out, std::size_t plane, const exr_windows& windows, int y)
{
    return reinterpret_cast<T*>(out.planes[plane].data()) + windows.first_pixel(y);
}

void read_rows(exr_file& in, int part, const exr_windows& windows, const Imf::FrameBuffer& target)
{
    Imf::InputPart reader(in.parts, part);
    reader.setFrameBuffer(target);
    reader.readPixels(windows.overlap.min.y, windows.overlap.max.y);
}

// Any kind of part, through the library and its threads. Halves that all fit into the picture go straight
// into a plane; other samples are placed afterwards.
void read_through_library(exr_file& in, int part, const exr_windows& windows,
                          std::span<const exr_shown_channel> shown, image& out)
{
    const Imf::ChannelList& channels = in.parts.header(part).channels();
    const bool fits = windows.shown_columns() == static_cast<std::size_t>(windows.data_width());
    std::vector<std::optional<channel_samples>> samples(shown.size());
    Imf::FrameBuffer target;
    for (std::size_t i = 0; i < shown.size(); i++) {
        const bool is_float = channels[shown[i].name].type == Imf::FLOAT;
        if (fits && !is_float) {
            const std::int64_t width = windows.width();
            target.insert(shown[i].name,
                          Imf::Slice::Make(Imf::HALF, out.planes[shown[i].first_plane].data(),
                                           windows.display.min, width, std::int64_t{windows.height()},
                                           std::size_t{2}, 2 * static_cast<std::size_t>(width)));
        } else {
            samples[i].emplace(windows, is_float ? 4 : 2);
            target.insert(shown[i].name, samples[i]->slice(is_float ? Imf::FLOAT : Imf::HALF));
        }
    }
    read_rows(in, part, windows, target);

    const std::size_t count = windows.shown_columns();
    for_overlap_rows(windows, [&](int y) {
        for (std::size_t i = 0; i < shown.size(); i++) {
            auto* first = shown_row<std::uint16_t>(out, shown[i].first_plane, windows, y);
            if (samples[i] && channels[shown[i].name].type == Imf::FLOAT)
                float_row_to_half(samples[i]->row<float>(y), first, count);
            else if (samples[i])
                std::memcpy(first, samples[i]->row<std::uint16_t>(y), count * 2);
            for (std::size_t plane = shown[i].first_plane + 1; plane <= shown[i].last_plane; plane++)
                std::memcpy(shown_row<std::uint16_t>(out, plane, windows, y), first, count * 2);
        }
    });
}

// Reads the channels that the part has into planes of halves; the others stay zero.
void load_channels(image& out, exr_file& in, int part, std::vector<exr_shown_channel> shown)
{
    const Imf::Header& header = in.parts.header(part);
    const exr_windows windows = exr_check_windows(in.bytes, header);
    std::array<char, 8> planes = color_planes;
    for (const exr_shown_channel& use : shown)
        planes[use.first_plane] = all_planes[use.first_plane];
    const bool complete = std::erase_if(shown, [&](const exr_shown_channel& use) {
                              return !header.channels().findChannel(use.name);
                          }) == 0;

    begin_exr_picture(out, in, part, windows, planes, 16, complete && windows.covered());
    if (shown.empty() || windows.overlap.isEmpty()) return;
    if (!exr_read_chunks(in, part, windows, shown, out)) read_through_library(in, part, windows, shown, out);
}

// Colour stored as luminance and chroma at a lower resolution.
void load_luminance_chroma(image& out, exr_file& in)
{
    const Imf::Header& header = in.parts.header(0);
    const exr_windows windows = exr_check_windows(in.bytes, header);
    in.stream.seekg(0);
    Imf::RgbaInputFile reader(in.stream);
    const bool alpha = reader.channels() & Imf::WRITE_A;
    std::array<char, 8> planes = color_planes;
    if (alpha) planes[3] = 'A';
    begin_exr_picture(out, in, 0, windows, planes, 16, windows.covered());
    if (windows.overlap.isEmpty()) return;

    const auto stride = static_cast<std::size_t>(windows.data_width());
    lib::plane<std::uint64_t> pixels(stride *
                                     static_cast<std::size_t>(windows.data.max.y - windows.data.min.y + 1));
    static_assert(sizeof(Imf::Rgba) == sizeof(std::uint64_t));
    auto* first = reinterpret_cast<Imf::Rgba*>(pixels.data());
    reader.setFrameBuffer(first - windows.data.min.x - std::ptrdiff_t(stride) * windows.data.min.y, 1,
                          stride);
    reader.readPixels(windows.data.min.y, windows.data.max.y);

    for_overlap_rows(windows, [&](int y) {
        const Imf::Rgba* from =
            first + static_cast<std::size_t>(y - windows.data.min.y) * stride + windows.skipped_columns();
        auto* blue = shown_row<std::uint16_t>(out, 0, windows, y);
        auto* green = shown_row<std::uint16_t>(out, 1, windows, y);
        auto* red = shown_row<std::uint16_t>(out, 2, windows, y);
        auto* opacity = alpha ? shown_row<std::uint16_t>(out, 3, windows, y) : nullptr;
        for (std::size_t x = 0; x < windows.shown_columns(); x++) {
            blue[x] = from[x].b.bits();
            green[x] = from[x].g.bits();
            red[x] = from[x].r.bits();
            if (opacity) opacity[x] = from[x].a.bits();
        }
    });
}

void load_default_layer(image& out, exr_file& in)
{
    const Imf::ChannelList& channels = in.parts.header(0).channels();
    const auto has = [&](const char* name) { return channels.findChannel(name) != nullptr; };
    const bool colors = has("R") || has("G") || has("B");
    if (!colors && (has("RY") || has("BY"))) return load_luminance_chroma(out, in);

    std::vector<exr_shown_channel> shown;
    if (!colors && has("Y"))
        shown = {{"Y", 0, 2}};
    else
        shown = {{"R", 2, 2}, {"G", 1, 1}, {"B", 0, 0}};
    if (has("A")) shown.push_back({"A", 3, 3});
    if (has("Z")) shown.push_back({"Z", 4, 4});
    load_channels(out, in, 0, shown);
}

// Whole numbers are mostly ids: their low bits are spread over the colours, so that neighbours look
// different.
void load_ids(image& out, exr_file& in, int part, const std::string& channel)
{
    const exr_windows windows = exr_check_windows(in.bytes, in.parts.header(part));
    begin_exr_picture(out, in, part, windows, color_planes, 8, windows.covered());
    if (windows.overlap.isEmpty()) return;

    channel_samples samples(windows, 4);
    Imf::FrameBuffer target;
    target.insert(channel, samples.slice(Imf::UINT));
    read_rows(in, part, windows, target);
    for_overlap_rows(windows, [&](int y) {
        const auto* ids = samples.row<std::uint32_t>(y);
        for (std::size_t plane = 0; plane < 3; plane++) {
            auto* to = shown_row<std::uint8_t>(out, plane, windows, y);
            for (std::size_t x = 0; x < windows.shown_columns(); x++) {
                const std::uint32_t id = ids[x] >> (2 - plane);
                unsigned value = 0;
                for (int j = 0; j < 8; j++)
                    value |= (id >> (3 * j) & 1) << (7 - j);
                to[x] = static_cast<std::uint8_t>(value);
            }
        }
    });
}

void exr_load_layer(image& out, exr_file& in, std::string name)
{
    const int part = exr_select_part(in.parts, name);
    const Imf::ChannelList& channels = in.parts.header(part).channels();
    const exr_channel_group group = exr_find_group(in.bytes.path(), channels, name);
    if (group.single && channels[group.red].type == Imf::UINT) return load_ids(out, in, part, group.red);
    if (group.single) return load_channels(out, in, part, {{group.red, 0, 2}});

    std::vector<exr_shown_channel> shown = {{group.red, 2, 2}, {group.green, 1, 1}, {group.blue, 0, 0}};
    if (!group.alpha.empty()) shown.push_back({group.alpha, 3, 3});
    load_channels(out, in, part, shown);
}

const exr_fmt exr;
const format_registration registration(exr, {"exr", "sxr"}, file_colors::linear);

} // namespace

std::vector<layer> exr_fmt::layers(const std::string& path) const
{
    return exr_list_layers(exr_file(path));
}

void exr_fmt::load(image& out, const std::string& path, const layer& which) const
{
    exr_file in(path);
    if (which.key == 2)
        exr_load_layer(out, in, which.name);
    else
        load_default_layer(out, in);
}

void exr_set_thread_count(int count)
{
    try {
        // One by one: if the system refuses one of a new pool's threads, the others work on without a pool.
        for (int i = 1; i <= count; i++)
            Imf::setGlobalThreadCount(i);
    } catch (const std::exception&) { // there are fewer, or none
    }
}

} // namespace img
