#include "player/shell/selected_layer.h"

#include "player/base/command_messages.h"
#include "player/base/paths.h"
#include "player/document/patient_work.h"
#include "player/document/shell_services.h"
#include "player/export/command_file.h"
#include "player/export/frame_for_save.h"
#include "player/export/script_text.h"
#include "player/views/frame_plan.h"
#include "player/views/render_frame.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <stdexcept>
#include <utility>

using jiv::state;

namespace {

composition_context at_full_size(const state& state)
{
    composition_context at = state.context();
    at.resolution = cache_resolution_type::full;
    return at;
}

// Adjustment layers have no picture of their own.
track_info* layer_with_frames(state& state)
{
    track_info* const layer = state.selected_layer();
    return layer && layer->source_type != ti_source_type::adjustment ? layer : nullptr;
}

// Whether the layer's picture has a hole, because a file can't be read or isn't whole.
bool lacks_something(track_info& layer, double time)
{
    const int frame = layer.source_frame_index_at(time);
    if (!is_image_like(layer.source_type) || frame < 0) return false;
    const frame_state_type state = layer.frame_state(frame, cache_resolution_type::full);
    return state == frame_state_type::no_image || state == frame_state_type::damaged;
}

// The file to name when it isn't known which of them is missing.
std::string file_in_view(const state& document)
{
    const track_info* const selected = document.selected_layer();
    if (selected && !selected->path.empty()) return selected->path;
    const auto shown = std::ranges::find_if(
        document.tracks_, [](const track_info& layer) { return layer.visible && !layer.path.empty(); });
    return shown != document.tracks_.end() ? shown->path : document.path_;
}

// Frames may have to come from a disk that hangs: in a window they are read for a copy of the composition.
// Throws when the user has given up.
template <class Picture>
bool make_picture(state& document, Picture& picture, std::function<bool(state&, Picture&)> make)
{
    if (!jiv::shell.await_disk) return make(document, picture);
    struct copy {
        state document;
        Picture picture;
        bool is_made = false;
    };
    const auto made = std::make_shared<copy>(document);
    const auto work = [made, make] {
        made->is_made = make(made->document, made->picture);
        return true;
    };
    if (!work_patiently(file_in_view(document), work, picture_time))
        throw std::runtime_error("The picture isn't complete: a disk doesn't answer");
    picture = std::move(made->picture);
    return made->is_made;
}

bool missing_frame(const state& state)
{
    if (selected_layer_has_frame(state)) note_failed_file(); // and it can't be read
    return false;
}

} // namespace

track_info& required_layer(state& state)
{
    if (track_info* const layer = state.selected_layer()) return *layer;
    throw std::runtime_error("Option requires a selected layer");
}

img::image_fp render_mask_image_fp(state& document)
{
    img::image_fp rendered;
    make_picture<img::image_fp>(document, rendered, [](state& state, img::image_fp& picture) {
        const state::size size = state.effective_mask_size();
        picture = img::construct_image_fp(size.width, size.height, true);
        views::render_frame(state, picture, state.current_position(), true);
        if (std::ranges::any_of(views::needed_layers(state), [&](int index) {
                return lacks_something(state.layer_at(index), state.current_position());
            }))
            note_failed_file();
        return true;
    });
    return rendered;
}

bool selected_layer_has_frame(const state& state)
{
    const track_info* const layer = state.selected_layer();
    return layer && layer->source_type != ti_source_type::adjustment &&
           layer->source_type != ti_source_type::wave && layer->source_type != ti_source_type::none &&
           layer->source_frame_index_at(state.current_position()) >= 0;
}

static bool copy_frame(state& state, img::image& frame)
{
    track_info* const layer = layer_with_frames(state);
    if (!layer) return false;
    const composition_context at = at_full_size(state);
    const img::image* const shown =
        load_frame_for_save(*layer, layer->source_frame_index_at(at.time), at, false, frame);
    if (!shown) return missing_frame(state);
    if (shown != &frame) frame = *shown;
    if (lacks_something(*layer, at.time)) note_failed_file();
    return true;
}

static bool copy_frame_fp(state& state, bool straight, img::image_fp& frame)
{
    track_info* const layer = layer_with_frames(state);
    if (!layer) return missing_frame(state);
    const composition_context at = at_full_size(state);
    const img::image_fp* const shown =
        load_frame_fp_for_save(*layer, layer->source_frame_index_at(at.time), at, straight, frame);
    if (!shown) return missing_frame(state);
    if (shown != &frame) frame = *shown;
    if (lacks_something(*layer, at.time)) note_failed_file();
    return true;
}

bool copy_selected_layer_frame(state& state, img::image& frame)
{
    return make_picture<img::image>(state, frame, copy_frame);
}

bool copy_selected_layer_frame_fp(state& document, bool straight, img::image_fp& frame)
{
    return make_picture<img::image_fp>(document, frame, [straight](state& state, img::image_fp& picture) {
        return copy_frame_fp(state, straight, picture);
    });
}

std::string selected_layer_source_path(const state& state)
{
    const track_info* const layer = state.selected_layer();
    return layer ? layer->source_file() : "";
}

std::string selected_layer_frame_path(const state& state, bool hide_shared_memory)
{
    const track_info* const layer = state.selected_layer();
    return layer ? layer->frame_path(state.current_position(), hide_shared_memory) : "";
}

std::string selected_layer_frame_stem(const state& state)
{
    const track_info* const layer = state.selected_layer();
    return layer ? layer->frame_export_stem(state.current_position()) : "";
}

std::string selected_layer_output_stem(const state& state)
{
    const track_info* const layer = state.selected_layer();
    return layer ? replace_extension(strip_trailing_separator(layer->path), "") : "";
}

std::string selected_layer_cc_text(const state& state)
{
    const track_info* const layer = state.selected_layer();
    if (!layer) return {};
    std::string text = "--zplcmd\n";
    write_cc_options(text, *layer);
    return to_crlf(text);
}
