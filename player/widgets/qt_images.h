#pragma once

#include "player/image/image.h"

#include <QImage>

// Pictures on their way to and from Qt, such as the clipboard's. Bytes are copied as they are: colours with
// alpha are premultiplied on both sides. A target that fits is used again.

void qimage_to_image(const QImage& source,
                     img::image& out); // 8-bit "BGR" or "BGRA", its origin in the middle
void image_to_qimage(const img::image& source, QImage& out);
// The window's image, without its alpha. Returns what is different now; rows that follow one another share a
// rectangle.
QRegion paint_image_to_qimage(const img::image& source, QImage& out);
