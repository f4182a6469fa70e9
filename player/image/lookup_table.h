#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

namespace img {

// The colour table of a layer: three curves of 1024 entries or a cube of 17 x 17 x 17 nodes. Copies share the
// values, so that a table costs a layer nothing to carry around.
class lookup_table
{
  public:
    static constexpr std::size_t curve_size = 1024;
    static constexpr std::size_t size_1d = 3 * curve_size;
    static constexpr int nodes = 17;
    static constexpr std::size_t size_3d = std::size_t{nodes} * nodes * nodes * 4;

    // Each replaces the other kind of table.
    // 1D: curves for red, green and blue; entry i is the output for film code i.
    void set_1d(std::vector<double> values, bool srgb_output);
    // 3D: red, green, blue and a 0 for each node, blue fastest; values as in to_fixed_4_12, larger ones are
    // clamped. Node n of an axis stands for film code 64 n.
    void set_3d(std::vector<std::uint16_t> values, bool srgb_output);
    void clear();

    // Null unless there is such a table; arrays of another size than above count as none.
    const double* table_1d() const;
    const std::uint16_t* table_3d() const;
    // Whether the outputs are sRGB-encoded; else they are linear.
    bool flag_1d() const { return srgb_output1_; }
    bool flag_3d() const { return srgb_output3_; }

    // For records in files, which hold both arrays as they stand.
    const std::vector<double>& values_1d() const;
    const std::vector<std::uint16_t>& values_3d() const;
    void restore(std::vector<std::uint16_t> values_3d, bool flag_3d, std::vector<double> values_1d,
                 bool flag_1d);
    // Old records hold film codes in their 3D table.
    void cineon_to_linear();

  private:
    std::shared_ptr<const std::vector<std::uint16_t>> lookup3_;
    std::shared_ptr<const std::vector<double>> lookup1_;
    bool srgb_output3_ = false;
    bool srgb_output1_ = false;
};

lookup_table make_lookup_table_1d(std::vector<double> values, bool srgb_output);
lookup_table make_lookup_table_3d(std::vector<std::uint16_t> values, bool srgb_output);

} // namespace img
