#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace views {

// How far a picture is stretched: n / d. Products with positions need 64 bits.
struct ratio {
    std::int64_t n = 1;
    std::int64_t d = 1;
    std::int64_t of(std::int64_t value) const { return value * n / d; } // toward zero
    friend bool operator==(const ratio&, const ratio&) = default;
};

// The row that a row of a stretched picture shows: the one under it, never a mixture.
std::int64_t scaled_row(std::int64_t row, ratio stretch, int height, bool mirrored);

// Which values of a source row make up the columns first .. first + count - 1 of the stretched row. Whole
// factors repeat values; others mix two neighbours in steps of a quarter. Reductions leave values out.
class scaled_columns
{
  public:
    scaled_columns() = default;
    scaled_columns(int source_width, ratio stretch, std::int64_t first, std::size_t count, bool mirrored);

    std::int64_t first() const { return first_; }
    // `skip` counts from first().
    void apply(const float* source, std::size_t skip, std::size_t count, float* to) const;

  private:
    std::int64_t first_ = 0;
    std::vector<std::int32_t> left_; // the left one of two neighbours
    std::vector<float> shares_;      // of the right one; empty when the left ones are all there is
};

} // namespace views
