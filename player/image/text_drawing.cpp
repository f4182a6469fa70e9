#include "player/image/text_drawing.h"

#include "player/image/compositing.h"

#include <QFont>
#include <QFontMetrics>
#include <QImage>
#include <QPainter>

#include <algorithm>
#include <map>
#include <tuple>

namespace img {

namespace {

// A text laid out: where its lines are in the box that they were laid out in.
struct layout {
    QString text;
    int flags = 0;
    QRect box;
    QRect bounds;
};

layout lay_out(std::u16string_view text, int wrap_width, const QFont& font, int alignment)
{
    layout made;
    made.text = QString::fromUtf16(text.data(), static_cast<int>(text.size()));
    made.flags = Qt::TextDontClip | (wrap_width > 0 ? Qt::TextWordWrap | alignment : Qt::TextSingleLine);
    made.box = QRect(0, 0, wrap_width > 0 ? wrap_width : 4096, 2048);

    const QFontMetrics metrics(font);
    made.bounds = metrics.boundingRect(made.box, made.flags, made.text);
    if (made.box.width() < made.bounds.width()) {
        made.box.setWidth(made.bounds.width());
        made.bounds = metrics.boundingRect(made.box, made.flags, made.text);
    }
    return made;
}

int alignment_flags(int align_x, int align_y)
{
    const int across[] = {Qt::AlignLeft, Qt::AlignHCenter, Qt::AlignRight};
    const int down[] = {Qt::AlignTop, Qt::AlignVCenter, Qt::AlignBottom};
    return (align_x >= 0 && align_x < 3 ? across[align_x] : 0) |
           (align_y >= 0 && align_y < 3 ? down[align_y] : 0);
}

// How much of each pixel the letters cover, within a part of the box.
image render_text_mask(const layout& text, const QFont& font, const QRect& part)
{
    QImage canvas(part.size(), QImage::Format_RGB32);
    if (canvas.isNull()) return {};
    canvas.fill(Qt::black);
    {
        QFont grey = font; // letters smoothed for the stripes of a screen would get coloured edges
        grey.setStyleStrategy(
            static_cast<QFont::StyleStrategy>(font.styleStrategy() | QFont::NoSubpixelAntialias));
        QPainter painter(&canvas);
        painter.setFont(grey);
        painter.setPen(Qt::white);
        painter.translate(-part.topLeft());
        painter.drawText(text.box, text.flags, text.text);
    }
    image mask = construct_image("A", 8, canvas.width(), canvas.height());
    std::uint8_t* to = mask.planes[0].data();
    for (int y = 0; y < canvas.height(); ++y) {
        const auto* row = reinterpret_cast<const QRgb*>(canvas.constScanLine(y));
        to = std::transform(row, row + canvas.width(), to,
                            [](QRgb pixel) { return static_cast<std::uint8_t>(pixel); });
    }
    return mask;
}

// What can have ink: slanted letters reach out of their box.
QRect inked_part(const layout& text, const QFont& font)
{
    const int reach = std::max(font.pixelSize(), 0) / 4 + 1;
    QRect part = text.bounds.adjusted(-reach, -reach, reach, reach);
    // Colours are mixed eight pixels at a time. In a rest of fewer, full cover would miss the letters'
    // colour.
    part.setWidth((part.width() + 7) & ~7);
    return part;
}

// Stamps letters into the image; the mask's corner comes to lie on `corner`.
void stamp_mask(image& target, const image& mask, QPoint corner, lib::color color, lib::color outline,
                lib::color shadow)
{
    const auto stamp = [&](int x, int y, lib::color with) {
        composite_mask_in_color(target, mask, {corner.x() + x, corner.y() + y}, with, 0);
    };
    const int depth = outline.alpha != 0 ? 2 : 1;
    stamp(depth, depth, shadow);
    for (const int x : {1, -1})
        for (const int y : {1, -1})
            stamp(x, y, outline);
    stamp(0, 0, color);
}

// Where the upper left corner of the text's bounds lies.
QPoint corner_of(const layout& text, math::point2<int> position, int align_x, int align_y)
{
    const auto anchor = [](int align, int size) { return align == 1 ? size / 2 : align == 2 ? size : 0; };
    // Far outside is as good as anywhere outside, and leaves room to calculate.
    constexpr int far = 1 << 28;
    return {std::clamp(position.x, -far, far) - anchor(align_x, text.bounds.width()),
            std::clamp(position.y, -far, far) - anchor(align_y, text.bounds.height())};
}

// --- Texts of the interface, which come again with every repaint

struct known_text {
    layout lines;
    image mask; // of the inked part; empty until the text is drawn, and when it's too large to keep
};

// Like the fonts' names, for the interface's thread only.
known_text& look_up(std::u16string_view text, int wrap_width, const font& font, int alignment)
{
    using key = std::tuple<const QFont*, int, int, std::u16string>;
    static std::map<key, known_text> known;
    key wanted{font.get(), wrap_width, alignment, text};
    const auto found = known.find(wanted);
    if (found != known.end()) return found->second;
    constexpr std::size_t most = 1000; // counters show something new with every frame
    if (known.size() >= most) known.clear();
    return known.emplace(std::move(wanted), known_text{lay_out(text, wrap_width, *font, alignment), {}})
        .first->second;
}

} // namespace

math::point2<int> measure_text(std::u16string_view text, int wrap_width, std::string_view font_key)
{
    const QRect bounds = look_up(text, wrap_width, font_cache_get(font_key), 0).lines.bounds;
    return {bounds.width(), bounds.height()};
}

math::point2<int> measure_text_in_font(std::u16string_view text, int wrap_width, const font& font)
{
    const QRect bounds = lay_out(text, wrap_width, *font, 0).bounds;
    return {bounds.width(), bounds.height()};
}

void draw_text(std::u16string_view text, int wrap_width, std::string_view font_key, image& target,
               math::point2<int> position, lib::color color, int align_x, int align_y, lib::color outline,
               lib::color shadow)
{
    if (text.empty()) return;
    const font font = font_cache_get(font_key);
    known_text& known = look_up(text, wrap_width, font, alignment_flags(align_x, align_y));
    const QRect part = inked_part(known.lines, *font);
    constexpr std::int64_t most = 1 << 16;
    if (std::int64_t{part.width()} * part.height() > most)
        return draw_text_in_font(text, wrap_width, font, target, position, color, align_x, align_y, outline,
                                 shadow);
    if (known.mask.width == 0) known.mask = render_text_mask(known.lines, *font, part);
    const QPoint corner = corner_of(known.lines, position, align_x, align_y);
    stamp_mask(target, known.mask, corner + part.topLeft() - known.lines.bounds.topLeft(), color, outline,
               shadow);
}

void draw_text_in_font(std::u16string_view text, int wrap_width, const font& font, image& target,
                       math::point2<int> position, lib::color color, int align_x, int align_y,
                       lib::color outline, lib::color shadow)
{
    if (text.empty()) return;
    const layout lines = lay_out(text, wrap_width, *font, alignment_flags(align_x, align_y));
    const QPoint from_box = corner_of(lines, position, align_x, align_y) - lines.bounds.topLeft();
    // Only what can be seen is rendered, shifted copies included; a text may be much larger than the image.
    const QRect seen = inked_part(lines, *font)
                           .translated(from_box)
                           .intersected(QRect(0, 0, target.width, target.height).adjusted(-2, -2, 2, 2));
    if (seen.isEmpty()) return;
    const image mask = render_text_mask(lines, *font, seen.translated(-from_box));
    stamp_mask(target, mask, seen.topLeft(), color, outline, shadow);
}

void draw_text_fitted(image& target, math::point2<int> position, std::u16string_view text,
                      std::string_view font_key, int most_width, lib::color color)
{
    draw_text(fit_text(text, font_key, most_width), 0, font_key, target, position, color, 1, 0);
}

std::u16string fit_text(std::u16string_view text, std::string_view font_key, int most_width)
{
    const auto is_second_half = [](char16_t unit) { return unit >= 0xdc00 && unit < 0xe000; };
    std::u16string fitted(text);
    for (int cuts = 0; cuts < 4 && measure_text(fitted, 0, font_key).x > most_width; ++cuts) {
        std::size_t begin = fitted.size() / 3;
        std::size_t end = std::min(fitted.size(), begin + std::max<std::size_t>(begin, 3));
        // Characters of two units stay whole.
        if (begin > 0 && is_second_half(fitted[begin])) --begin;
        if (end < fitted.size() && is_second_half(fitted[end])) ++end;
        fitted.replace(begin, end - begin, u"..");
    }
    while (!fitted.empty() && measure_text(fitted, 0, font_key).x > most_width) {
        if (is_second_half(fitted.back())) fitted.pop_back();
        fitted.pop_back();
    }
    return fitted;
}

} // namespace img
