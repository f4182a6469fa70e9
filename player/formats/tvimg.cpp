/*
 * Reads the picture block by block and fills the planes of an image. The format object lists the
 * channels or hands the open file to the loader, whose loop passes each block before the end block
 * to a handler that must use up the whole payload, since the next header follows it directly. The
 * size has to come before the channel list and the pixels. The list settles which ids matter and
 * whether the picture has 8 or 16 bits, and pixel blocks are then checked against both, unpacked
 * and stored rectangle by rectangle, with rows in parallel.
 */
#include "player/base/parallel.h"
#include "player/formats/format.h"
#include "player/formats/tvimg_file.h"
#include "player/image/tables.h"

#include <algorithm>
#include <array>
#include <memory>
#include <optional>

#include <libdeflate.h>

// The renderer's multi-channel pictures. One channel becomes the colours; without a choice it is the main
// one, and alpha and depth come along.
namespace img {

namespace {

// ---- Pixels ----

struct rectangle {
    int x, y, width, height;

    // Widened before the product, because two large ints would overflow.
    std::int64_t pixels() const { return std::int64_t{width} * height; }
};

// Where values of several components go into one plane, neighbours of the middle count more.
float combined(const float* value, int components)
{
    // The weights of each case add up to one, so equal components keep their value: 1, 2, 3 give
    // (1 + 4 + 3) / 4 = 2. Packed colour, which has 0 components, must not get here, as it would
    // take the default case.
    switch (components) {
    case 1:
        return value[0];
    case 2:
        return (value[0] + value[1]) * 0.5f;
    case 3:
        return (value[0] + 2 * value[1] + value[2]) * 0.25f;
    default:
        return (value[0] + 3 * value[1] + 3 * value[2] + value[3]) * 0.125f;
    }
}

// Calls value(pixel's values) for the whole rectangle and stores the results as halves.
template <class Value>
void store_halves(image& out, std::size_t plane, const rectangle& where, const float* from, int components,
                  Value value)
{
    auto* to = reinterpret_cast<std::uint16_t*>(out.planes[plane].data());
    parallel_ranges(where.height, where.pixels(), [&](int begin, int end) {
        for (int y = begin; y < end; y++) {
            // Rows of the plane lie a whole picture width apart, rows of the source only the
            // rectangle's width. Both starts are computed from y alone, so the ranges can run at
            // the same time and in any order.
            std::uint16_t* row = to + std::int64_t{where.y + y} * out.width + where.x;
            const float* pixel = from + std::int64_t{y} * where.width * components;
            for (int x = 0; x < where.width; x++, pixel += components)
                row[x] = float_table_index(value(pixel));
        }
    });
}

// The bits of the three colours take turns, from the highest down. Each byte of a word holds a part of all
// three.
constexpr auto packed_color_table = [] {
    std::array<std::array<std::uint32_t, 256>, 3> table{};
    for (std::size_t byte = 0; byte < 3; byte++)
        for (std::uint32_t value = 0; value < 256; value++)
            for (std::size_t bit = 0; bit < 8; bit++)
                if (value >> bit & 1) {
                    // Bit 0 of byte 1 is place 8: 8 % 3 = 2 makes it plane 0, blue, and 8 / 3 = 2
                    // makes it that colour's third highest bit, 0x20. Place 23 ends up as blue's
                    // lowest bit.
                    const std::size_t place = 8 * byte + bit;
                    const std::size_t plane = 2 - place % 3; // red first
                    table[byte][value] |= 0x80u >> (place / 3) << (8 * plane);
                }
    return table;
}();

// Needs a picture of 8 bits, as it writes one byte for each value. A pixel takes four bytes and
// the fourth is passed over. The three table entries never share a bit, so or-ing them joins the
// parts.
void store_packed(image& out, const rectangle& where, const std::uint8_t* from)
{
    parallel_ranges(where.height, where.pixels(), [&](int begin, int end) {
        for (int y = begin; y < end; y++) {
            const std::int64_t row = std::int64_t{where.y + y} * out.width + where.x;
            const std::uint8_t* word = from + std::int64_t{y} * where.width * 4;
            for (int x = 0; x < where.width; x++, word += 4) {
                const std::uint32_t color = packed_color_table[0][word[0]] | packed_color_table[1][word[1]] |
                                            packed_color_table[2][word[2]];
                for (std::size_t plane = 0; plane < 3; plane++)
                    out.planes[plane][row + x] = static_cast<std::uint8_t>(color >> (8 * plane));
            }
        }
    });
}

// ---- Loading ----

class tvimg_loader
{
  public:
    // A key of 0 means that nothing was chosen and the roles in the channel list decide. Otherwise
    // the index is the channel's id, as layers() gives it out, and alpha_ and depth_ stay empty.
    tvimg_loader(image& out, tvimg_file& file, const layer& which)
        : out_(out), file_(file), by_role_(which.key == 0)
    {
        if (!by_role_) color_ = static_cast<std::uint32_t>(which.index);
    }

