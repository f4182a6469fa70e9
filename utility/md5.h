#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

namespace TUtils {

using Md5Digest = std::array<std::uint8_t, 16>;

// The MD5 digest (RFC 1321) of bytes that come piece by piece. It tells a damaged file, not a forged one.
class Md5Context
{
  public:
    void update(std::string_view bytes);
    // The context is ready for other bytes then.
    Md5Digest finish();

  private:
    std::array<std::uint32_t, 4> state_ = {0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476};
    std::uint64_t length_ = 0;
    char block_[64] = {}; // bytes that don't fill one yet
};

Md5Digest computeMd5(std::string_view bytes);

} // namespace TUtils
