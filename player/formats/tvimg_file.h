#pragma once

#include "player/formats/image_file.h"

#include <array>
#include <map>
#include <string>
#include <vector>

// The renderer's own files: blocks with a header of 40 bytes each, which hold any number of channels as
// rectangles of floats, and what the renderer knows about the picture.
namespace img {

enum tvimg_block_type : std::uint32_t {
    tvimg_resolution = 256,
    tvimg_float3 = 258, // pixels of three components
    tvimg_float2 = 259,
    tvimg_float1 = 260,
    tvimg_packed = 261, // 8-bit colour
    tvimg_channels = 262,
    tvimg_end = 263,
    tvimg_camera = 264,
    tvimg_render = 267,
    tvimg_stamp = 268,
    tvimg_note = 269,
    tvimg_float4 = 270,
    tvimg_renderer = 275,
    tvimg_frame = 278,
    tvimg_attributes = 279,
};

struct tvimg_block {
    std::uint32_t type = 0;
    std::int64_t payload = 0; // bytes that follow the header
    std::array<unsigned char, 40> header{};

    template <class T>
    T at(std::size_t offset) const
    {
        return load_little<T>(header.data() + offset);
    }
};

struct tvimg_channel {
    enum { packed_color = 4, color_with_alpha = 6 };               // kinds of data; the others are floats
    enum { depth_role = 117, alpha_role = 125, color_role = 126 }; // the others have none
    std::uint32_t id = 0;
    std::uint32_t data = 0;
    std::uint32_t role = 0;
    std::string name;
};

// Every operation throws the io exception that says what is wrong.
class tvimg_file
{
  public:
    explicit tvimg_file(const std::string& path);

    const std::string& path() const { return file_.path(); }
    std::int64_t size() const { return file_.size(); }
    bool at_end() const { return file_.left() == 0; }
    // The pixels are zlib streams, one in each block.
    bool compressed() const { return compressed_; }

    // The block's payload is read or skipped before the next.
    tvimg_block next_block();
    void read(void* to, std::int64_t count) { file_.read_exactly(to, count); }
    std::string read_text(std::int64_t size);
    void skip(std::int64_t count);

    std::vector<tvimg_channel> read_channels(const tvimg_block& block);

    [[noreturn]] void refuse(const char* message) const { throw io::invalid_format(path(), message); }

  private:
    input_file file_;
    bool compressed_ = false;
};

// Up to the first zero byte.
std::string text_until_zero(std::string_view bytes);

// Adds what a block tells about the picture. Blocks of other kinds are skipped.
void load_tvimg_info(tvimg_file& file, const tvimg_block& block, std::map<std::string, std::string>& info);

} // namespace img
