#include "installer/front/patched_blocks.h"

#include <cstring>
#include <string_view>

namespace {

// The packer finds these places by their texts, so each text stands here and nowhere else. They are volatile:
// the compiler must not take them for what they are now.
volatile char offsetBlock[20] = "_BINARYIMAGEOFFSET_";

volatile struct {
    char rules[4096];
    char end[34];
} overrides = {"_INSTALL_STATIC_CMD_OVERRIDE_", "_INSTALL_CMD_OVERRIDE_BUFFER_END_"};

template <std::size_t size>
std::string read(const volatile char (&block)[size])
{
    std::string bytes(size, '\0');
    for (std::size_t i = 0; i < size; ++i)
        bytes[i] = block[i];
    return bytes;
}

} // namespace

std::string overrideBlock()
{
    return read(overrides.rules);
}

std::optional<std::int32_t> payloadOffset()
{
    const std::string block = read(offsetBlock);
    if (block.starts_with("_BIN")) return std::nullopt;
    std::int32_t offset = 0;
    std::memcpy(&offset, block.data(), sizeof offset);
    return offset;
}
