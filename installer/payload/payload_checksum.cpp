#include "installer/payload/payload_checksum.h"

#include "platform/file.h"
#include "utility/md5.h"

#include <algorithm>
#include <cstdint>
#include <vector>

namespace {

struct Marker {
    std::string_view text;
    std::int64_t firstByte; // of those that the sum covers
};
constexpr Marker markers[] = {{checksumMarker, 0}, {"v2sum: ", 5000}};

constexpr std::int64_t tailSize = 20000; // a signature is shorter
constexpr std::size_t digestSize = sizeof(TUtils::Md5Digest);

// Tools that sign installers find this text.
[[gnu::used, gnu::retain]] const char mark[] = "SupportsSignedInstallers";

bool readAt(const platform::file& file, std::int64_t position, std::vector<char>& bytes)
{
    std::int64_t done = 0;
    const auto size = static_cast<std::int64_t>(bytes.size());
    return file.read_at(position, bytes.data(), size, done) == 0 && done == size;
}

} // namespace

bool verifyPayloadChecksum(const char* path)
{
    platform::file file;
    std::int64_t size = 0;
    if (file.open(path, platform::open_mode::read, platform::access_hint::sequential) != 0 ||
        file.size(size) != 0 || size < static_cast<std::int64_t>(checksumMarker.size() + digestSize))
        return false;
    std::vector<char> tail(static_cast<std::size_t>(std::min(size, tailSize)));
    if (!readAt(file, size - static_cast<std::int64_t>(tail.size()), tail)) return false;

    // The last marker of either kind.
    const std::string_view text(tail.data(), tail.size());
    const Marker* marker = nullptr;
    std::size_t at = 0;
    for (const Marker& candidate : markers) {
        const std::size_t found = text.rfind(candidate.text);
        if (found == text.npos || (marker && found < at)) continue;
        marker = &candidate;
        at = found;
    }
    if (!marker) return false;
    const std::string_view expected = text.substr(at + marker->text.size(), digestSize);

    std::int64_t position = marker->firstByte;
    const std::int64_t end = size - static_cast<std::int64_t>(text.size() - at);
    if (position >= end) return false;
    TUtils::Md5Context sum;
    for (std::vector<char> piece(256 * 1024); position < end;
         position += static_cast<std::int64_t>(piece.size())) {
        piece.resize(
            static_cast<std::size_t>(std::min(end - position, static_cast<std::int64_t>(piece.size()))));
        if (!readAt(file, position, piece)) return false;
        sum.update({piece.data(), piece.size()});
    }
    const TUtils::Md5Digest digest = sum.finish();
    return std::equal(expected.begin(), expected.end(), digest.begin(), digest.end(),
                      [](char a, std::uint8_t b) { return static_cast<std::uint8_t>(a) == b; });
}
