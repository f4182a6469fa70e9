#include "installer/window/pictures.h"

#include <cstdio>
#include <stdexcept>
#include <vector>

#include <jerror.h>
#include <jpeglib.h>

using TUtils::ErrorCode;

namespace {

constexpr char here[] = "ImageLoader::LoadJPGArray";
enum { formatError = 3, memoryError }; // the utility library's result codes

// The library's own source in memory takes a picture that ends early for a complete one.
struct Source : jpeg_source_mgr {
    Source(const void* data, std::size_t size) : jpeg_source_mgr{}
    {
        next_input_byte = static_cast<const JOCTET*>(data);
        bytes_in_buffer = size;
        init_source = term_source = [](j_decompress_ptr) {};
        fill_input_buffer = [](j_decompress_ptr jpeg) -> boolean {
            ERREXIT(jpeg, JERR_INPUT_EMPTY);
            return FALSE;
        };
        skip_input_data = [](j_decompress_ptr jpeg, long count) {
            if (count <= 0) return;
            if (static_cast<std::size_t>(count) > jpeg->src->bytes_in_buffer) ERREXIT(jpeg, JERR_INPUT_EMPTY);
            jpeg->src->next_input_byte += count;
            jpeg->src->bytes_in_buffer -= static_cast<std::size_t>(count);
        };
        resync_to_restart = jpeg_resync_to_restart;
    }
};

// Its errors are exceptions: a longjmp would leave our objects behind.
struct Decompressor {
    jpeg_error_mgr errors;
    jpeg_decompress_struct state;

    Decompressor()
    {
        state.err = jpeg_std_error(&errors);
        errors.error_exit = [](j_common_ptr) { throw std::runtime_error("JPEG"); };
        errors.output_message = [](j_common_ptr) {};
        jpeg_create_decompress(&state);
    }
    ~Decompressor() { jpeg_destroy_decompress(&state); }
    Decompressor(const Decompressor&) = delete;
    Decompressor& operator=(const Decompressor&) = delete;
};

// Four components are the inks of a print. Most programs write how much paper each of them leaves.
std::uint32_t toArgb(const JSAMPLE* pixel, int components, bool isPaper)
{
    const auto channel = [&](int i) -> unsigned {
        if (components == 1) return pixel[0];
        if (components == 3) return pixel[i];
        const unsigned ink = pixel[i], black = pixel[3];
        return isPaper ? ink * black / 255 : (255 - ink) * (255 - black) / 255;
    };
    return 0xff000000 | channel(0) << 16 | channel(1) << 8 | channel(2);
}

} // namespace

ErrorCode ImageLoader::LoadJPGArray(const void* data, std::size_t size, wxImageBuffer& buffer)
try {
    if (!data || !size) return ErrorCode::make(here, memoryError, "Can't read NULL JPEG data");
    Source source(data, size);
    Decompressor decompressor;
    jpeg_decompress_struct& jpeg = decompressor.state;
    jpeg.src = &source;
    jpeg_read_header(&jpeg, TRUE);
    if (jpeg.num_components == 4) jpeg.out_color_space = JCS_CMYK;
    jpeg_calc_output_dimensions(&jpeg);
    const int components = jpeg.output_components;
    if (components != 1 && components != 3 && components != 4) return ErrorCode::make(here, formatError);
    const int width = static_cast<int>(jpeg.output_width);
    buffer.setSize(width, static_cast<int>(jpeg.output_height));
    if (!buffer.allocate(false)) return ErrorCode::make(here, memoryError);

    jpeg_start_decompress(&jpeg); // progressive pictures take memory for all of their pixels here
    std::vector<JSAMPLE> line(static_cast<std::size_t>(width) * static_cast<std::size_t>(components));
    while (jpeg.output_scanline < jpeg.output_height) {
        const int y = static_cast<int>(jpeg.output_scanline);
        JSAMPROW row = line.data();
        jpeg_read_scanlines(&jpeg, &row, 1);
        for (int x = 0; x < width; ++x, row += components)
            buffer.setPixel(x, y, toArgb(row, components, jpeg.saw_Adobe_marker));
    }
    jpeg_finish_decompress(&jpeg);
    return {};
} catch (const std::runtime_error&) {
    return ErrorCode::make(here, formatError);
}
