#pragma once

#include "platform/file.h"
#include "player/base/streams.h"
#include "player/image/image.h"

#include <atomic>
#include <bit>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

// What all readers and writers of image files share.
namespace img {

// Numbers as files store them, from and to memory that needn't be aligned.
template <class T>
T load_little(const void* from)
{
    T value;
    std::memcpy(&value, from, sizeof value);
    return value;
}
template <class T>
T load_big(const void* from)
{
    unsigned char bytes[sizeof(T)];
    for (std::size_t i = 0; i < sizeof(T); i++)
        bytes[i] = static_cast<const unsigned char*>(from)[sizeof(T) - 1 - i];
    return load_little<T>(bytes);
}
static_assert(std::endian::native == std::endian::little);

// What an error tells when the system refuses: its reason ("No space left on device"), or the name of the
// call that failed ("CreateFile", "ReadFile", "WriteFile") before it.
enum class failure_text { reason, call };

// A file being read, with a buffer in front for small reads. Positions are 64-bit and never pass the end, so
// that a wrong length in a file costs nothing.
class input_file : public io::binary_reader
{
  public:
    explicit input_file(const std::string& path, failure_text text = failure_text::reason);

    const char* name() const override { return path_.c_str(); }
    const std::string& path() const { return path_; }
    std::int64_t size() const { return size_; }
    std::int64_t position() const { return position_; }
    std::int64_t left() const { return size_ - position_; }

    // An offset outside the file throws io::invalid_format "Invalid offset".
    void seek(std::int64_t offset);
    // Stops at the end; returns what it passed.
    std::int64_t skip(std::int64_t count);

    // Short only at the end of the file. A null buffer skips.
    std::int64_t read(void* buffer, std::int64_t count) override;
    // Throws io::eof_error when the file ends early.
    void read_exactly(void* buffer, std::int64_t count);
    // For pixels: what the file doesn't hold is zero. False when something was missing.
    bool read_or_zero(void* buffer, std::int64_t count);

    // One number; throws io::eof_error.
    template <class T>
    T big();
    template <class T>
    T little();
    std::uint8_t byte() { return little<std::uint8_t>(); }

    // For readers that take large pieces from anywhere, on several threads. Leaves the position.
    std::int64_t read_at(std::int64_t offset, void* buffer, std::int64_t count) const;
    // Whether anything was missing that the file had when it was opened: somebody is writing it anew.
    bool has_shrunk() const { return has_shrunk_; }
    // See platform::file.
    bool read_uncached(std::int64_t offset, void* buffer, std::int64_t count)
    {
        return file_.read_uncached(offset, buffer, count);
    }

  private:
    std::string path_;
    failure_text text_;
    platform::file file_;
    std::int64_t size_ = 0;
    std::int64_t position_ = 0;
    std::vector<unsigned char> buffer_;
    std::int64_t buffer_begin_ = 0; // where in the file the buffer's bytes come from
    std::int64_t buffer_end_ = 0;
    mutable std::atomic<bool> has_shrunk_ = false;
};

// The whole file.
std::vector<unsigned char> read_file(const std::string& path, failure_text text = failure_text::reason);

// Refuses a size that comes from a file and is none, is more than an image may take, or is large while the
// file is too small for it. `file_bytes` is what the file holds of pixels, `packing` how many bytes of
// picture one of them can stand for at most: 1 for plain data, 64 for run lengths. Throws io::invalid_format.
// Pictures of ordinary size pass with any file, so that one cut short still shows.
void check_picture_size(const std::string& path, std::int64_t width, std::int64_t height,
                        std::int64_t bytes_per_pixel, std::int64_t file_bytes, std::int64_t packing = 1);

// Gives the image its layout, its path and its origin in the middle. Pixels aren't cleared: whoever may not
// write every one of them fills the rest with zeros.
void begin_picture(image& out, const std::string& path, std::string_view names, int bits, int width,
                   int height);
// Says that the file doesn't hold the whole picture: it's still being written, or its writer was stopped.
void note_early_end(image& out);
// Many programs leave the fourth byte of a pixel at 0. Where it's so everywhere and colours aren't, it's no
// alpha.
void drop_unused_alpha(image& out);
// One more plane, all zero, with as many bits as the first.
void add_plane(image& out, int slot, char name);
// Zeros all planes from this row on.
void clear_rows_from(image& out, int row);

// The bytes of a file to be written.
class file_bytes : public std::vector<unsigned char>
{
  public:
    using std::vector<unsigned char>::vector;
    template <class T>
    void little(std::type_identity_t<T> value);
    template <class T>
    void big(std::type_identity_t<T> value);
    void text(std::string_view bytes) { insert(end(), bytes.begin(), bytes.end()); }
    void zeros(std::size_t count) { resize(size() + count); }
};

// Puts a new file at the path, or leaves the old one as it was and throws io::open_error or io::write_error.
void write_file(const std::string& path, std::span<const unsigned char> contents,
                failure_text text = failure_text::reason);

// The planes a writer takes: {0} for grey, {0, 3} or {0, 1} for grey and alpha, {0, 1, 2}, {0, 1, 2, 3}; none
// for an empty image. Planes beyond the fourth (depth, say) are never alpha.
std::vector<int> planes_to_save(const image& in, bool ignore_alpha);
// Red first, for formats that store it so.
std::vector<int> planes_to_save_rgb(const image& in, bool ignore_alpha);
// One row of 8-bit pixels, the planes' bytes side by side in the order given.
void interleave_row(const image& in, const std::vector<int>& planes, int row, unsigned char* to);

template <class T>
T input_file::big()
{
    unsigned char bytes[sizeof(T)];
    read_exactly(bytes, sizeof bytes);
    return load_big<T>(bytes);
}

template <class T>
T input_file::little()
{
    unsigned char bytes[sizeof(T)];
    read_exactly(bytes, sizeof bytes);
    return load_little<T>(bytes);
}

template <class T>
void file_bytes::little(std::type_identity_t<T> value)
{
    const std::size_t at = size();
    resize(at + sizeof value);
    std::memcpy(data() + at, &value, sizeof value);
}

template <class T>
void file_bytes::big(std::type_identity_t<T> value)
{
    little<T>(load_big<T>(&value));
}

} // namespace img
