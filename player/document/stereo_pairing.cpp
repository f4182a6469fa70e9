#include "player/document/stereo_pairing.h"

#include "player/base/paths.h"
#include "utility/ascii.h"

#include <algorithm>
#include <array>

namespace {

constexpr int most_words = 256;

struct eye_words {
    std::string_view left, right;

    std::string_view of(target_view_type view) const { return view == target_view_type::left ? left : right; }
};
constexpr std::array<eye_words, 6> words{
    {{"left", "right"}, {"Left", "Right"}, {"LEFT", "RIGHT"}, {"L", "R"}, {"lf", "rt"}, {"LF", "RT"}}};

target_view_type other_eye(target_view_type view)
{
    return view == target_view_type::left ? target_view_type::right : target_view_type::left;
}

std::size_t find_last_word(std::string_view text, std::string_view word)
{
    for (std::size_t at = text.rfind(word); at != text.npos; at = text.rfind(word, at - 1)) {
        const std::size_t end = at + word.size();
        if ((at == 0 || !TUtils::isLetterOrDigit(text[at - 1])) &&
            (end == text.size() || !TUtils::isLetterOrDigit(text[end])))
            return at;
        if (at == 0) break;
    }
    return text.npos;
}

bool replace_last_eye_word(std::string& text, target_view_type from)
{
    std::size_t last = text.npos;
    const eye_words* found = nullptr;
    for (const eye_words& word : words) {
        const std::size_t at = find_last_word(text, word.of(from));
        if (at == text.npos || (found && at <= last)) continue;
        last = at;
        found = &word;
    }
    if (found) text.replace(last, found->of(from).size(), found->of(other_eye(from)));
    return found;
}

// --- Image layers

const img::layer* find_image_layer(const track_info& layer, const std::string& name)
{
    const auto found = std::ranges::find(layer.layers, name, &img::layer::name);
    return found == layer.layers.end() ? nullptr : &*found;
}

void show_view(track_info& layer, const img::layer* picture, target_view_type view)
{
    if (picture) layer.select_image_layer(*picture);
    layer.target_view = view;
}

// "diffuse.left" stands beside "diffuse.right".
bool pair_with_counterpart(track_info& layer, track_info& partner)
{
    const std::string& shown = layer.layer.name;
    for (const target_view_type view : {target_view_type::left, target_view_type::right}) {
        const std::string_view word = words[0].of(view);
        if (!shown.ends_with(word)) continue;
        const std::string group = shown.substr(0, shown.size() - word.size());
        if (!group.empty() && !group.ends_with('.')) continue;
        const img::layer* const other =
            find_image_layer(layer, group + std::string(words[0].of(other_eye(view))));
        if (!other) continue;
        show_view(partner, other, other_eye(view));
        show_view(layer, nullptr, view);
        return true;
    }
    return false;
}

// A picture without a word of its own is for the eye that has no layer.
bool pair_inside_group(track_info& layer, track_info& partner, const std::string& group)
{
    const img::layer* const left = find_image_layer(layer, group + "left");
    const img::layer* const right = find_image_layer(layer, group + "right");
    if (!left && !right) return false;
    const target_view_type view = right ? target_view_type::left : target_view_type::right;
    show_view(partner, right ? right : left, other_eye(view));
    show_view(layer, right ? left : nullptr, view);
    return true;
}

bool pair_by_image_layers(track_info& layer, track_info& partner)
{
    if (layer.source_type != ti_source_type::image && layer.source_type != ti_source_type::sequence)
        return false;
    if (layer.layer == img::layer()) return pair_inside_group(layer, partner, {});
    return pair_with_counterpart(layer, partner) || pair_inside_group(layer, partner, layer.layer.name + '.');
}

// --- Files

bool pair_by_file_name(track_info& layer, track_info& partner)
{
    if (!is_image_like(layer.source_type)) return false;
    const stereo_partner other = stereo_partner_path(layer.source_file());
    if (other.path.empty()) return false;
    layer.target_view = other_eye(other.view);
    partner.target_view = other.view;
    if (layer.source_type == ti_source_type::sequence) {
        const auto exchange = [&](std::string& text) {
            text = replace_eye_words(text, layer.target_view, other.words);
        };
        partner.path = path_directory(other.path);
        exchange(partner.name);
        exchange(partner.mask);
        std::ranges::for_each(partner.names.edit(), exchange);
    } else {
        partner.path = other.path;
        partner.name = path_filename(other.path);
    }
    partner.find_versions();
    return true;
}

} // namespace

std::string replace_eye_words(std::string_view text, target_view_type from, int count)
{
    std::string result(text);
    while (count-- > 0 && replace_last_eye_word(result, from)) {
    }
    return result;
}

stereo_partner stereo_partner_path(const std::string& path)
{
    for (const target_view_type view : {target_view_type::left, target_view_type::right}) {
        std::string other = path;
        for (int count = 1; count <= most_words && replace_last_eye_word(other, view); count++)
            if (is_regular_file(other)) return {other, other_eye(view), count};
    }
    return {};
}

bool pair_stereo_views(track_info& layer, track_info& partner)
{
    return pair_by_image_layers(layer, partner) || pair_by_file_name(layer, partner);
}
