#include "player/export/document_save.h"

#include "player/base/command_messages.h"
#include "player/base/format_message.h"
#include "player/base/messages.h"
#include "player/base/paths.h"
#include "player/base/text.h"
#include "player/export/replaced_file.h"
#include "player/export/sequence_names.h"
#include "player/image/frame_layout.h"

#include <stdexcept>
#include <utility>

document_save::document_save(const jiv::state& document, save_target target, const scope& scope)
    : save_job(target.path), document_(document), target_(std::move(target)), scope_(scope)
{
    document_.set_undo_action(nullptr); // it may hold layers that have been deleted
    document_.release_layer_media();
    document_.from_memory_ = false;
}

composition_context document_save::context_at(double time) const
{
    composition_context at = document_.context_at(time);
    at.resolution = cache_resolution_type::full;
    return at;
}

void document_save::protect_sources(source_files& sources) const
{
    if (!writes(save_target::kind::images)) return;
    if (!img::is_supported_image(path())) {
        report_invalid_file_type(path());
        throw failed();
    }
    for (int i = 0; i < scope_.frames; i++)
        if (sources.has_other_use(full_path(frame_name(i)), i))
            throw std::runtime_error(
                "Nothing was saved: this would replace files that other frames still need");
}

void document_save::open_movie(int width, int height, int rate, bool has_sound)
{
    movie_settings movie = target_.movie;
    width_ = width;
    height_ = height;
    const int odd = movie.container == "mp4"; // it has even sizes only
    movie.width = width - width % 2 * odd;
    movie.height = height - height % 2 * odd;
    movie.rate = rate;
    movie.has_sound = has_sound;
    int error = 0;
    movie_ = movie_output::open(path(), movie, error);
    if (movie_) return;
    report_create_error(path(), error, movie_output::error_text(movie.kind, error));
    throw failed();
}

const img::image& document_save::movie_picture(const img::image& picture, img::image& made) const
{
    if (picture.width != width_ || picture.height != height_)
        throw std::runtime_error("The frame is larger or smaller than the movie");
    return img::with_three_colors(picture, made);
}

void document_save::save_picture(const img::image& picture, int frame)
{
    const platform::file_series::part one(images_);
    img::save_image(picture, frame_name(frame), {}, target_.image);
    forget_replaced_file(document_, frame_name(frame));
}

void document_save::save_picture(const img::image_fp& picture, int frame)
{
    const platform::file_series::part one(images_);
    img::save_image_fp(picture, frame_name(frame), {}, target_.image);
    forget_replaced_file(document_, frame_name(frame));
}

void document_save::finish()
{
    if (movie_) {
        movie_->finish();
        forget_replaced_file(document_, path());
    }
    std::string failed;
    if (const int error = images_.flush(failed)) throw io::write_error(failed, error);
}

// --- What its user reads

std::u16string document_save::text(const char* part) const
{
    if (writes(save_target::kind::images)) return translate(std::string(scope_.image_text) + part);
    const movie_kind kind = target_.movie.kind;
    const char* const name = kind == movie_kind::qivf ? "_qivf" : kind == movie_kind::avi ? "_avi" : "_qt";
    return translate(std::string(scope_.movie_text) + name + part);
}

std::string document_save::frame_name(int frame) const
{
    if (!writes(save_target::kind::images)) return path();
    return sequence_frame_name(path(), frame, scope_.frames - 1, scope_.first_number);
}

std::u16string document_save::frame_text(int frame) const
{
    if (!writes(save_target::kind::images))
        return format_message(text(".action"), scope_.first_frame + frame);
    return format_message(text(".action"), utf8_to_wide(path_filename(frame_name(frame))));
}

std::u16string document_save::frame_problem(int frame, const std::u16string& reason) const
{
    if (writes(save_target::kind::images))
        return utf8_to_wide(path_filename(frame_name(frame))) + u": " +
               (reason.empty() ? translate("save_layer_as.missing_frame") : reason);
    const std::u16string frame_text = format_message(text(".error"), scope_.first_frame + frame);
    return reason.empty() ? frame_text : frame_text + u": " + reason;
}

void document_save::show_saving_sound()
{
    show_text(translate(std::string(scope_.movie_text) + "_qt.saving_audio"));
}

void document_save::save_sound(const wave_context& clip)
{
    wave_context_wait(clip);
    if (may_go_on()) wave_context_save(clip, path());
}
