#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Rates are frames per second times 100: 2997 for 29.97.
namespace img {

// An SMPTE timecode as frame files carry it: a packed decimal word with flags, and an index below the frame
// for rates above 30.
struct timecode {
    std::uint32_t time = 0xffffffff; // all bits set: no timecode
    std::uint32_t user_bits = 0xffffffff;
    std::int32_t subframe = 0;
    std::int32_t subframes = 1;

    // Hours aren't tested.
    bool is_valid() const;
    void set_drop_frame(bool drop);
    // Divides the frame as the rate needs it.
    void set_rate(int rate);
    friend bool operator==(const timecode&, const timecode&) = default;
};

timecode make_timecode(std::uint32_t time, std::uint32_t user_bits);
timecode make_timecode_with_subframes(std::uint32_t time, std::uint32_t user_bits, int subframe,
                                      int subframes);
// Unset when a field is out of range.
timecode make_timecode_from_fields(int hours, int minutes, int seconds, int frames, int subframe,
                                   int subframes, bool drop);

timecode timecode_from_frame(int frame, int rate);
int timecode_to_frame(const timecode& time, int rate); // -1 when unset
timecode parse_timecode(std::string_view text);
std::string timecode_to_string(const timecode& time);

// The code on the edge of a film.
struct keycode {
    std::int32_t film_mfc_code = -1; // -1: no keycode
    std::int32_t film_type = 0;
    std::int32_t prefix = 0;
    std::int32_t count = 0;
    std::int32_t perf_offset = 0;
    std::int32_t perfs_per_frame = 0;
    std::int32_t perfs_per_count = 0;

    bool is_valid() const;
    friend bool operator==(const keycode&, const keycode&) = default;
};

keycode make_keycode(int film_mfc_code, int film_type, int prefix, int count, int perf_offset,
                     int perfs_per_frame, int perfs_per_count);
keycode parse_keycode(std::string_view text);
std::string keycode_to_string(const keycode& code);

inline bool is_unset(const timecode& time)
{
    return time.time == 0xffffffff;
}
inline bool is_unset(const keycode& code)
{
    return code.film_mfc_code == -1;
}

} // namespace img
