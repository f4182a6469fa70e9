#include "player/widgets/qt_images.h"

#include "player/base/parallel.h"
#include "player/image/frame_layout.h"
#include "player/image/kernels.h"

namespace {

template <class Row>
void for_rows(const img::image& image, Row row)
{
    parallel_ranges(image.height, std::int64_t{image.width} * image.height, [&](int begin, int end) {
        for (int y = begin; y < end; ++y)
            row(y, static_cast<std::size_t>(y) * static_cast<std::size_t>(image.width));
    });
}

bool fit(QImage& image, int width, int height, QImage::Format format)
{
    if (image.width() != width || image.height() != height || image.format() != format)
        image = QImage(width, height, format);
    image.detach(); // before several threads write to it
    return !image.isNull();
}

} // namespace

void qimage_to_image(const QImage& source, img::image& out)
{
    const bool alpha = source.hasAlphaChannel();
    const QImage::Format wanted = alpha ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32;
    const bool as_it_is = source.format() == wanted || source.format() == QImage::Format_ARGB32;
    const QImage pixels = as_it_is ? source : source.convertToFormat(wanted);

    img::allocate_image(out, alpha ? "BGRA" : "BGR", 8, pixels.width(), pixels.height());
    out.attributes[0] = pixels.width() / 2;
    out.attributes[1] = pixels.height() / 2;
    const int planes = alpha ? 4 : 3;
    for_rows(out, [&](int y, std::size_t at) {
        const uchar* const row = pixels.constScanLine(y);
        for (int k = 0; k < planes; ++k) {
            std::uint8_t* const to = out.planes[k].data() + at;
            for (std::ptrdiff_t x = 0; x < out.width; ++x)
                to[x] = row[4 * x + k];
        }
    });
}

void image_to_qimage(const img::image& picture, QImage& out)
{
    img::image made;
    const img::image& source = img::with_three_colors(picture, made);
    if (!source.has_alpha()) return paint_image_to_qimage(source, out);
    if (!fit(out, source.width, source.height, QImage::Format_ARGB32_Premultiplied)) return;
    uchar* const pixels = out.bits();
    const std::ptrdiff_t stride = out.bytesPerLine();
    for_rows(source, [&](int y, std::size_t at) {
        img::interleave_bgra(source.planes[0].data() + at, source.planes[1].data() + at,
                             source.planes[2].data() + at, source.planes[3].data() + at, pixels + y * stride,
                             static_cast<std::size_t>(source.width));
    });
}

void paint_image_to_qimage(const img::image& source, QImage& out)
{
    if (!fit(out, source.width, source.height, QImage::Format_RGB32)) return;
    uchar* const pixels = out.bits();
    const std::ptrdiff_t stride = out.bytesPerLine();
    for_rows(source, [&](int y, std::size_t at) {
        img::interleave_bgr_opaque(source.planes[0].data() + at, source.planes[1].data() + at,
                                   source.planes[2].data() + at, pixels + y * stride,
                                   static_cast<std::size_t>(source.width));
    });
}
