#include "installer/engine/content_sum.h"

#include "utility/file_stream.h"

#include <cstring>
#include <vector>

namespace {

constexpr std::int32_t blockSize = 32768; // a multiple of a word, so that only the last block has a rest

std::uint32_t foldWords(std::string_view block)
{
    std::uint32_t value = 0;
    std::size_t at = 0;
    for (; at + 4 <= block.size(); at += 4) {
        std::uint32_t word;
        std::memcpy(&word, block.data() + at, sizeof word);
        value ^= word;
    }
    for (; at < block.size(); ++at)
        value ^= static_cast<unsigned char>(block[at]);
    return value;
}

} // namespace

ContentSum sumOf(std::string_view content)
{
    return {static_cast<std::uint32_t>(content.size()) ^ foldWords(content), TUtils::computeMd5(content)};
}

std::optional<ContentSum> sumOfFile(const char* path)
{
    PFileStream file;
    if (file.OpenFile(path, PFileStream::readAccess, PFileStream::sequential)) return std::nullopt;
    ContentSum sum = {static_cast<std::uint32_t>(file.GetSize()), {}};
    TUtils::Md5Context digest;
    std::vector<char> block(blockSize);
    for (;;) {
        std::int32_t got = 0;
        if (file.Read(block.data(), blockSize, &got)) return std::nullopt;
        if (got <= 0) break;
        const std::string_view bytes(block.data(), static_cast<std::size_t>(got));
        sum.number ^= foldWords(bytes);
        digest.update(bytes);
    }
    sum.digest = digest.finish();
    return sum;
}
