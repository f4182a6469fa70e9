#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace img {

// Unpacks the LZW codes of TIFF files, several times as fast as libtiff. Its memory serves the next call.
class lzw_unpacker
{
  public:
    // So many bytes. Empty when the codes are damaged, hold fewer, or are of the kind that the earliest
    // programs wrote. Eight bytes behind them are looked at, too.
    std::span<std::uint8_t> unpack(std::span<const unsigned char> codes, std::size_t count);

  private:
    static constexpr std::size_t most_codes = 4096;
    std::vector<std::uint8_t> bytes_;
    std::array<std::uint32_t, most_codes + 1> begins_;
};

} // namespace img
