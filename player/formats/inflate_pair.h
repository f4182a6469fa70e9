#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>

namespace img {

// Unpacks two ZIP streams at once. In each, where a code begins is only known when the one before it has been
// looked up: a processor has time for a second stream meanwhile.
class pair_inflater
{
  public:
    // Both buffers are longer than this by `slack`, and what lies there may be read and written.
    struct piece {
        const std::uint8_t* packed = nullptr;
        std::size_t packed_size = 0;
        std::uint8_t* out = nullptr;
        std::size_t size = 0; // what comes of it, exactly
    };
    static constexpr std::size_t slack = 512;

    pair_inflater();
    ~pair_inflater();

    // False for a stream that is damaged or uncommon: another reader finds out which.
    std::array<bool, 2> run(const piece& first, const piece& second);
    // Whether this processor has what it takes.
    static bool is_usable();

  private:
    struct streams;
    std::unique_ptr<streams> streams_;
};

} // namespace img
