#pragma once

#include "platform/shared_memory.h"
#include "player/base/archive.h"
#include "player/image/image.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

// A picture that a renderer publishes in a named block of shared memory and may change at any time, header
// and all. So every operation looks at the block anew.
class shmem_context
{
  public:
    struct header {
        std::int32_t width = 0;
        std::int32_t height = 0;
        std::uint32_t pixels = 0; // offsets of the planes
        std::uint32_t alpha = 0;  // 0: none
        std::int32_t frame_number = -1;
        std::uint32_t render_time = 0; // in milliseconds
        std::string project;
        std::int32_t color_space = 0; // 1 and 2 name one
    };

    // False when the block doesn't hold what its header tells of.
    bool read_header(header& out) const;
    // The picture in film codes, with alpha if it has one. False as above; `out` is cleared then.
    bool load(img::image& out) const;
    // The whole block, for compositions that keep it.
    std::vector<unsigned char> bytes() const;

    platform::shared_memory memory;
};

// Both return null when there is no such block, or no picture in it.
std::shared_ptr<shmem_context> open_shared_image(const std::string& name);
// A block that exists already keeps its content.
std::shared_ptr<shmem_context> create_shared_image(const std::string& name,
                                                   std::span<const unsigned char> bytes);

// The block as a packed composition keeps it.
void write_shared_image_record(io::binary_archive_writer& archive, const shmem_context& block);
