#include "player/media/shared_image.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <limits>

namespace {

constexpr std::uint32_t magic = 0xfc7d001a;
constexpr std::size_t least_header = 32;
constexpr std::size_t project_at = 40;
constexpr std::size_t project_bytes = 64;

} // namespace

bool shmem_context::read_header(header& out) const
{
    // Fields that a short header lacks stay 0.
    std::array<unsigned char, 108> block{};
    const std::int64_t size = memory.size();
    if (size < std::int64_t{least_header} || !memory.read(0, block.data(), least_header)) return false;
    const auto field = [&](std::size_t at) {
        std::uint32_t value;
        std::memcpy(&value, block.data() + at, sizeof value);
        return value;
    };
    const std::uint32_t header_size = field(8);
    if (field(0) != magic || field(4) != 0 || header_size < least_header || header_size > size) return false;
    const std::size_t known = std::min<std::size_t>(header_size, block.size());
    if (!memory.read(0, block.data(), static_cast<std::int64_t>(known))) return false;

    const std::int64_t pixels = img::checked_image_size(field(12), field(16), 1);
    const auto is_inside = [&](std::uint32_t plane, int bytes_per_pixel) {
        return plane >= header_size && plane + pixels * bytes_per_pixel <= size;
    };
    const std::uint32_t second = field(28);
    const bool fits = std::max(field(12), field(16)) <= std::numeric_limits<std::int32_t>::max();
    if (pixels == 0 || !fits || !is_inside(field(20), 4) || (field(24) && !is_inside(field(24), 1)) ||
        (second && !is_inside(second, 4)))
        return false;

    const char* project = reinterpret_cast<const char*>(block.data()) + project_at;
    const auto has = [&](std::size_t end) { return header_size >= end; };
    out = {.width = static_cast<std::int32_t>(field(12)),
           .height = static_cast<std::int32_t>(field(16)),
           .pixels = field(20),
           .alpha = field(24),
           .frame_number = has(36) ? static_cast<std::int32_t>(field(32)) : -1,
           .render_time = has(40) ? field(36) : 0,
           .project = has(104) ? std::string(project, strnlen(project, project_bytes)) : std::string(),
           .color_space = has(108) ? static_cast<std::int32_t>(field(104)) : 0};
    return true;
}

bool shmem_context::load(img::image& out) const
{
    out.clear();
    header block;
    if (!read_header(block)) return false;
    img::allocate_image(out, block.alpha ? "uA" : "u", 32, block.width, block.height);
    const auto pixels = static_cast<std::int64_t>(out.pixel_count());
    bool complete = memory.read(block.pixels, out.planes[0].data(), pixels * 4);
    if (block.alpha) {
        out.bits[1] = 8;
        out.planes[1].resize(out.pixel_count());
        complete = complete && memory.read(block.alpha, out.planes[1].data(), pixels);
    }
    out.attributes[0] = block.width / 2;
    out.attributes[1] = block.height / 2;
    if (!complete) out.clear();
    return complete;
}

std::vector<unsigned char> shmem_context::bytes() const
{
    std::vector<unsigned char> all(static_cast<std::size_t>(memory.size()));
    if (!memory.read(0, all.data(), std::ssize(all))) all.clear();
    return all;
}

std::shared_ptr<shmem_context> open_shared_image(const std::string& name)
{
    auto block = std::make_shared<shmem_context>();
    shmem_context::header header;
    return block->memory.open(name) == 0 && block->read_header(header) ? block : nullptr;
}

std::shared_ptr<shmem_context> create_shared_image(const std::string& name,
                                                   std::span<const unsigned char> bytes)
{
    auto block = std::make_shared<shmem_context>();
    shmem_context::header header;
    const int error = block->memory.create(name, bytes.data(), std::ssize(bytes));
    return error == 0 && block->read_header(header) ? block : nullptr;
}

void write_shared_image_record(io::binary_archive_writer& archive, const shmem_context& block)
{
    const std::vector<unsigned char> bytes = block.bytes();
    archive.write_sequence_size(std::ssize(bytes));
    archive.write_bytes(bytes.data(), std::ssize(bytes));
}
