#include "player/image/blend_images.h"

#include "player/image/kernels.h"
#include "player/image/placement.h"

#include <type_traits>

namespace img {

namespace {

using std::size_t;

// What happens to a run of one plane: source values, source alpha, opacity, target values.
using operation = void (*)(const float* s, const float* a, float x, float* d, size_t count);

// Hands a kernel what it asks for.
template <auto kernel>
void with(const float* s, const float* a, float x, float* d, size_t count)
{
    using kernel_type = decltype(kernel);
    if constexpr (std::is_invocable_v<kernel_type, const float*, const float*, const float*, float*, size_t>)
        kernel(s, a, d, d, count);
    else if constexpr (std::is_invocable_v<kernel_type, const float*, const float*, float, float*, size_t>)
        kernel(s, a, x, d, count);
    else if constexpr (std::is_invocable_v<kernel_type, const float*, const float*, float*, size_t>)
        kernel(s, a, d, count);
    else if constexpr (std::is_invocable_v<kernel_type, const float*, float, float*, size_t>)
        kernel(s, x, d, count);
    else
        kernel(s, d, count);
}

void replace(const float* s, float* d, size_t count)
{
    copy_words(s, d, count);
}

void screen(const float* s, float* d, size_t count)
{
    union_fp(s, d, d, count);
}

// By blend type and alpha type (ignore, normal, pm, mask), at full opacity and faded.
constexpr operation operations[5][4][2] = {
    {{with<replace>, with<lerp_plane_fp>},
     {with<mix_fp>, with<mix_scaled_fp>},
     {with<over_fp>, with<over_scaled_fp>},
     {with<over_clamped_fp>, with<over_clamped_scaled_fp>}},
    {{with<add_fp>, with<add_scaled_fp>},
     {with<add_product_fp>, with<add_product_scaled_fp>},
     {with<add_fp>, with<add_scaled_fp>},
     {with<add_clamped_fp>, with<add_clamped_scaled_fp>}},
    {{with<multiply_fp>, with<multiply_mix_const_fp>},
     {with<multiply_mix_fp>, with<multiply_mix_scaled_fp>},
     {with<multiply_pm_fp>, with<multiply_pm_scaled_fp>},
     {with<multiply_clamped_fp>, with<multiply_clamped_scaled_fp>}},
    {{with<screen>, with<screen_scaled_fp>},
     {with<screen_product_fp>, with<screen_product_scaled_fp>},
     {with<screen>, with<screen_scaled_fp>},
     {with<screen_clamped_fp>, with<screen_clamped_scaled_fp>}},
    {{with<difference_fp>, with<difference_scaled_fp>},
     {with<difference_product_fp>, with<difference_product_scaled_fp>},
     {with<difference_fp>, with<difference_scaled_fp>},
     {with<difference_clamped_fp>, with<difference_clamped_scaled_fp>}},
};

// The target's alpha is covered as premultiplied colour would be.
void cover_alpha(const float* a, float x, float* d, size_t count)
{
    if (a && x == 1)
        over_fp(a, a, d, d, count);
    else if (a)
        over_scaled_fp(a, a, x, d, count);
    else if (x == 1)
        fill_plane_fp(1, d, count);
    else
        mix_to_const_fp(1, x, d, count);
}

} // namespace

row_blender::row_blender(alpha_type alpha, blend_type blend, float opacity, bool source_has_alpha)
    : opacity_(opacity), uses_alpha_(source_has_alpha && alpha != alpha_type::ignore),
      writes_alpha_(blend == blend_type::normal)
{
    // Both come from files as plain numbers.
    const auto blend_index = static_cast<unsigned>(blend);
    const auto alpha_index = static_cast<unsigned>(alpha);
    if (blend_index < 5 && alpha_index < 4)
        apply_ = operations[blend_index][uses_alpha_ ? alpha_index : 0][opacity == 1 ? 0 : 1];
    replaces_ = apply_ && writes_alpha_ && !uses_alpha_ && opacity == 1;
}

void row_blender::operator()(const std::array<const float*, 4>& source, const std::array<float*, 4>& target,
                             std::size_t count) const
{
    if (!apply_) return;
    const float* const alpha = uses_alpha_ ? source[3] : nullptr;
    for (std::size_t i = 0; i < 3; ++i)
        apply_(source[i], alpha, opacity_, target[i], count);
    if (writes_alpha_ && target[3]) cover_alpha(alpha, opacity_, target[3], count);
}

void blend_images(image_fp& target, const image_fp& source, math::point2<int> position, alpha_type alpha,
                  blend_type blend, float opacity, const math::rect<int>* clip)
{
    const row_blender blend_row(alpha, blend, opacity, source.has_alpha());
    const placement at = place({target.width, target.height}, {source.width, source.height},
                               {source.origin_x, source.origin_y}, position, clip);
    for_each_row(at, target.width, source.width, [&](size_t from, size_t to, size_t count) {
        blend_row(planes_at(source, from), planes_at(target, to), count);
    });
}

} // namespace img
