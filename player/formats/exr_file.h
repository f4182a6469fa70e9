#pragma once

#include "player/formats/image_file.h"

#include <ImathBox.h>
#include <OpenEXR/ImfChannelList.h>
#include <OpenEXR/ImfHeader.h>
#include <OpenEXR/ImfIO.h>
#include <OpenEXR/ImfMultiPartInputFile.h>

namespace img {

// Lets the OpenEXR library read from one of our files.
class exr_input_stream : public Imf::IStream
{
  public:
    explicit exr_input_stream(input_file& file) : IStream(file.name()), file_(file) {}
    bool read(char bytes[], int count) override;
    std::uint64_t tellg() override { return static_cast<std::uint64_t>(file_.position()); }
    void seekg(std::uint64_t position) override { file_.seek(static_cast<std::int64_t>(position)); }

  private:
    input_file& file_;
};

// An OpenEXR file with its headers read. The library's errors are std::exceptions with its own texts.
struct exr_file {
    explicit exr_file(const std::string& path);

    input_file bytes;
    exr_input_stream stream;
    Imf::MultiPartInputFile parts;
};

// The picture that a part shows (its display window) and the pixels that it stores (its data window), which
// may be fewer or more. Both boxes include their last row and column.
struct exr_windows {
    Imath::Box2i display;
    Imath::Box2i data;
    Imath::Box2i overlap; // stored and shown; may be empty

    int width() const { return display.max.x - display.min.x + 1; }
    int height() const { return display.max.y - display.min.y + 1; }
    int data_width() const { return data.max.x - data.min.x + 1; }
    int data_height() const { return data.max.y - data.min.y + 1; }
    bool covered() const { return overlap == display; }

    // A stored row has so many columns before those that are shown, ...
    std::size_t skipped_columns() const { return static_cast<std::size_t>(overlap.min.x - data.min.x); }
    std::size_t shown_columns() const { return static_cast<std::size_t>(overlap.max.x - overlap.min.x + 1); }
    // ... which go to the picture's pixels from this one on.
    std::size_t first_pixel(int y) const
    {
        return static_cast<std::size_t>(y - display.min.y) * static_cast<std::size_t>(width()) +
               static_cast<std::size_t>(overlap.min.x - display.min.x);
    }
};

// What both boxes hold; may be empty.
Imath::Box2i exr_intersection(const Imath::Box2i& a, const Imath::Box2i& b);

// Throws io::invalid_format when one of the windows can't be the size of a picture in this file.
exr_windows exr_check_windows(const input_file& file, const Imf::Header& header);

} // namespace img
