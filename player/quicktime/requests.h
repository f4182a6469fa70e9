#pragma once

#include "player/base/archive.h"

#include <cstdint>
#include <cstdio>
#include <cstring>
#include <vector>

// The other side of helper_program: requests that come in on standard input, and their answers.
namespace requests {

// False at the end of the input.
inline bool read(void* to, std::size_t count)
{
    return std::fread(to, 1, count, stdin) == count;
}

inline bool read_code(std::uint32_t& code)
{
    return read(&code, sizeof code);
}

inline bool read_payload(std::vector<unsigned char>& payload)
{
    std::uint32_t length = 0;
    if (!read(&length, sizeof length)) return false;
    payload.resize(length);
    return read(payload.data(), length);
}

template <class Put>
bool answer(Put put)
{
    io::memory_writer message;
    std::uint32_t length = 0;
    message.write(&length, sizeof length);
    io::binary_archive_writer archive(message);
    put(archive);
    std::vector<unsigned char>& bytes = message.bytes();
    length = static_cast<std::uint32_t>(bytes.size() - sizeof length);
    std::memcpy(bytes.data(), &length, sizeof length);
    return std::fwrite(bytes.data(), 1, bytes.size(), stdout) == bytes.size() && std::fflush(stdout) == 0;
}

} // namespace requests