    void load()
    {
        // The end block may be absent once the size is known, so a file that simply stops after a
        // whole block still loads. Before that, reading goes on and running out of data is an
        // error.
        while (!(known_size_ && file_.at_end())) {
            const tvimg_block block = file_.next_block();
            if (block.type == tvimg_end) break;
            load_block(block);
        }
        if (!known_size_) file_.refuse("Invalid resolution");
        if (!has_pixels_) note_early_end(out_);
    }

  private:
    void load_block(const tvimg_block& block)
    {
        switch (block.type) {
        case tvimg_resolution:
            return set_resolution(block);
        case tvimg_channels:
            return choose_channels(block);
        case tvimg_float1:
            return load_pixels(block, 1);
        case tvimg_float2:
            return load_pixels(block, 2);
        case tvimg_float3:
            return load_pixels(block, 3);
        case tvimg_float4:
            return load_pixels(block, 4);
        case tvimg_packed:
            return load_pixels(block, 0);
        default:
            return load_tvimg_info(file_, block, out_.metadata);
        }
    }

    void set_resolution(const tvimg_block& block)
    {
        const int width = block.at<std::int32_t>(8);
        const int height = block.at<std::int32_t>(12);
        if (width < 1 || height < 1) file_.refuse("Invalid resolution");
        // Renders of a small region are small files, and compressed ones hold up to a thousandth.
        check_picture_size(file_.path(), width, height, 10, file_.size(), 1024);
        // Floats are stored as halves, so the picture starts with 16 bits, and choose_channels
        // begins it again if the colours turn out to be packed. The rows are cleared because the
        // blocks need not cover the whole picture.
        begin_picture(out_, file_.path(), "BGR", 16, width, height);
        clear_rows_from(out_, 0);
        known_size_ = true;
        out_.metadata["resolution"] = std::to_string(width) + " " + std::to_string(height);
        file_.skip(block.payload);
    }

    void choose_channels(const tvimg_block& block)
    {
        if (!known_size_) file_.refuse("Invalid tag order");
        // Stays 0 if no entry has the wanted id. That is no error: the picture keeps its 16 bits
        // and its cleared rows.
        std::uint32_t color_data = 0;
        for (const tvimg_channel& channel : file_.read_channels(block)) {
            const bool floats = channel.data != tvimg_channel::packed_color;
            // The id is set before the comparison below, so an entry that has just become the
            // colour also supplies its kind of data. If several entries have one role, the last
            // wins.
            if (by_role_ && channel.role == tvimg_channel::color_role) color_ = channel.id;
            if (by_role_ && channel.role == tvimg_channel::alpha_role && floats) alpha_ = channel.id;
            if (by_role_ && channel.role == tvimg_channel::depth_role && floats) depth_ = channel.id;
            if (channel.id == color_) color_data = channel.data;
        }
        if (color_data == tvimg_channel::packed_color) {
            // The texts of earlier blocks, the resolution among them, are taken out before the
            // picture begins again and put back afterwards.
            const auto info = std::move(out_.metadata);
            begin_picture(out_, file_.path(), "BGR", 8, out_.width, out_.height);
            clear_rows_from(out_, 0);
            out_.metadata = info;
            // Only float channels can be alpha or depth, and the 8-bit picture has no plane for
            // them. With the ids gone, load_pixels skips their blocks.
            alpha_.reset();
            depth_.reset();
            return;
        }
        // Colours that bring their own alpha need the plane too, even without a separate alpha
        // channel or when one channel was asked for.
        if (alpha_ || color_data == tvimg_channel::color_with_alpha) add_plane(out_, 3, 'A');
        if (depth_) add_plane(out_, 4, 'Z');
    }

