#include "player/base/command_messages.h"
#include "player/export/document_save.h"
#include "player/export/pool_task.h"
#include "player/image/conversions.h"
#include "player/views/frame_plan.h"
#include "player/views/render_frame.h"

#include <algorithm>
#include <new>
#include <utility>

namespace {

using sound_kind = movie_output::sound_kind;

// Frames are rendered one after the other, each on all threads. Meanwhile others write those that are done
// and read what the next ones need.
class mask_save final : public document_save
{
  public:
    mask_save(const jiv::state& document, save_target target)
        : document_save(document, std::move(target),
                        {.frames = document.work_area_end() - document.work_area_begin(),
                         .first_frame = document.work_area_begin(),
                         .first_number = document.work_area_begin() + document.frame_base(),
                         .image_text = "save_mask_as_sequence",
                         .movie_text = "save_mask_as"})
    {
    }

  private:
    extent begin() override;
    void set_places(int count) override;
    void start_frame(int place, int frame) override;
    void make_frame(int place, int frame) override;
    void take_frame(int place, int frame) override;
    void finish() override;
    void release() noexcept override
    {
        document_save::release();
        readings_.clear();
        places_.clear();
    }

    int time_of(int frame) const { return scope_.first_frame + frame; }
    void find_layers();
    void read_ahead(int frame);
    std::shared_ptr<wave_context> mix_sound() const;

    struct frame_place {
        img::image_fp picture;
        img::image bytes;
        std::vector<unsigned char> sound;
    };
    std::vector<frame_place> places_;

    std::vector<track_info> layers_; // that are read for; nobody changes them
    struct reading {
        std::vector<std::shared_ptr<const img::image>> frames; // stay in memory until they are rendered
        pool_task task;
    };
    std::vector<reading> readings_;
    int next_reading_ = 0;
};

// The layers that the frames are made from.
void mask_save::find_layers()
{
    for (const int index : views::needed_layers(document_))
        layers_.emplace_back(static_cast<const layer_record&>(document_.layer_at(index)));
}

save_job::extent mask_save::begin()
{
    if (writes(save_target::kind::wave)) return {};
    find_layers();
    source_files sources;
    for (const track_info& layer : layers_)
        for (int i = 0; i < scope_.frames && !is_reader_kind(layer.source_type); i++)
            sources.add(layer.frame_source_name(layer.source_frame_index_at(time_of(i))), i);
    protect_sources(sources);

    const jiv::state::size size = document_.effective_mask_size();
    if (writes(save_target::kind::movie))
        open_movie(size.width, size.height, document_.fpcs(), document_.has_audible_audio());
    const auto layers = static_cast<std::int64_t>(layers_.size());
    return {.frames = scope_.frames,
            .bytes_per_frame = std::int64_t{size.width} * size.height * (24 + 8 * layers)};
}

void mask_save::set_places(int count)
{
    const jiv::state::size size = document_.effective_mask_size();
    places_.resize(static_cast<std::size_t>(count));
    for (frame_place& at : places_)
        at.picture = img::construct_image_fp(size.width, size.height, true);
    readings_ = std::vector<reading>(places_.size());
}

void mask_save::read_ahead(int frame)
{
    reading& at = readings_[static_cast<std::size_t>(frame) % readings_.size()];
    at.task.start(threads(), [this, &at, time = time_of(frame)] {
        at.frames.clear();
        for (const track_info& layer : layers_)
            at.frames.push_back(
                layer.preload_frame(layer.source_frame_index_at(time), cache_resolution_type::full));
    });
}

void mask_save::start_frame(int place, int frame)
{
    const int end = std::min<int>(frame + static_cast<int>(readings_.size()), scope_.frames);
    for (; next_reading_ < end && !document_.caching_disabled(); next_reading_++)
        read_ahead(next_reading_);
    readings_[static_cast<std::size_t>(frame) % readings_.size()].task.wait();

    frame_place& at = places_[place];
    views::render_frame(document_, at.picture, time_of(frame), true);
    if (takes_sound(sound_kind::by_frame) && !document_.mix_audio_frame(time_of(frame), at.sound, true))
        throw std::bad_alloc();
}

void mask_save::make_frame(int place, int frame)
{
    frame_place& at = places_[place];
    if (writes(save_target::kind::images)) {
        save_picture(at.picture, frame);
    } else {
        img::image_fp_to_image(at.picture, at.bytes, true);
    }
}

void mask_save::take_frame(int place, int)
{
    frame_place& at = places_[place];
    if (movie_) movie_->add_frame(at.bytes, std::move(at.sound));
}

std::shared_ptr<wave_context> mask_save::mix_sound() const
{
    std::shared_ptr<wave_context> clip =
        document_.audio_clip_for_range(document_.work_area_begin(), document_.work_area_end(), true);
    if (clip) return clip;
    report_no_work_area_audio(path());
    throw failed();
}

void mask_save::finish()
{
    if (writes(save_target::kind::wave)) {
        show_saving_sound();
        save_sound(*mix_sound());
        return;
    }
    if (takes_sound(sound_kind::at_end)) {
        show_saving_sound();
        movie_->add_sound(wave_context_samples(std::as_const(*mix_sound())));
    }
    document_save::finish();
}

} // namespace

std::shared_ptr<save_job> make_mask_save(const jiv::state& document, save_target target)
{
    return std::make_shared<mask_save>(document, std::move(target));
}
