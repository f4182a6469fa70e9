#include "player/formats/exr_file.h"

#include <OpenEXR/Iex.h>

#include <algorithm>

namespace img {

namespace {

// How many bytes of picture one byte of file stands for at most. Flat areas shrink to almost nothing, and a
// small data window may lie in a large display window.
constexpr std::int64_t densest_packing = 65536;

// Red, green, blue, alpha and depth as halves.
constexpr std::int64_t bytes_per_pixel = 10;

void check_window(const input_file& file, const Imath::Box2i& window)
{
    check_picture_size(file.path(), std::int64_t{window.max.x} - window.min.x + 1,
                       std::int64_t{window.max.y} - window.min.y + 1, bytes_per_pixel, file.size(),
                       densest_packing);
}

} // namespace

bool exr_input_stream::read(char bytes[], int count)
{
    if (file_.read(bytes, count) != count) throw Iex::InputExc("Unexpected end of file.");
    return file_.left() > 0;
}

exr_file::exr_file(const std::string& path) : bytes(path), stream(bytes), parts(stream) {}

exr_windows exr_check_windows(const input_file& file, const Imf::Header& header)
{
    exr_windows windows;
    windows.display = header.displayWindow();
    windows.data = header.dataWindow();
    check_window(file, windows.display);
    check_window(file, windows.data);
    windows.overlap.min.x = std::max(windows.display.min.x, windows.data.min.x);
    windows.overlap.min.y = std::max(windows.display.min.y, windows.data.min.y);
    windows.overlap.max.x = std::min(windows.display.max.x, windows.data.max.x);
    windows.overlap.max.y = std::min(windows.display.max.y, windows.data.max.y);
    return windows;
}

} // namespace img
