#pragma once

#include "player/document/state.h"
#include "player/export/movie_output.h"
#include "player/export/save_job.h"
#include "player/formats/format.h"

#include <memory>
#include <string>

// What becomes of the frames: a file for each, one movie, or the sound alone.
struct save_target {
    enum class kind { images, movie, wave };
    kind what = kind::images;
    std::string path; // of images a pattern: see sequence_names.h
    img::export_options image;
    movie_settings movie; // but for its size, rate and sound, which follow from what is saved
};

// These work on a copy: the document may change or go while they run.

// All source frames of a layer, whatever part of it shows.
std::shared_ptr<save_job> make_layer_save(const jiv::state& document, const track_info& layer,
                                          save_target target);
// What the mask shows of the work area.
std::shared_ptr<save_job> make_mask_save(const jiv::state& document, save_target target);
