/*
 * Turns system errors into the movie format's result codes, those codes into text, and checks the
 * header of a movie. One table serves both directions of the system errors, so a number and its
 * message can't drift apart.
 */
#include "player/formats/qivf.h"

#include "platform/system.h"

#include <cerrno>

namespace img {

namespace {

constexpr struct {
    int error;
    int result;
} system_errors[] = {
    {EACCES, qivf_access_denied},    {EBADF, qivf_bad_descriptor},  {EEXIST, qivf_file_exists},
    {EINVAL, qivf_invalid_argument}, {EMFILE, qivf_too_many_files}, {ENOENT, qivf_no_such_file},
    {ENOMEM, qivf_out_of_memory},    {ENOSPC, qivf_disk_full},      {EIO, qivf_system_error},
};

} // namespace

// An error that isn't in the table becomes qivf_system_error, which qivf_result_text then words
// like EIO. The original number is lost.
int qivf_result_from_errno(int error)
{
    if (error == 0) return 0;
    for (const auto& [number, result] : system_errors)
        if (number == error) return result;
    return qivf_system_error;
}

std::string qivf_result_text(int result)
{
    // The table covers the results 1 to 9; the switch has to deal with those from 10 on.
    for (const auto& [number, known] : system_errors)
        if (known == result) return platform::error_text(number);
    switch (result) {
    case qivf_bad_magic:
        return "This is no QIVF movie";
    case qivf_bad_version:
        return "Unknown version";
    case qivf_bad_width:
    case qivf_bad_height:
    case qivf_bad_tile_width:
    case qivf_bad_tile_height:
        return "Invalid size";
    case qivf_bad_quality:
        return "Invalid quality";
    case qivf_end_of_file:
    case qivf_no_header:
    case qivf_no_index:
        return "The file is incomplete";
    default:
        return "The file is damaged";
    }
}

int qivf_check_header(const qivf_header& h)
{
    // Without sound, rate, bits and channels may be 0, but values that are there must still be
    // valid: 12 bits are refused in either case.
    const bool audio = h.has_audio == 1;
    // A picture that no memory holds has a wrong height.
    const bool fits = checked_image_size(h.width, h.height, 3, std::int64_t{2} << 30) > 0;
    const bool known_magic =
        h.magic == std::array{'Q', 'I', 'V', 'F'} || h.magic == std::array{'M', 'R', 'P', 'S'};
    // The order decides which code is reported, as the first wrong rule wins. The conditions are
    // all worked out beforehand, so none may rely on an earlier one being right; a width of 0
    // still reaches the size calculation above.
    const struct {
        bool right;
        int code;
    } rules[] = {
        {known_magic, qivf_bad_magic},
        {h.version == 1, qivf_bad_version},
        {h.reserved == 0, qivf_bad_reserved},
        {h.width != 0, qivf_bad_width},
        {h.height != 0 && fits, qivf_bad_height},
        {h.tile_width != 0 && h.tile_width <= h.width, qivf_bad_tile_width},
        {h.tile_height != 0 && h.tile_height <= h.height, qivf_bad_tile_height},
        {h.field_mode <= 1, qivf_bad_field_mode},
        {h.layout == 1, qivf_bad_layout},
        {h.quality >= 1 && h.quality <= 100, qivf_bad_quality},
        {h.entropy <= 2, qivf_bad_entropy},
        {h.has_audio <= 1, qivf_bad_audio},
        {h.audio_rate <= 48000 && (h.audio_rate != 0 || !audio), qivf_bad_audio_rate},
        {h.audio_bits == 8 || h.audio_bits == 16 || (h.audio_bits == 0 && !audio), qivf_bad_audio_bits},
        {h.audio_channels <= 2 && (h.audio_channels != 0 || !audio), qivf_bad_audio_channels},
        {h.rate_num != 0 && h.rate_den != 0, qivf_bad_rate},
        {h.second_num != 0 && h.second_den != 0, qivf_bad_second_ratio},
        {h.flag <= 1, qivf_bad_flag},
    };
    for (const auto& rule : rules)
        if (!rule.right) return rule.code;
    return 0;
}

} // namespace img
