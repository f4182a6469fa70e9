#include "player/document/archive_sink.h"
#include "player/document/composition_record.h"

#include <cstring>

namespace jiv {

namespace {

// Takes what a file would take. The hash is compared within one run only, so it may read whole words.
class hashing_writer : public io::binary_writer
{
  public:
    void write(const void* buffer, std::int64_t count) override
    {
        const char* from = static_cast<const char*>(buffer);
        std::uint64_t word = 0;
        for (; count >= 8; count -= 8, from += 8) {
            std::memcpy(&word, from, 8);
            mix(word);
        }
        word = 0;
        std::memcpy(&word, from, static_cast<std::size_t>(count));
        mix(word);
    }
    void flush() override {}
    const char* name() const override { return "(hash)"; }
    std::uint64_t result() const { return hash_; }

  private:
    void mix(std::uint64_t word)
    {
        hash_ = (hash_ ^ word) * 0x9E3779B97F4A7C15;
        hash_ ^= hash_ >> 32; // the product carries upwards only
    }

    std::uint64_t hash_ = 0;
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
