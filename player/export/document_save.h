#pragma once

#include "platform/file_series.h"
#include "player/export/saves.h"
#include "player/export/source_files.h"

#include <memory>
#include <string>
#include <vector>

// What saves of a layer and of the mask have in common: the copy of the document that they work on, and where
// their frames go.
class document_save : public save_job
{
  protected:
    struct scope {
        int frames = 0;
        int first_frame = 0;  // as its user counts them
        int first_number = 0; // in names of files, unless the pattern has one
        // Keys of the texts for images and, with a part for the kind behind it, for movies.
        const char* image_text = nullptr;
        const char* movie_text = nullptr;
    };
    document_save(const jiv::state& document, save_target target, const scope& scope);

    bool writes(save_target::kind what) const { return target_.what == what; }
    composition_context context_at(double time) const;

    // Throws when a frame's file is the source of another one.
    void protect_sources(source_files& sources) const;
    void open_movie(int width, int height, int rate, bool has_sound);
    bool takes_sound(movie_output::sound_kind kind) const { return movie_ && movie_->takes_sound() == kind; }
    // The picture as a movie takes it; `made` may hold it. Throws when its size is another one.
    const img::image& movie_picture(const img::image& picture, img::image& made) const;
    void show_saving_sound();
    void save_sound(const wave_context& clip); // alone
    // The frame's file, which is safe on the disk after finish().
    void save_picture(const img::image& picture, int frame);
    void save_picture(const img::image_fp& picture, int frame);

    void finish() override;
    void release() noexcept override { movie_.reset(); }
    std::string frame_name(int frame) const override;
    std::u16string frame_text(int frame) const override;
    std::u16string frame_problem(int frame, const std::u16string& reason) const override;

    jiv::state document_;
    const save_target target_;
    const scope scope_;
    std::unique_ptr<movie_output> movie_;

  private:
    std::u16string text(const char* part) const;

    platform::file_series images_;

    int width_ = 0; // of the movie's frames
    int height_ = 0;
};
