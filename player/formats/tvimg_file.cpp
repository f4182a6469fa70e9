/*
 * Splits the file into its header, block headers and payloads, and turns short or inconsistent
 * data into exceptions. The position in the file is the shared state: next_block leaves it at the
 * payload, which the caller must read or skip in full before asking for another block.
 */
#include "player/formats/tvimg_file.h"

#include <algorithm>

namespace img {

tvimg_file::tvimg_file(const std::string& path) : file_(path)
{
    unsigned char header[32];
    file_.read_exactly(header, sizeof header);
    if (std::memcmp(header, "PMTV", 4) != 0) throw io::invalid_signature(path);
    // The lowest bit applies to the pixels of the whole file; the other bits are ignored.
    compressed_ = load_little<std::uint32_t>(header + 20) & 1;
}

tvimg_block tvimg_file::next_block()
{
    tvimg_block block;
    read(block.header.data(), sizeof block.header);
    block.type = block.at<std::uint32_t>(0);
    // The stored size includes the header, so 52 means 12 bytes of payload. In 64 bits a stored 39
    // becomes -1 and is refused below instead of wrapping around.
    block.payload = std::int64_t{block.at<std::uint32_t>(4)} - 40;
    // A camera is always whole, also where the block's size says less.
    if (block.type == tvimg_camera) block.payload = std::max<std::int64_t>(block.payload, 104);
    if (block.payload < 0 && block.type != tvimg_end) refuse("Invalid block size");
    return block;
}

std::string tvimg_file::read_text(std::int64_t size)
{
    // Checked before the allocation, so that a wrong size cannot ask for gigabytes.
    if (size > file_.left()) throw io::eof_error(path());
    std::string text(static_cast<std::size_t>(size), '\0');
    read(text.data(), size);
    return text;
}

void tvimg_file::skip(std::int64_t count)
{
    if (file_.skip(count) != count) throw io::eof_error(path());
}

std::vector<tvimg_channel> tvimg_file::read_channels(const tvimg_block& block)
{
    constexpr std::int64_t entry_size = 80;
    const std::int64_t count = block.at<std::uint32_t>(8);
    if (block.at<std::uint32_t>(12) != entry_size)
        throw io::invalid_version(path(), "Unrecognized channel information");
    // In 64 bits even the largest count times 80 does not overflow.
    if (block.payload != count * entry_size) refuse("Unrecognized channel information");

    const std::string entries = read_text(block.payload);
    std::vector<tvimg_channel> channels;
    for (std::size_t at = 0; at < entries.size(); at += entry_size) {
        const char* entry = entries.data() + at;
        channels.push_back({load_little<std::uint32_t>(entry), load_little<std::uint32_t>(entry + 4),
                            load_little<std::uint32_t>(entry + 8), text_until_zero({entry + 16, 64})});
    }
    return channels;
}

std::string text_until_zero(std::string_view bytes)
{
    // Without a zero byte find returns npos and the whole text is kept.
    return std::string(bytes.substr(0, bytes.find('\0')));
}

} // namespace img
