#pragma once

#include <array>
#include <bit>
#include <cstdint>

namespace img {

// linear_to_cineon_code for whole pictures: the same codes without a logarithm for each value.
class film_coder
{
  public:
    // The allowance is added to the code before it is rounded down. 0.13 keeps codes that were made linear
    // and come back a trace too low: that much is what half floats may cut off.
    explicit film_coder(double allowance = 0);

    int operator()(float linear) const
    {
        if (!(linear >= first_value_[1])) return 0; // also when it isn't a number
        int code = first_code_[std::bit_cast<std::uint32_t>(linear) >> 16];
        while (linear >= first_value_[static_cast<std::size_t>(code) + 1])
            code++;
        return code;
    }

  private:
    std::array<float, 1025> first_value_;         // the lowest that has the code
    std::array<std::uint16_t, 65536> first_code_; // of the values with these upper 16 bits
};

} // namespace img
