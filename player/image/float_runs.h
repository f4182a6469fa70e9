#pragma once

#include "player/image/frame_layout.h"
#include "player/image/image.h"
#include "player/image/transfer.h"

#include <array>
#include <cstddef>

namespace img {

// Turns runs of a decoded frame into linear floats, as image_to_image_fp_via_transfer() does with all of it:
// for those who need a few rows at a time. The frame and the transfer have to stay.
class float_runs
{
  public:
    // False for a transfer whose 3D table the frame hasn't been through yet.
    static bool can_convert(const image& frame, const transfer& tf);
    float_runs(const image& frame, const transfer& tf);
    // Of 8-bit colours as transfer_image() and then image_to_image_fp() turn all of them into floats: the
    // transfer gives bytes, too.
    static float_runs through_bytes(const image& frame, const transfer& tf);

    bool has_alpha() const { return alpha_ != nullptr; }
    // `first` is y * width + x; `to` is blue, green, red and alpha, which is left out when it's null.
    void convert(std::size_t first, std::size_t count, const std::array<float*, 4>& to) const;

  private:
    void convert_colors(std::size_t first, std::size_t count, const std::array<float*, 4>& to) const;
    void convert_through_bytes(std::size_t first, std::size_t count, const std::array<float*, 4>& to) const;

    frame_layout::kind pixels_;
    std::array<const std::uint8_t*, 3> colors_{}; // null when the frame has none
    const std::uint8_t* alpha_ = nullptr;
    bool half_alpha_ = false;
    const float* curves_ = nullptr;
    std::array<bool, 3> unchanged_{};    // halves that are linear already
    const transfer* to_bytes_ = nullptr; // comes before all else
    bool turns_hue_;
    std::array<float, 9> hue_saturation_{};
};

} // namespace img
