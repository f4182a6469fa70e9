#include "installer/payload/zlib_stream.h"

#include <libdeflate.h>
#include <memory>

ZlibResult zlibUncompress(std::string_view stream, char* output, std::int64_t room, std::int64_t& size)
{
    size = 0;
    const std::unique_ptr<libdeflate_decompressor, decltype(&libdeflate_free_decompressor)> decompressor(
        libdeflate_alloc_decompressor(), libdeflate_free_decompressor);
    if (!decompressor) return zlibNoMemory;
    std::size_t produced = 0;
    const auto result = libdeflate_zlib_decompress(decompressor.get(), stream.data(), stream.size(), output,
                                                   static_cast<std::size_t>(room), &produced);
    if (result == LIBDEFLATE_INSUFFICIENT_SPACE) return zlibNoRoom;
    if (result != LIBDEFLATE_SUCCESS) return zlibBadData;
    size = static_cast<std::int64_t>(produced);
    return zlibOk;
}

const char* zlibErrorText(int result)
{
    switch (result) {
    case zlibNoRoom:
        return "output buffer is not big enough";
    case zlibNoMemory:
        return "insufficient memory";
    case zlibBadData:
        return "corrupted compressed data";
    }
    return "unknown error";
}
