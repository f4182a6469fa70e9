/*
 * Turns the document into a plan for one moment, lets a compositor render that plan in bands of
 * rows, and puts each band in its place in the output. One function fills the caller's float
 * picture and stamps it with frame, timecode and rate; the other makes a shared 8-bit picture and
 * turns exceptions into a null pointer.
 */
#include "player/views/render_frame.h"

#include "player/image/conversions.h"
#include "player/image/image_pool.h"
#include "player/image/kernels.h"
#include "player/views/bands.h"
#include "player/views/compositor.h"

namespace views {

void render_frame(jiv::state& document, img::image_fp& out, double time, bool for_mask)
{
    const frame_plan plan = plan_render(document, out.width, out.height, time, for_mask, !out.has_alpha());
    const compositor composite(plan);
    render_bands(composite, out.width, {0, out.height}, [&](const img::image_fp& band, int top) {
        // Without alpha the fourth plane is empty and is skipped. Bands are as wide as the
        // picture, so one offset of top * width serves each plane.
        for (std::size_t k = 0; k < 4; ++k)
            if (!out.planes[k].empty())
                img::copy_words(band.planes[k].data(),
                                out.planes[k].data() + static_cast<std::size_t>(top) * out.width,
                                band.pixel_count());
    });

    // The sum is made in 64 bits and then limited, so that a large base can't overflow the frame
    // number.
    out.frame = math::saturated(std::int64_t{document.frame_base()} + math::truncated(time));
    out.timecode = img::timecode_from_frame(out.frame, document.fpcs());
    out.rate_num = document.fpcs();
    // The rate is counted in hundredths: 2500 / 100 is 25 frames per second.
    out.rate_den = 100;
}

std::optional<std::shared_ptr<const img::image>>
render_current_frame(jiv::state& document, shown_moment& moment, int width, int height, bool whole)
{
    try {
        const std::optional<double> time = moment.choose(document);
        if (!time) return std::nullopt;
        // The deleter gives the pixels back to the pool once the last holder lets go, also when
        // rendering throws.
        const std::shared_ptr<img::image> out(new img::image, [](img::image* used) {
            img::image_pool_put(*used);
            delete used;
        });
        img::image_pool_take(*out);
        img::allocate_image(*out, "BGRA", 8, width, height);
        const frame_plan plan = plan_from_memory(document, width, height, *time, whole);
        render_bands(compositor(plan), width, {0, height}, [&](const img::image_fp& band, int top) {
            img::image_fp_to_image_planes(band, *out, false, top);
        });
        return out;
    } catch (const std::exception&) {
        return nullptr;
    }
}

} // namespace views
