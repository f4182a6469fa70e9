#include "player/document/archive_sink.h"
#include "player/document/composition_record.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace jiv {

namespace {

std::uint64_t mixed(std::uint64_t hash, const char* eight_bytes)
{
    std::uint64_t word;
    std::memcpy(&word, eight_bytes, 8);
    hash = (hash ^ word) * 0x9E3779B97F4A7C15;
    return hash ^ (hash >> 32); // the product carries upwards only
}

// Takes what a file would take. Hashes are compared within one run only, so it may read whole words; four
// chains of them side by side, since each step of a chain waits for the one before.
class hashing_writer : public io::binary_writer
{
  public:
    void write(const void* buffer, std::int64_t count) override
    {
        const char* from = static_cast<const char*>(buffer);
        auto [a, b, c, d] = chains_;
        for (; count >= 32; count -= 32, from += 32) {
            a = mixed(a, from);
            b = mixed(b, from + 8);
            c = mixed(c, from + 16);
            d = mixed(d, from + 24);
        }
        for (; count > 0; count -= 8, from += 8) {
            char rest[8]{};
            std::memcpy(rest, from, static_cast<std::size_t>(std::min<std::int64_t>(count, 8)));
            a = mixed(a, rest);
        }
        chains_ = {a, b, c, d};
    }
    void flush() override {}
    const char* name() const override { return "(hash)"; }
    std::uint64_t result() const
    {
        std::uint64_t hash = 0;
        for (const std::uint64_t chain : chains_)
            hash = mixed(hash, reinterpret_cast<const char*>(&chain));
        return hash;
    }

  private:
    std::array<std::uint64_t, 4> chains_{};
};

} // namespace

std::uint64_t state::composition_hash() const
{
    hashing_writer hash;
    io::binary_archive_writer archive(hash);
    archive_sink sink(archive);
    sink("", *this);
    return hash.result();
}

} // namespace jiv