    // Without components the pixels are packed colour.
    void load_pixels(const tvimg_block& block, int components)
    {
        // The sums below are made in 64 bits, since a position and a width that each fit an int
        // may not fit together. After this check the store functions can write without looking at
        // bounds.
        const rectangle where{block.at<std::int32_t>(12), block.at<std::int32_t>(16),
                              block.at<std::int32_t>(20), block.at<std::int32_t>(24)};
        if (!known_size_ || where.x < 0 || where.y < 0 || where.width < 1 || where.height < 1 ||
            std::int64_t{where.x} + where.width > out_.width ||
            std::int64_t{where.y} + where.height > out_.height)
            file_.refuse("Invalid image data position");
        // Packed colour takes 4 bytes a pixel, like one float. A rectangle of 2 by 3 pixels with
        // three components takes 6 * 4 * 3 = 72 bytes.
        const std::int64_t size = where.pixels() * 4 * std::max(components, 1);
        // The payload of a compressed block says nothing about the size of its pixels, so that is
        // left to the decompression in read_data.
        if (file_.compressed() ? block.payload < 1 : block.payload != size)
            file_.refuse("Invalid image data size");

        // Colours of the other kind than the image's have no place in it.
        const std::uint32_t id = block.at<std::uint32_t>(36);
        const bool floats = components > 0;
        // An empty id equals no number, so a channel that was not found matches no block.
        const bool color = id == color_ && floats == (out_.bits[0] == 16);
        const bool alpha = id == alpha_ && floats && out_.names[3];
        const bool depth = id == depth_ && floats && out_.names[4];
        // Skipped before anything is read or decompressed, so unused channels cost little. The
        // payload still has to be passed to reach the next header.
        if (!color && !alpha && !depth) return file_.skip(block.payload);

        const unsigned char* data = read_data(block, size);
        has_pixels_ = true;
        const auto* values = reinterpret_cast<const float*>(data);
        const auto combine = [&](const float* pixel) { return combined(pixel, components); };
        if (color && !floats) store_packed(out_, where, data);
        if (color && floats) {
            // One component fills all three colours. Two give red and green, and blue repeats the
            // first: 5, 6 become blue 5, green 6, red 5.
            const int places[] = {components > 2 ? 2 : 0, components > 1 ? 1 : 0, 0}; // of blue, green, red
            for (std::size_t plane = 0; plane < 3; plane++)
                store_halves(out_, plane, where, values, components,
                             [place = places[plane]](const float* pixel) { return pixel[place]; });
            // A separate alpha channel writes to this plane as well; where both cover a pixel, the
            // later block in the file stays.
            if (components == 4 && out_.names[3])
                store_halves(out_, 3, where, values, components, [](const float* pixel) { return pixel[3]; });
        }
        if (alpha) store_halves(out_, 3, where, values, components, combine);
        if (depth) store_halves(out_, 4, where, values, components, combine);
    }

    // Valid until the next block.
    const unsigned char* read_data(const tvimg_block& block, std::int64_t size)
    {
        data_.clear();
        data_.resize(static_cast<std::size_t>(size));
        if (!file_.compressed()) {
            file_.read(data_.data(), size);
            return data_.data();
        }
        const std::string packed = file_.read_text(block.payload);
        // Made for the first compressed block and kept for the others, so uncompressed files never
        // need one.
        if (!inflater_) inflater_.reset(libdeflate_alloc_decompressor());
        if (!inflater_) throw std::bad_alloc();
        // Without a place for the actual size, libdeflate succeeds only if the stream fills the
        // buffer exactly. Too few bytes are refused just like too many.
        if (libdeflate_zlib_decompress(inflater_.get(), packed.data(), packed.size(), data_.data(),
                                       data_.size(), nullptr) != LIBDEFLATE_SUCCESS)
            file_.refuse("Invalid compressed data");
        return data_.data();
    }

    image& out_;
    tvimg_file& file_;
    const bool by_role_; // else one channel was asked for
    // Set by the first valid resolution; until then channel lists and pixels are refused.
    bool known_size_ = false;
    bool has_pixels_ = false;
    // Ids of the channels that fill the colours, plane 3 and plane 4.
    std::optional<std::uint32_t> color_;
    std::optional<std::uint32_t> alpha_;
    std::optional<std::uint32_t> depth_;
    lib::plane<unsigned char> data_;
    // The decompressor comes from libdeflate's own allocation function and has to go back through
    // its counterpart, not through delete.
    struct free_inflater {
        void operator()(libdeflate_decompressor* inflater) const { libdeflate_free_decompressor(inflater); }
    };
    std::unique_ptr<libdeflate_decompressor, free_inflater> inflater_;
};

class tvimg_fmt final : public format
{
  public:
    const char* name() const override { return "tvimg"; }

    std::vector<layer> layers(const std::string& path) const override
    {
        tvimg_file file(path);
        std::vector<layer> found;
        for (;;) {
            const tvimg_block block = file.next_block();
            // Only the first channel list counts. The key 1 marks a layer as chosen, which the
            // loader tells from the 0 of no choice.
            if (block.type == tvimg_channels)
                for (const tvimg_channel& channel : file.read_channels(block))
                    found.push_back({1, static_cast<int>(channel.id), channel.name});
            if (block.type == tvimg_channels || block.type == tvimg_end) return found;
            file.skip(block.payload);
        }
    }

    void load(image& out, const std::string& path, const layer& which) const override
    {
        tvimg_file file(path);
        tvimg_loader(out, file, which).load();
    }
};

const tvimg_fmt tvimg;
// Both registrations refer to the object above, which has to be defined first to be constructed
// first. They differ in the extension and in the linear colours given for the second.
const format_registration registration(tvimg, {"tvi"});
const format_registration registration_of_renders(tvimg, {"tvimg"}, file_colors::linear);

} // namespace

} // namespace img
