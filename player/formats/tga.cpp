#include "player/formats/format.h"
#include "player/formats/image_file.h"
#include "player/formats/tga_encode.h"
#include "player/image/packed_rows.h"

#include <algorithm>

namespace img {

namespace {

enum : int { true_color = 2, grey = 3, run_length = 8 }; // image types; run-length ones are 10 and 11

struct tga_header {
    int width = 0;
    int height = 0;
    int depth = 0;
    bool is_grey = false;
    bool packed = false;
    bool top_first = false;
    bool tells_of_alpha = false;

    std::size_t pixel_bytes() const { return static_cast<std::size_t>(depth + 7) / 8; }
    bool has_grey_alpha() const { return is_grey && depth == 16; }
    const char* planes() const { return depth == 8 ? "L" : depth == 32 || has_grey_alpha() ? "BGRA" : "BGR"; }
};

// Leaves the file at its pixels.
tga_header read_header(input_file& file)
{
    unsigned char bytes[18];
    file.read_exactly(bytes, sizeof bytes);
    const int kind = bytes[2] & ~run_length;
    if (bytes[1] != 0 || (kind != true_color && kind != grey))
        throw io::invalid_format(file.path(), "Unsupported variant");

    tga_header header;
    header.width = load_little<std::uint16_t>(bytes + 12);
    header.height = load_little<std::uint16_t>(bytes + 14);
    header.depth = bytes[16];
    header.is_grey = kind == grey;
    header.packed = bytes[2] & run_length;
    header.top_first = bytes[17] & 0x20;
    header.tells_of_alpha = bytes[17] & 0xf; // how many bits it has
    file.skip(bytes[0]);
    for (const int known : {8, 15, 16, 24, 32})
        if (header.depth == known) return header;
    throw io::invalid_format(file.path(), "Unsupported bit depth");
}

// Takes a row's pixels apart, into the planes from `at` on.
void store_row(const std::vector<std::uint8_t>& row, const tga_header& header, image& out, std::size_t at)
{
    const auto width = static_cast<std::size_t>(header.width);
    std::uint8_t* const blue = out.planes[0].data() + at;
    if (header.depth == 8) {
        std::copy(row.begin(), row.end(), blue);
        return;
    }
    std::uint8_t* const green = out.planes[1].data() + at;
    std::uint8_t* const red = out.planes[2].data() + at;
    if (header.depth == 24) {
        split_bgr24(row.data(), blue, green, red, width);
    } else if (header.depth == 32) {
        split_bgra32(row.data(), blue, green, red, out.planes[3].data() + at, width);
    } else if (header.has_grey_alpha()) {
        for (std::size_t x = 0; x < width; x++) {
            blue[x] = green[x] = red[x] = row[2 * x];
            out.planes[3][at + x] = row[2 * x + 1];
        }
    } else {
        rgb555_to_planes(row.data(), blue, green, red, width);
    }
}

// Goes through packets that needn't end where rows do.
class packet_reader
{
  public:
    packet_reader(std::span<const unsigned char> from, std::size_t pixel_bytes)
        : from_(from), bytes_(pixel_bytes)
    {
    }

    // Fewer than `count` pixels only at the end of the data.
    std::size_t read(std::uint8_t* to, std::size_t count)
    {
        std::size_t done = 0;
        while (done < count) {
            if (left_ == 0) {
                if (from_.size() < 1 + bytes_) break;
                run_ = from_[0] & 0x80;
                left_ = (from_[0] & 0x7fu) + 1;
                from_ = from_.subspan(1);
                pixel_ = from_.data();
                if (run_) from_ = from_.subspan(bytes_);
            }
            std::size_t step = std::min(left_, count - done);
            if (run_) {
                for (std::size_t i = 0; i < step; i++)
                    std::copy_n(pixel_, bytes_, to + (done + i) * bytes_);
            } else {
                step = std::min(step, from_.size() / bytes_);
                if (step == 0) break;
                std::copy_n(from_.begin(), step * bytes_, to + done * bytes_);
                from_ = from_.subspan(step * bytes_);
            }
            done += step;
            left_ -= step;
        }
        return done;
    }

  private:
    std::span<const unsigned char> from_;
    std::size_t bytes_;
    std::size_t left_ = 0; // pixels of the current packet
    bool run_ = false;
    const unsigned char* pixel_ = nullptr;
};

class tga_fmt final : public format
{
  public:
    const char* name() const override { return "tga"; }

    void load(image& out, const std::string& path, const layer&) const override
    {
        input_file file(path, failure_text::call);
        const tga_header header = read_header(file);
        check_picture_size(path, header.width, header.height, 4, 4 * file.left(), header.packed ? 128 : 1);
        begin_picture(out, path, header.planes(), 8, header.width, header.height);

        std::vector<unsigned char> data(header.packed ? static_cast<std::size_t>(file.left()) : 0);
        data.resize(static_cast<std::size_t>(file.read(data.data(), std::ssize(data))));
        const std::size_t pixel_bytes = header.pixel_bytes();
        const auto width = static_cast<std::size_t>(header.width);
        packet_reader packets(data, pixel_bytes);
        std::vector<std::uint8_t> row(width * pixel_bytes);
        for (int i = 0; i < header.height; i++) {
            const std::size_t count =
                header.packed
                    ? packets.read(row.data(), width)
                    : static_cast<std::size_t>(file.read(row.data(), std::ssize(row))) / pixel_bytes;
            if (count < width) note_early_end(out);
            std::fill(row.begin() + static_cast<std::ptrdiff_t>(count * pixel_bytes), row.end(),
                      std::uint8_t{0});
            const int y = header.top_first ? i : header.height - 1 - i;
            store_row(row, header, out, width * static_cast<std::size_t>(y));
        }
        if (header.depth == 32 && !header.tells_of_alpha) drop_unused_alpha(out);
    }

    void save(const image& in, const std::string& path, const export_options& options) const override
    {
        std::vector<int> planes = planes_to_save(in, options.ignore_alpha);
        if (planes.empty()) throw io::logic_error(path, "Cannot export an empty image");
        if (planes.size() == 2) planes = {0, 0, 0, planes[1]};
        if (in.width > 0xffff || in.height > 0xffff)
            throw io::logic_error(path, "The image is too large for this format");

        const std::size_t pixel_bytes = planes.size();
        const bool packed = options.compression == 2;
        file_bytes bytes;
        bytes.reserve(18 + in.pixel_count() * pixel_bytes);
        bytes.zeros(2);
        bytes.little<std::uint8_t>(
            static_cast<std::uint8_t>((pixel_bytes == 1 ? grey : true_color) | (packed ? run_length : 0)));
        bytes.zeros(9);
        bytes.little<std::uint16_t>(static_cast<std::uint16_t>(in.width));
        bytes.little<std::uint16_t>(static_cast<std::uint16_t>(in.height));
        bytes.little<std::uint8_t>(static_cast<std::uint8_t>(8 * pixel_bytes));
        bytes.little<std::uint8_t>(pixel_bytes == 4 ? 0x28 : 0x20); // top row first, bits of alpha
        std::vector<std::uint8_t> row(static_cast<std::size_t>(in.width) * pixel_bytes);
        for (int y = 0; y < in.height; y++) {
            interleave_row(in, planes, y, row.data());
            if (packed)
                tga_encode_row(row, pixel_bytes, bytes);
            else
                bytes.insert(bytes.end(), row.begin(), row.end());
        }
        write_file(path, bytes, failure_text::call);
    }
};

const tga_fmt tga;
const format_registration registration(tga, {"tga"});

} // namespace

} // namespace img
