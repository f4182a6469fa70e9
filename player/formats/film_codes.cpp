#include "player/formats/film_codes.h"

#include "player/image/color_encoding.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace img {

film_coder::film_coder(double allowance)
{
    constexpr float infinity = std::numeric_limits<float>::infinity();
    first_value_.front() = -infinity;
    first_value_.back() = std::numeric_limits<float>::quiet_NaN(); // nothing reaches it
    for (int code = 1; code < 1024; code++)
        first_value_[code] = static_cast<float>(cineon_code_to_linear_double(code - allowance));
    for (std::uint32_t upper = 0; upper < first_code_.size(); upper++) {
        const bool negative = upper & 0x8000;
        const float lowest = std::bit_cast<float>(upper << 16 | (negative ? 0xffff : 0));
        const auto above = std::upper_bound(first_value_.begin(), first_value_.end() - 1, lowest);
        first_code_[upper] =
            std::isnan(lowest) ? 0 : static_cast<std::uint16_t>(above - first_value_.begin() - 1);
    }
}

} // namespace img
