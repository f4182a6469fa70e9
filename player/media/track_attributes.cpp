#include "player/base/command_messages.h"
#include "player/image/frame_layout.h"
#include "player/media/frame_cache.h"
#include "player/media/track_info.h"

track_info::picture_facts track_info::facts_of(const std::shared_ptr<const img::image>& picture)
{
    if (!picture) return {};
    if (picture->whole_width > 0) return {picture, picture->whole_width, picture->whole_height};
    return {picture, picture->width, picture->height};
}

track_info::picture_facts track_info::current_picture(const composition_context& at) const
{
    const std::int32_t frame = current_source_frame(at);
    if (frame < 0) return {};
    if (clipboard_image && source_type == ti_source_type::clipboard_image) return facts_of(clipboard_image);

    const shown_source wanted = wanted_source(frame, at);
    if (held.decoded_frame && held.decoded_source == wanted) return facts_of(held.decoded_frame);
    if (!is_image_like(source_type) || failed_lately(frame)) return {};

    cached_frame decoded;
    if (!reads_directly(at))
        decoded = find_cached_frame(frame_cache_key(frame, at.resolution, load_transfer()));
    if (!decoded && at.from_memory) {
        decoded = ask_for_frame(frame, at);
    } else if (!decoded) {
        track_info loader = *this;
        loader.hold_decoded_frame(frame, at);
        decoded = loader.held.decoded_frame;
        note_result(frame, decoded.get());
    }
    return facts_of(decoded);
}

std::shared_ptr<const img::frame_source> track_info::frame_attributes(const composition_context& at) const
{
    return current_picture(at).source;
}

bool track_info::has_opaque_source() const
{
    std::shared_ptr<const img::image> picture = clipboard_image ? clipboard_image : held.decoded_frame;
    if (!picture && is_image_like(source_type)) { // it isn't on the screen: the first frame tells
        const command_messages_kept kept;         // nobody asked for that one
        track_info unseen = *this;
        unseen.hold_decoded_frame(0, {});
        picture = unseen.held.decoded_frame;
    }
    if (!picture) return false;
    const auto extra = static_cast<std::size_t>(img::layout_of(*picture).extra);
    if (picture->names[extra] == 0) return true;
    constexpr std::uint8_t byte_ones[]{255, 255}, half_one[]{0x00, 0x3c};
    const std::uint8_t* const one = picture->bits[extra] == 16 ? half_one : byte_ones;
    const img::byte_plane& alpha = picture->planes[extra];
    for (std::size_t i = 0; i < alpha.size(); ++i)
        if (alpha[i] != one[i % 2]) return false;
    return true;
}

std::int32_t track_info::embedded_frame_number(const composition_context& at) const
{
    const auto frame = frame_attributes(at);
    return frame ? frame->frame : -1;
}

std::map<std::string, std::string> track_info::frame_metadata(const composition_context& at) const
{
    const auto frame = frame_attributes(at);
    return frame ? frame->metadata : std::map<std::string, std::string>();
}

img::timecode track_info::frame_timecode(const composition_context& at) const
{
    const auto frame = frame_attributes(at);
    return frame ? frame->timecode : img::timecode();
}

img::timecode track_info::frame_timecode2(const composition_context& at) const
{
    const auto frame = frame_attributes(at);
    return frame ? frame->timecode2 : img::timecode();
}

img::keycode track_info::frame_keycode(const composition_context& at) const
{
    const auto frame = frame_attributes(at);
    return frame ? frame->keycode : img::keycode();
}

std::int32_t track_info::image_width(const composition_context& at) const
{
    const picture_facts picture = current_picture(at);
    return picture.source ? picture.width : width;
}

std::int32_t track_info::image_height(const composition_context& at) const
{
    const picture_facts picture = current_picture(at);
    return picture.source ? picture.height : height;
}

std::int32_t track_info::source_width() const
{
    return target_view == target_view_type::side_by_side_full ? width / 2 : width;
}

std::int32_t track_info::source_height() const
{
    return height;
}

track_info::encoding track_info::source_encoding() const
{
    switch (source_type) {
    case ti_source_type::image:
    case ti_source_type::sequence: {
        const img::file_colors colors = img::colors_of_file(source_file());
        return {colors == img::file_colors::log, colors == img::file_colors::screen};
    }
    case ti_source_type::clipboard_image:
        if (!clipboard_image) return {};
        return {clipboard_image->names[0] == 'U' || clipboard_image->names[0] == 'u',
                clipboard_image->bits[0] == 8};
    case ti_source_type::shmem:
    case ti_source_type::adjustment:
        return {false, false};
    case ti_source_type::r3d:
        return {true, false};
    default:
        return {};
    }
}
