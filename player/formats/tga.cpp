#include "player/formats/format.h"
#include "player/formats/image_file.h"
#include "player/formats/tga_encode.h"
#include "player/image/packed_rows.h"

#include <algorithm>

namespace img {

namespace {

enum : int { true_color = 2, grey = 3, run_length = 8 }; // image types; run-length ones are 10 and 11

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
        unsigned char header[18];
        file.read_exactly(header, sizeof header);
        const int type = header[2];
        const int width = load_little<std::uint16_t>(header + 12);
        const int height = load_little<std::uint16_t>(header + 14);
        const int depth = header[16];
        const bool top_first = header[17] & 0x20;
        const bool packed = type & run_length;
        if (header[1] != 0 || ((type & ~run_length) != true_color && (type & ~run_length) != grey))
            throw io::invalid_format(path, "Unsupported variant");
        file.skip(header[0]);
        if (depth != 8 && depth != 15 && depth != 16 && depth != 24 && depth != 32)
            throw io::invalid_format(path, "Unsupported bit depth");
        const bool grey_alpha = depth == 16 && (type & ~run_length) == grey;

        const std::size_t pixel_bytes = static_cast<std::size_t>(depth + 7) / 8;
        check_picture_size(path, width, height, 4, 4 * file.left(), packed ? 128 : 1);
        begin_picture(out, path,
                      depth == 8                  ? "L"
                      : depth == 32 || grey_alpha ? "BGRA"
                                                  : "BGR",
                      8, width, height);
        std::vector<unsigned char> data(packed ? static_cast<std::size_t>(file.left()) : 0);
        data.resize(static_cast<std::size_t>(file.read(data.data(), static_cast<std::int64_t>(data.size()))));
        packet_reader packets(data, pixel_bytes);
        std::vector<std::uint8_t> row(static_cast<std::size_t>(width) * pixel_bytes);
        for (int i = 0; i < height; i++) {
            const std::size_t w = static_cast<std::size_t>(width);
            const std::size_t count =
                packed
                    ? packets.read(row.data(), w)
                    : static_cast<std::size_t>(file.read(row.data(), static_cast<std::int64_t>(row.size()))) /
                          pixel_bytes;
            std::fill(row.begin() + static_cast<std::ptrdiff_t>(count * pixel_bytes), row.end(),
                      std::uint8_t{0});

            const std::size_t at = w * static_cast<std::size_t>(top_first ? i : height - 1 - i);
            std::uint8_t* blue = out.planes[0].data() + at;
            if (depth == 8) {
                std::copy(row.begin(), row.end(), blue);
                continue;
            }
            std::uint8_t* green = out.planes[1].data() + at;
            std::uint8_t* red = out.planes[2].data() + at;
            if (depth == 24) {
                split_bgr24(row.data(), blue, green, red, w);
            } else if (depth == 32) {
                split_bgra32(row.data(), blue, green, red, out.planes[3].data() + at, w);
            } else if (grey_alpha) {
                for (std::size_t x = 0; x < w; x++) {
                    blue[x] = green[x] = red[x] = row[2 * x];
                    out.planes[3][at + x] = row[2 * x + 1];
                }
            } else {
                rgb555_to_planes(row.data(), blue, green, red, w);
            }
        }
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
