/*
 * Keeps a layer's curves or cube in shared arrays that are not changed once made, so that copies
 * of a table can point at the same values. Both setters go through restore, which replaces both
 * arrays and both flags and so drops the other kind of table. Readers get the raw arrays, or a
 * pointer that is null unless the size is exactly right.
 */
#include "player/image/lookup_table.h"

#include "player/image/color_encoding.h"

#include <algorithm>

namespace img {

namespace {

template <class T>
std::shared_ptr<const std::vector<T>> share(std::vector<T> values)
{
    if (values.empty()) return nullptr;
    return std::make_shared<const std::vector<T>>(std::move(values));
}

// Table values index the compiled tables, so that no file may bring larger ones.
std::vector<std::uint16_t> clamp_fixed(std::vector<std::uint16_t> values)
{
    for (std::uint16_t& v : values)
        v = std::min<std::uint16_t>(v, fixed_4_12_count - 1);
    return values;
}

} // namespace

void lookup_table::set_1d(std::vector<double> values, bool srgb_output)
{
    restore({}, false, std::move(values), srgb_output);
}

void lookup_table::set_3d(std::vector<std::uint16_t> values, bool srgb_output)
{
    restore(std::move(values), srgb_output, {}, false);
}

void lookup_table::clear()
{
    *this = lookup_table();
}

const double* lookup_table::table_1d() const
{
    // An array of another size stays stored and values_1d still returns it. Here it counts as no
    // table, so that callers can index all 3072 entries.
    return values_1d().size() == size_1d ? values_1d().data() : nullptr;
}

const std::uint16_t* lookup_table::table_3d() const
{
    return values_3d().size() == size_3d ? values_3d().data() : nullptr;
}

const std::vector<double>& lookup_table::values_1d() const
{
    // Static, because a reference to it leaves the method.
    static const std::vector<double> none;
    return lookup1_ ? *lookup1_ : none;
}

const std::vector<std::uint16_t>& lookup_table::values_3d() const
{
    static const std::vector<std::uint16_t> none;
    return lookup3_ ? *lookup3_ : none;
}

void lookup_table::restore(std::vector<std::uint16_t> values_3d, bool flag_3d, std::vector<double> values_1d,
                           bool flag_1d)
{
    lookup3_ = share(clamp_fixed(std::move(values_3d)));
    lookup1_ = share(std::move(values_1d));
    srgb_output3_ = flag_3d;
    srgb_output1_ = flag_1d;
}

void lookup_table::cineon_to_linear()
{
    // A copy, since other tables may share the array. A second call would convert the results
    // again as if they were film codes.
    std::vector<std::uint16_t> values = values_3d();
    for (std::uint16_t& v : values)
        v = to_fixed_4_12(cineon_code_to_linear(v));
    lookup3_ = share(std::move(values));
}

lookup_table make_lookup_table_1d(std::vector<double> values, bool srgb_output)
{
    lookup_table table;
    table.set_1d(std::move(values), srgb_output);
    return table;
}

lookup_table make_lookup_table_3d(std::vector<std::uint16_t> values, bool srgb_output)
{
    lookup_table table;
    table.set_3d(std::move(values), srgb_output);
    return table;
}

} // namespace img
