#pragma once

#include "player/image/image.h"
#include "player/image/image_fp.h"
#include "player/media/cache_key.h"
#include "player/media/layer_types.h"

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class folder_watch;
struct files_look;
struct awaited_frame;
struct file_look;

// What a held picture shows. Any other wish means another picture.
struct shown_source {
    std::string name; // as frame_source_name gives it
    std::int32_t frame = -1;
    cache_resolution_type resolution = cache_resolution_type::full;
    friend bool operator==(const shown_source&, const shown_source&) = default;
};

enum class files_look_type { none, known, listed, other_version };

// Where a layer's frames and cuts belong after its source has changed. Whole timeline frames, or a shorter
// source, may not have room for that; the next source may. It holds until the user trims the layer.
struct source_places {
    double rest = 0;                     // what `begin` lacks
    std::optional<std::int32_t> in, out; // from `begin`; none follow the source's ends
    std::int32_t cycles = 0;             // before `out`
    std::int32_t length = 0;             // the layer's, with the cuts that it got
    double sbegin_f = 0;
    double send_f = 1;
};

// What a picture needs anew that was made from a canvas before the user went on painting.
struct painted_rows {
    std::uint64_t since = 0; // the image_fp_serial of what that picture shows; 0: more than this has changed
    std::int32_t top = 0;
    std::int32_t bottom = 0; // exclusive
};

// An image to make the next picture in: the spare one when nothing else holds it.
template <class Image>
std::shared_ptr<Image> picture_to_fill(std::shared_ptr<Image>& spare)
{
    return spare.use_count() == 1 ? std::move(spare) : std::make_shared<Image>();
}

// What a layer holds while the program runs: pictures and what else was made from its source. None of it is
// stored, and threads that read frames for the layer get only its layer_record.
struct held_media {
    // The frame last asked for, as a file or a reader has it. It may be the cache's.
    std::shared_ptr<const img::image> decoded_frame;
    shown_source decoded_source;
    std::int64_t last_check_time = 0; // when its file was last looked at, on platform::clock_ms
    // What the layer has made of it, or by itself.
    std::shared_ptr<const img::image> current_image;
    std::shared_ptr<const img::image_fp> current_image_fp;
    std::uint64_t image_fp_serial = 0; // no other picture of the process has had it
    std::shared_ptr<img::image> spare_image;
    std::shared_ptr<img::image_fp> spare_image_fp;
    painted_rows painted;
    std::u16string rendered_text;
    // Mutable, as asking for a frame's attributes may find that it can't be read.
    mutable std::int32_t failed_frame = -1; // the last one, and when
    mutable std::int64_t failed_time = 0;

    mutable std::vector<frame_state_type> frame_states; // one for each source frame
    // Of frames that were asked for and have no image, or not the whole.
    mutable std::map<std::int32_t, std::string> frame_faults;
    // The sound as its track shows it: the highest sample at each column on the axis, -1 where it isn't
    // known.
    std::vector<std::int16_t> waveform_peaks;
    std::int64_t waveform_first = 0; // the first column and how many there are, on and off the axis
    std::int64_t waveform_width = 0;
    double waveform_loaded = -1; // seconds of the clip
    double waveform_level = 0;   // its highest sample, as 0 to 1
    std::shared_ptr<folder_watch> watcher;
    std::shared_ptr<files_look> files;                 // a command's look at them, while it's under way
    files_look_type next_look = files_look_type::none; // they may have changed behind it
    std::optional<source_places> places;
    std::optional<double> movie_retime;              // of the movie in whose place there is a still for now
    bool has_stored_size = false;                    // a composition's, or an exchanged file's
    std::shared_ptr<img::image> direct_source_image; // decoded without the cache
    cache_key direct_source_key;
    mutable std::shared_ptr<awaited_frame> asked_frame; // for its attributes
    std::shared_ptr<file_look> look; // whether the shown file has changed, while it's under way
    std::optional<bool> has_sounded; // so that the user may have muted it; none while no file was there
    bool alpha_is_open = false; // the file came before the window, and no user has said how to read its alpha
};
