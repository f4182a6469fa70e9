#include "player/formats/image_file.h"

#include "platform/replace_file.h"
#include "platform/system.h"
#include "player/base/paths.h"

#include <algorithm>

namespace img {

namespace {

constexpr std::int64_t buffer_size = 32768;

// Up to here a picture may be larger than its file makes likely: an 8K frame or a panorama of 16K may hold
// next to nothing, or be written only in part.
constexpr std::int64_t ordinary_picture = std::int64_t{5} << 28;

template <class Error>
[[noreturn]] void fail(const std::string& path, failure_text text, int error, const char* call)
{
    if (text == failure_text::call) throw Error(path, call + (": " + platform::error_text(error)));
    throw Error(path, error);
}

} // namespace

input_file::input_file(const std::string& path, failure_text text) : path_(path), text_(text)
{
    if (is_special_file(path)) throw io::open_error(path, special_file_text);
    int error = file_.open(path, platform::open_mode::read, platform::access_hint::sequential);
    if (error == 0) error = file_.size(size_);
    if (error) fail<io::open_error>(path, text, error, "CreateFile");
}

void input_file::seek(std::int64_t offset)
{
    if (offset < 0 || offset > size_) throw io::invalid_format(path_, "Invalid offset");
    position_ = offset;
}

std::int64_t input_file::skip(std::int64_t count)
{
    const std::int64_t step = std::clamp<std::int64_t>(count, 0, left());
    position_ += step;
    return step;
}

std::int64_t input_file::read(void* buffer, std::int64_t count)
{
    if (!buffer) return skip(count);
    auto* to = static_cast<unsigned char*>(buffer);
    count = std::clamp<std::int64_t>(count, 0, left());
    std::int64_t done = 0;
    while (done < count) {
        if (position_ >= buffer_begin_ && position_ < buffer_end_) {
            const std::int64_t piece = std::min(count - done, buffer_end_ - position_);
            std::memcpy(to + done, buffer_.data() + (position_ - buffer_begin_),
                        static_cast<std::size_t>(piece));
            done += piece;
            position_ += piece;
        } else if (count - done >= buffer_size) {
            const std::int64_t piece = read_at(position_, to + done, count - done);
            done += piece;
            position_ += piece;
            break;
        } else {
            buffer_.resize(buffer_size);
            buffer_begin_ = position_;
            buffer_end_ = position_ + read_at(position_, buffer_.data(), buffer_size);
            if (buffer_end_ == buffer_begin_) break; // the file has shrunk meanwhile
        }
    }
    return done;
}

void input_file::read_exactly(void* buffer, std::int64_t count)
{
    if (read(buffer, count) != count) throw io::eof_error(path_);
}

bool input_file::read_or_zero(void* buffer, std::int64_t count)
{
    const std::int64_t done = read(buffer, count);
    if (done == count) return true;
    std::memset(static_cast<unsigned char*>(buffer) + done, 0, static_cast<std::size_t>(count - done));
    return false;
}

std::int64_t input_file::read_at(std::int64_t offset, void* buffer, std::int64_t count) const
{
    std::int64_t done = 0;
    const int error = file_.read_at(offset, buffer, count, done);
    if (error) fail<io::read_error>(path_, text_, error, "ReadFile");
    if (done < std::min(count, size_ - offset)) has_shrunk_ = true;
    return done;
}

std::vector<unsigned char> read_file(const std::string& path, failure_text text)
{
    input_file file(path, text);
    std::vector<unsigned char> bytes(static_cast<std::size_t>(file.size()));
    bytes.resize(static_cast<std::size_t>(file.read(bytes.data(), file.size())));
    return bytes;
}

void check_picture_size(const std::string& path, std::int64_t width, std::int64_t height,
                        std::int64_t bytes_per_pixel, std::int64_t file_bytes, std::int64_t packing)
{
    const std::int64_t bytes = checked_image_size(width, height, bytes_per_pixel);
    if (bytes == 0) throw io::invalid_format(path, "Invalid image size");
    if (bytes > ordinary_picture && bytes / packing > file_bytes)
        throw io::invalid_format(path, "The file is too short for its image size");
}

void begin_picture(image& out, const std::string& path, std::string_view names, int bits, int width,
                   int height)
{
    allocate_image(out, names, bits, width, height);
    out.set_source_path(path);
    out.attributes[0] = width / 2;
    out.attributes[1] = height / 2;
}

void note_early_end(image& out)
{
    out.fault = io::eof_error(out.source_path).message();
}

void drop_unused_alpha(image& out)
{
    const auto holds_something = [&](std::size_t plane) {
        return std::ranges::any_of(out.planes[plane], [](std::uint8_t value) { return value != 0; });
    };
    if (holds_something(3) || !(holds_something(0) || holds_something(1) || holds_something(2))) return;
    out.names[3] = 0;
    out.bits[3] = 0;
    out.planes[3].clear();
}

void add_plane(image& out, int slot, char name)
{
    const auto at = static_cast<std::size_t>(slot);
    out.names[at] = name;
    out.bits[at] = out.bits[0];
    out.planes[at].clear();
    out.planes[at].resize(out.pixel_count() * out.bytes_per_value(slot));
}

void clear_rows_from(image& out, int row)
{
    for (std::size_t i = 0; i < out.planes.size(); i++) {
        if (!out.names[i]) continue;
        const std::size_t row_bytes =
            static_cast<std::size_t>(out.width) * out.bytes_per_value(static_cast<int>(i));
        byte_plane& plane = out.planes[i];
        std::fill(plane.begin() + std::min(plane.size(), row_bytes * static_cast<std::size_t>(row)),
                  plane.end(), 0);
    }
}

void write_file(const std::string& path, std::span<const unsigned char> contents, failure_text text)
{
    platform::file_replacement file;
    if (const int error = file.open(path)) fail<io::open_error>(path, text, error, "CreateFile");
    int error = file.write(contents.data(), static_cast<std::int64_t>(contents.size()));
    if (error == 0) error = file.commit();
    if (error) fail<io::write_error>(path, text, error, "WriteFile");
}

std::vector<int> planes_to_save(const image& in, bool ignore_alpha)
{
    std::vector<int> planes;
    if (!in.names[0]) return planes;
    planes = {0};
    const bool color = in.names[1] && in.names[2];
    if (color) planes = {0, 1, 2};
    if (ignore_alpha) return planes;
    if (in.names[3])
        planes.push_back(3);
    else if (!color && in.names[1])
        planes.push_back(1);
    return planes;
}

std::vector<int> planes_to_save_rgb(const image& in, bool ignore_alpha)
{
    std::vector<int> planes = planes_to_save(in, ignore_alpha);
    if (planes.size() >= 3) std::swap(planes[0], planes[2]);
    return planes;
}

void interleave_row(const image& in, const std::vector<int>& planes, int row, unsigned char* to)
{
    const std::size_t width = static_cast<std::size_t>(in.width);
    const std::size_t step = planes.size();
    for (std::size_t k = 0; k < step; k++) {
        const std::uint8_t* from = in.planes[planes[k]].data() + width * static_cast<std::size_t>(row);
        for (std::size_t x = 0; x < width; x++)
            to[x * step + k] = from[x];
    }
}

} // namespace img
