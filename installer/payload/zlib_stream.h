#pragma once

#include <cstdint>
#include <string_view>

// zlib's result codes.
enum ZlibResult { zlibOk = 0, zlibBadData = -3, zlibNoMemory = -4, zlibNoRoom = -5 };

// `size` becomes the number of bytes in `output`, which has room for `room`.
ZlibResult zlibUncompress(std::string_view stream, char* output, std::int64_t room, std::int64_t& size);
const char* zlibErrorText(int result);

// Whether a stream may hold that many bytes: nothing expands more than 1,032 times.
inline bool mayExpandTo(std::int64_t stored, std::int64_t raw)
{
    return raw / 1032 <= stored;
}
