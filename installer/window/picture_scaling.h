#pragma once

#include <wx/bitmap.h>
#include <wx/image.h>

// For pictures in the screen's own dots, which the toolkit's pixels may have several of.
wxBitmap sharpBitmap(const wxImage& picture);

// The picture at the desktop's scale, in the screen's dots, no larger than the box. A negative side of the
// box is unlimited; a side of 0 follows the other one, so that nothing is distorted.
wxImage fitImageToBox(const wxImage& picture, int boxWidth, int boxHeight);

wxImage downscaleImage(const wxImage& picture, int width, int height);
