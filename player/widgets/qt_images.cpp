#include "player/widgets/qt_images.h"

#include "player/base/parallel.h"
#include "player/image/frame_layout.h"
#include "player/image/kernels.h"

#include <QRegion>

#include <algorithm>
#include <cstring>
#include <utility>
#include <vector>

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
    if (!source.has_alpha()) {
        paint_image_to_qimage(source, out);
        return;
    }
    if (!fit(out, source.width, source.height, QImage::Format_ARGB32_Premultiplied)) return;
    uchar* const pixels = out.bits();
    const std::ptrdiff_t stride = out.bytesPerLine();
    for_rows(source, [&](int y, std::size_t at) {
        img::interleave_bgra(source.planes[0].data() + at, source.planes[1].data() + at,
                             source.planes[2].data() + at, source.planes[3].data() + at, pixels + y * stride,
                             static_cast<std::size_t>(source.width));
    });
}

QRegion paint_image_to_qimage(const img::image& source, QImage& out)
{
    const QRect whole(0, 0, source.width, source.height);
    const bool is_new = out.rect() != whole || out.format() != QImage::Format_RGB32;
    if (!fit(out, source.width, source.height, QImage::Format_RGB32)) return {};
    uchar* const pixels = out.bits();
    const std::ptrdiff_t stride = out.bytesPerLine();
    std::vector<QRect> changed(static_cast<std::size_t>(source.height));
    parallel_ranges(source.height, std::int64_t{source.width} * source.height, [&](int begin, int end) {
        std::vector<QRgb> row(static_cast<std::size_t>(source.width));
        for (int y = begin; y < end; ++y) {
            const std::size_t at = static_cast<std::size_t>(y) * row.size();
            img::interleave_bgr_opaque(source.planes[0].data() + at, source.planes[1].data() + at,
                                       source.planes[2].data() + at, reinterpret_cast<uchar*>(row.data()),
                                       row.size());
            auto* const before = reinterpret_cast<QRgb*>(pixels + y * stride);
            if (std::memcmp(row.data(), before, row.size() * sizeof(QRgb)) == 0) continue;
            int left = 0, right = source.width;
            while (row[left] == before[left])
                ++left;
            while (row[right - 1] == before[right - 1])
                --right;
            std::copy(row.begin() + left, row.begin() + right, before + left);
            changed[y] = QRect(left, y, right - left, 1);
        }
    });
    if (is_new) return whole;

    QRegion all;
    QRect together;
    for (const QRect& row : changed) {
        if (row.isEmpty())
            all += std::exchange(together, {});
        else
            together |= row;
    }
    return all + together;
}
