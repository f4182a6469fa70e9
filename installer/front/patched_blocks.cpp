#include "installer/front/patched_blocks.h"

#include <algorithm>
#include <cstring>
#include <string_view>

namespace {

// The packer finds these places by their texts, so each text stands here and nowhere else. They are volatile:
// the compiler must not take them for what they are now.
volatile struct {
    char offset[20];
    char rules[4096];
    char end[34];
} blocks = {"_BINARYIMAGEOFFSET_", "_INSTALL_STATIC_CMD_OVERRIDE_", "_INSTALL_CMD_OVERRIDE_BUFFER_END_"};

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
    return read(blocks.rules);
}

std::optional<std::int32_t> payloadOffset()
{
    const std::string block = read(blocks.offset);
    if (block.starts_with("_BIN")) return std::nullopt;
    std::int32_t offset = 0;
    std::memcpy(&offset, block.data(), sizeof offset);
    return offset;
}

const volatile void* patchedBlocks()
{
    return &blocks;
}

void takePatchedBlocks(const volatile void* taken)
{
    const auto* from = static_cast<const volatile char*>(taken);
    auto* to = reinterpret_cast<volatile char*>(&blocks);
    std::copy(from, from + sizeof blocks, to);
}
