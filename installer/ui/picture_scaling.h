#pragma once

#include <wx/image.h>

// The picture at the desktop's scale, no larger than the box. A negative side of the box is unlimited; a side
// of 0 follows the other one, so that nothing is distorted.
wxImage fitImageToBox(const wxImage& picture, int boxWidth, int boxHeight);

wxImage downscaleImage(const wxImage& picture, int width, int height);
