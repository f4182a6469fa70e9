#include "player/base/parallel.h"
#include "player/formats/format.h"
#include "player/formats/image_file.h"
#include "player/image/packed_rows.h"

namespace img {

namespace {

// Frames without any header: their size in bytes, two for a pixel, tells what they are.
constexpr struct {
    int width, height;
} resolutions[] = {
    {352, 240}, {352, 288}, {640, 480},  {704, 480},  {704, 486},   {720, 480},
    {720, 486}, {752, 480}, {752, 486},  {704, 576},  {720, 576},   {752, 576},
    {768, 576}, {800, 600}, {1024, 768}, {1280, 720}, {1280, 1024}, {1920, 1080},
};

class yuv_fmt final : public format
{
  public:
    const char* name() const override { return "yuv"; }

    void load(image& out, const std::string& path, const layer&) const override
    {
        input_file file(path, failure_text::call);
        for (const auto [width, height] : resolutions) {
            if (file.size() != std::int64_t{width} * height * 2) continue;
            std::vector<std::uint8_t> frame(static_cast<std::size_t>(file.size()));
            if (file.read(frame.data(), file.size()) != file.size())
                throw io::read_error(path, std::string("ReadFile"));
            begin_picture(out, path, "BGR", 8, width, height);
            parallel_ranges(height, file.size(),
                            [&, w = static_cast<std::size_t>(width)](int begin, int end) {
                                for (std::size_t at = w * static_cast<std::size_t>(begin);
                                     at < w * static_cast<std::size_t>(end); at += w)
                                    uyvy_to_planes(frame.data() + 2 * at, out.planes[0].data() + at,
                                                   out.planes[1].data() + at, out.planes[2].data() + at, w);
                            });
            return;
        }
        throw io::invalid_format(path, "Unrecognized YUV resolution or format");
    }
};

const yuv_fmt yuv;
const format_registration registration(yuv, {"yuv"});

} // namespace

} // namespace img
