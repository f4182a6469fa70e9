#include "player/shell/save_dialogs.h"

#include "player/base/messages.h"
#include "player/base/paths.h"
#include "player/base/text.h"
#include "player/base/usage.h"
#include "player/document/patient_work.h"
#include "player/export/saves.h"
#include "player/export/sequence_names.h"
#include "player/shell/composition_size.h"
#include "player/shell/file_dialogs.h"
#include "player/shell/progress_dialog.h"
#include "player/shell/selected_layer.h"
#include "player/shell/small_dialogs.h"

#include <algorithm>
#include <optional>

namespace {

// None when their user has given up.
std::optional<save_target> ask_for_target(jiv::state& document, std::string path, const std::u16string& title)
{
    if (!save_movie_dialog(path, title)) return std::nullopt;
    const std::string extension = to_lower(path_extension(path));
    note_exported_file_type(extension);

    save_target target{.path = path};
    if (extension == ".wav") {
        target.what = save_target::kind::wave;
    } else if (extension == ".qivf") {
        target.what = save_target::kind::movie;
    } else if (extension == ".mp4" || extension == ".webm" || extension == ".wmv") {
        if (!video_compression_dialog(document.video_quality_)) return std::nullopt;
        target.what = save_target::kind::movie;
        target.movie = {
            .kind = movie_kind::ffmpeg, .container = extension.substr(1), .quality = document.video_quality_};
    }
    return target;
}

// The dialog has asked about one file at most, and others go with it. Nobody waits for a disk to look for
// each frame: whoever saves a sequence once more begins with the same ones.
bool may_replace_frames(const save_target& target, int frames, int first_number)
{
    if (target.what != save_target::kind::images) return true;
    const auto name = [&](int frame) {
        return sequence_frame_name(target.path, frame, frames - 1, first_number);
    };
    for (int frame = 0; frame < std::min(frames, 2); frame++) {
        const auto is_free = [file = name(frame)] { return !is_regular_file(file); };
        if (name(frame) != target.path && !work_patiently(name(frame), is_free))
            return may_replace(name(0), frames);
    }
    return true;
}

} // namespace

void save_layer_as_dialog(jiv::state& document)
{
    const track_info* const selected = document.selected_layer();
    if (!selected || progress_dialog_open()) return;
    const track_info layer = *selected; // it may be deleted while the dialogs are open
    std::string proposal = selected_layer_output_stem(document);
    if (!proposal.empty()) proposal += ".mp4";
    const std::optional<save_target> target =
        ask_for_target(document, proposal, translate("save_layer_as.cdlg_title"));
    if (target && may_replace_frames(*target, layer.frames, 0) && !progress_dialog_open())
        show_progress_dialog(make_layer_save(document, layer, *target),
                             translate("save_layer_as.pdlg_title"));
}

void save_mask_as_sequence_dialog(jiv::state& document)
{
    if (progress_dialog_open()) return;
    const std::optional<jiv::state> composition = choose_composition_size(document);
    if (!composition) return;
    const std::optional<save_target> target =
        ask_for_target(document, {}, with_composition_size("save_mask_as_sequence.cdlg_title", *composition));
    if (!target) return;
    const int begin = composition->work_area_begin(), frames = composition->work_area_end() - begin;
    if (!may_replace_frames(*target, frames, begin + composition->frame_base())) return;
    if (progress_dialog_open()) return;
    const bool is_movie = target->what == save_target::kind::movie;
    show_progress_dialog(
        make_mask_save(*composition, *target),
        translate(is_movie ? "save_mask_as_qivf.pdlg_title" : "save_mask_as_sequence.pdlg_title"));
}
