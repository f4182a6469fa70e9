#include "player/base/command_messages.h"
#include "player/base/paths.h"
#include "player/export/document_save.h"
#include "player/export/frame_for_save.h"
#include "player/movies/frame_rate.h"

#include <optional>
#include <stdexcept>

namespace {

using sound_kind = movie_output::sound_kind;

// Notes become a film of their own: frames that nobody has painted on are transparent in it.
layer_record with_all_paintings(const layer_record& layer)
{
    layer_record whole = layer;
    if (layer.source_type != ti_source_type::brush_sequence) return whole;
    if (!img::checked_image_size(layer.width, layer.height, 4)) return whole;
    const lib::shared_value<img::image> blank = blank_canvas(layer.width, layer.height);
    for (int frame = 0; frame < layer.frames; frame++)
        whole.brush_frames.try_emplace(frame, blank);
    return whole;
}

class layer_save final : public document_save
{
  public:
    layer_save(const jiv::state& document, const track_info& layer, save_target target)
        : document_save(
              document, std::move(target),
              {.frames = layer.frames, .image_text = "save_layer_as", .movie_text = "save_layer_as"}),
          layer_(with_all_paintings(layer)), rate_(layer.fpcs2 ? layer.fpcs2 : document.fpcs()),
          has_sound_(layer.has_audio() && layer.audible && layer.volume != 0)
    {
        in_floats_ =
            writes(save_target::kind::images) && img::colors_of_file(path()) != img::file_colors::screen;
        straight_ = has_straight_alpha(path());
    }

  private:
    extent begin() override;
    void set_places(int count) override { places_.resize(static_cast<std::size_t>(count)); }
    void make_frame(int place, int frame) override;
    void take_frame(int place, int frame) override;
    void finish() override;
    void release() noexcept override
    {
        document_save::release();
        places_.clear();
    }

    // What a frame on its way needs. Each has a layer of its own, whose memory serves the next frame.
    struct frame_place {
        std::optional<track_info> layer;
        img::image made;
        img::image_fp made_fp;
        img::image colors;
        const img::image* picture = nullptr;
        std::vector<unsigned char> sound;
    };
    void begin_movie();
    const img::image* find(frame_place& at, int frame) const;
    const img::image& load(frame_place& at, int frame) const;
    const img::image_fp& load_fp(frame_place& at, int frame) const;
    std::vector<unsigned char> read_sound(int first, int end, frame_rate rate) const;

    const track_info layer_;
    const int rate_; // of the movie
    const bool has_sound_;
    bool in_floats_ = false;
    bool straight_ = false; // the files' alpha
    std::vector<frame_place> places_;
};

// Null when there is no such frame.
const img::image* layer_save::find(frame_place& at, int frame) const
{
    if (!at.layer) at.layer.emplace(layer_);
    return load_frame_for_save(*at.layer, frame, context_at(layer_.to_timeline(frame)), straight_, at.made);
}

const img::image& layer_save::load(frame_place& at, int frame) const
{
    const img::image* const picture = find(at, frame);
    if (!picture) throw failed();
    return *picture;
}

const img::image_fp& layer_save::load_fp(frame_place& at, int frame) const
{
    if (!at.layer) at.layer.emplace(layer_);
    const img::image_fp* const picture = load_frame_fp_for_save(
        *at.layer, frame, context_at(layer_.to_timeline(frame)), straight_, at.made_fp);
    if (!picture) throw failed();
    return *picture;
}

save_job::extent layer_save::begin()
{
    if (writes(save_target::kind::wave)) return {};
    if (layer_.source_type == ti_source_type::adjustment)
        throw std::runtime_error("An adjustment layer has no picture of its own");
    source_files sources;
    for (int i = 0; i < scope_.frames; i++)
        sources.add(full_path(layer_.frame_source_name(i)), i);
    protect_sources(sources);

    if (writes(save_target::kind::movie)) begin_movie();
    // As decoded, as shown, and what the file is made of.
    const std::int64_t pixels = std::int64_t{layer_.width} * layer_.height;
    const bool floats = in_floats_ || layer_.alpha_type == img::alpha_type::normal;
    return {.frames = scope_.frames, .bytes_per_frame = pixels * (floats ? 48 : 24)};
}

// The movie has the size of the first frame that can be read.
void layer_save::begin_movie()
{
    frame_place first;
    const img::image* picture = nullptr;
    message_lines faults;
    for (int frame = 0; !picture && frame < scope_.frames && may_go_on(); frame++) {
        const command_messages_kept kept; // what fails tells of it in its turn
        picture = find(first, frame);
        if (faults.empty()) faults = kept.lines;
    }
    if (!picture) {
        report_lines(faults);
        throw failed();
    }
    open_movie(picture->width, picture->height, rate_, has_sound_);
}

void layer_save::make_frame(int place, int frame)
{
    frame_place& at = places_[place];
    if (writes(save_target::kind::movie)) {
        at.picture = &movie_picture(load(at, frame), at.colors);
        if (takes_sound(sound_kind::by_frame))
            at.sound = read_sound(frame, frame + 1, rounded_frame_rate(rate_));
        return;
    }
    if (in_floats_)
        save_picture(load_fp(at, frame), frame);
    else
        save_picture(load(at, frame), frame);
}

void layer_save::take_frame(int place, int)
{
    frame_place& at = places_[place];
    if (movie_) movie_->add_frame(*at.picture, std::move(at.sound));
}

// What belongs to source frames first .. end - 1 when they follow each other at the movie's rate. Where the
// layer begins and ends in the composition doesn't count, and neither does its speed there.
std::vector<unsigned char> layer_save::read_sound(int first, int end, frame_rate rate) const
{
    const std::int64_t count = frame_to_audio_sample(end, rate) - frame_to_audio_sample(first, rate);
    std::vector<unsigned char> bytes(static_cast<std::size_t>(count) * output_frame_bytes);
    track_info whole(layer_);
    whole.sbegin_f = 0;
    whole.send_f = 1;
    whole.begin = 0;
    whole.set_retime_factor(1);
    whole.read_audio(first, rate_, rate.per_second() * 100 / rate_,
                     {reinterpret_cast<std::int16_t*>(bytes.data()), bytes.size() / 2}, true);
    return bytes;
}

void layer_save::finish()
{
    if (writes(save_target::kind::wave)) {
        if (!layer_.has_audio()) {
            report_layer_has_no_audio(path(), layer_.name);
            return;
        }
        show_saving_sound();
        save_sound(*layer_.audio_clip);
        return;
    }
    if (takes_sound(sound_kind::at_end)) {
        show_saving_sound();
        movie_->add_sound(read_sound(0, scope_.frames, exact_frame_rate(rate_)));
    }
    document_save::finish();
}

} // namespace

std::shared_ptr<save_job> make_layer_save(const jiv::state& document, const track_info& layer,
                                          save_target target)
{
    return std::make_shared<layer_save>(document, layer, std::move(target));
}
