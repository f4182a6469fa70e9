#include "player/media/track_info.h"

#include <algorithm>
#include <atomic>

namespace {

// Layers are made on the interface thread, but tests and exports make them elsewhere too.
std::atomic<std::int32_t> next_id{1};
std::atomic<std::uint64_t> next_serial{1};

} // namespace

track_info::track_info()
{
    id = next_id.fetch_add(1);
    update_transfers();
}

void track_info::renew_id()
{
    id = next_id.fetch_add(1);
    comparison_letter = -1; // the slot stays with the original
}

void track_info::reserve_id(std::int32_t id)
{
    // An id at the very end of the range can't be followed by a higher one.
    if (id == INT32_MAX) return;
    std::int32_t next = next_id.load();
    while (next <= id && !next_id.compare_exchange_weak(next, id + 1)) {
    }
}

void track_info::update_transfers()
{
    transfer_no_cc = tf;
    transfer_no_cc.set_disable_cc(true);
    transfer_no_lut = tf;
    transfer_no_lut.clear_lookup_table();
    transfer_no_lut.set_color_space(img::transfer::color_space_type::automatic);
}

void track_info::release_media()
{
    held.failed_frame = -1; // a copy finds out for itself, and says so
    held.asked_frame.reset();
    clear_direct_source();
    drop_images();
    held.spare_image.reset();
    held.spare_image_fp.reset();
    held.watcher.reset();
    held.files.reset();
}

void track_info::clear_frame_states()
{
    std::fill(held.frame_states.begin(), held.frame_states.end(), frame_state_type::unknown);
}

void track_info::clear_direct_source()
{
    held.direct_source_image.reset();
    held.direct_source_key = cache_key();
}

template <class Image>
static void make_spare(std::shared_ptr<const Image>& picture, std::shared_ptr<Image>& spare)
{
    if (picture && picture.use_count() == 1) spare = std::const_pointer_cast<Image>(picture);
    picture.reset();
}

void track_info::drop_images()
{
    held.decoded_frame.reset();
    make_spare(held.current_image, held.spare_image);
    make_spare(held.current_image_fp, held.spare_image_fp);
    held.image_fp_serial = next_serial.fetch_add(1); // of the picture that comes next
    held.painted = {};
}

void track_info::invalidate_images()
{
    held.failed_frame = -1; // what failed may succeed now
    drop_images();
}

void track_info::invalidate_source_images()
{
    if (!disable_cache && is_image_like(source_type)) invalidate_images();
}
