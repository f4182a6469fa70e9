#pragma once

#include <cstdint>
#include <optional>
#include <string>

// What the packer writes into the finished program.

// The rules of CommandLineOverride.
std::string overrideBlock();
// Where the payload begins in the program's own file; nothing while it has none.
std::optional<std::int32_t> payloadOffset();

// The program with windows is a library, which the packer doesn't write into: it gets what the program holds.
const volatile void* patchedBlocks();
void takePatchedBlocks(const volatile void* blocks);
