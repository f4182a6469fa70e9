#include "player/document/archive_sink.h"
#include "player/document/change_by_files.h"
#include "player/document/composition_record.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cstring>
#include <span>
#include <string_view>
#include <vector>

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

// Leaves out which layers are compared, and what files say: their names, versions, parts and sizes.
class work_sink : public archive_sink
{
  public:
    static constexpr bool holds_media = false; // paintings take their time, and strokes are counted

    using archive_sink::archive_sink;

    template <class T>
    void operator()(std::string_view name, const T& value)
    {
        constexpr std::string_view others[] = {
            "versions", "comparison_letter", "names", "layers", "width", "height", "crop_wh"};
        if (std::ranges::find(others, name) == std::end(others)) archive_sink::operator()(name.data(), value);
    }
};

} // namespace

static std::uint64_t hash_film(const state& document)
{
    hashing_writer hash;
    io::binary_archive_writer archive(hash);
    work_sink sink(archive);
    sink("mask_size", document.mask_size_);
    sink("mask_transforms_enabled", document.mask_transforms_enabled_);
    sink("fpcs", document.fpcs_);
    sink("tm_n", document.tm_n_);
    sink("tm_f", document.tm_f_);
    sink("tm_l", document.tm_l_);
    sink("vars", document.vars_);
    sink("strokes", document.strokes_);
    return hash.result();
}

static std::uint64_t hash_layer(const track_info& layer)
{
    hashing_writer hash;
    io::binary_archive_writer archive(hash);
    work_sink sink(archive);
    record<track_info>::write(sink, layer);
    const track_info::size whole{layer.width, layer.height};
    if (layer.has_settable_size()) sink("size", whole);
    if (layer.crop_wh != math::point2<std::int32_t>{whole.width, whole.height})
        sink("crop_size", layer.crop_wh);
    return hash.result();
}

static std::vector<std::uint64_t> hash_layers(std::span<const track_info> layers)
{
    std::vector<std::uint64_t> hashes(layers.size());
    std::ranges::transform(layers, hashes.begin(), hash_layer);
    return hashes;
}

work_hash state::work() const
{
    return {hash_film(*this), hash_layers(tracks_)};
}

static int changes = 0; // at the moment

change_by_files::change_by_files(state& document, scope scope)
    : document_(document), old_layers_(document.layer_count())
{
    const work_hash& opened = document.opened_work_;
    const bool counts = changes++ == 0;
    takes_film_ = counts && (old_layers_ == 0 || hash_film(document) == opened.film);
    takes_layers_ = counts && scope == scope::all_layers && hash_layers(document.tracks_) == opened.layers;
    follows_edit_ = counts && scope == scope::all_layers && document.undo_slot_ &&
                    !document.changed_since_undoable_edit();
    if (!counts) old_layers_ = INT_MAX;
}

change_by_files::~change_by_files()
{
    changes--;
    work_hash& opened = document_.opened_work_;
    if (takes_film_) opened.film = hash_film(document_);
    if (takes_layers_) opened.layers = hash_layers(document_.tracks_);
    if (follows_edit_) document_.edited_work_ = document_.work();
    if (document_.layer_count() <= old_layers_) return;
    const std::span layers(document_.tracks_);
    const auto added = hash_layers(layers.first(layers.size() - static_cast<std::size_t>(old_layers_)));
    opened.layers.insert(opened.layers.begin(), added.begin(), added.end());
}

std::uint64_t state::composition_hash() const
{
    hashing_writer hash;
    io::binary_archive_writer archive(hash);
    archive_sink sink(archive);
    sink("", *this);
    return hash.result();
}

} // namespace jiv
