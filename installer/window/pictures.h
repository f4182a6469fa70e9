#pragma once

#include "utility/error_code.h"

#include <cstddef>
#include <cstdint>
#include <wx/image.h>

// Pictures of the product's payload.

// PNG, JPEG or the installer's own raw format. What can't be read gives an empty picture.
wxImage imageFromMemory(const void* bytes, std::size_t size);

// Pixels while they are decoded.
class wxImageBuffer
{
  public:
    wxImageBuffer() = default;
    ~wxImageBuffer() { release(); }
    wxImageBuffer(const wxImageBuffer&) = delete;
    wxImageBuffer& operator=(const wxImageBuffer&) = delete;

    void setSize(int width, int height);
    bool allocate(bool withAlpha); // false for a size that is no good, or too large
    void release();
    void setPixel(int x, int y, std::uint32_t argb);
    wxImage toImage(); // takes the pixels away; empty without any

  private:
    int width_ = 0;
    int height_ = 0;
    unsigned char* rgb_ = nullptr;   // the picture frees both with free()
    unsigned char* alpha_ = nullptr; // null for an opaque one
};

namespace ImageLoader {
TUtils::ErrorCode LoadPNGArray(const void* bytes, std::size_t size, wxImageBuffer& buffer);
TUtils::ErrorCode LoadJPGArray(const void* bytes, std::size_t size, wxImageBuffer& buffer);
} // namespace ImageLoader
