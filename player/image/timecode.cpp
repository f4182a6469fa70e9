/*
 * Converts between frame numbers, packed timecode words and text, and does the same for film
 * keycodes between fields and text. Frame numbers and parsed text both end in
 * make_timecode_from_fields, which checks the ranges and packs the digits; the ways back unpack
 * the word again. An unset value stands for failure throughout, so results can be passed on
 * without a separate error. Rates above 30 split a frame into subframes, because the word has room
 * for frame numbers below 40 only.
 */
#include "player/image/timecode.h"

#include <cstdio>

namespace img {

namespace {

// Lies just above the two bits for the tens of the frames, so their mask leaves it out.
constexpr std::uint32_t drop_flag = 0x40;

// Where a field stands in the time word: two decimal digits, the tens with fewer bits.
struct digits {
    // The mask applies after the ones are shifted away. It cuts off the flags that share a byte
    // with the digits, as well as the fields above.
    int shift;
    std::uint32_t tens_mask;
};
constexpr digits frame_digits{0, 3};
constexpr digits second_digits{8, 7};
constexpr digits minute_digits{16, 7};
constexpr digits hour_digits{24, 3};

// Puts 59 seconds as 0x59 into the second byte, giving 0x5900. Nothing is masked here, so the
// value must have been checked to have at most two digits.
std::uint32_t packed(digits field, int value)
{
    return static_cast<std::uint32_t>(value / 10 << 4 | value % 10) << field.shift;
}

// Ones can read as up to 15 in a damaged word, so a result may be out of range; is_valid tests for
// that.
int unpacked(digits field, std::uint32_t time)
{
    const std::uint32_t bits = time >> field.shift;
    return static_cast<int>((bits >> 4 & field.tens_mask) * 10 + (bits & 15));
}

// The bit that marks the second field of a frame.
std::uint32_t field_bit(int rate)
{
    return rate == 5000 ? 0x80000000 : 0x8000;
}

// Doubles until at most 30 frames a second remain: 1 at 2997, 2 at 5994, 4 at 12000.
int subframes_at(int rate)
{
    int count = 1;
    while (rate / count > 3000)
        count *= 2;
    return count;
}

// Drop-frame counting skips two numbers each minute, except in every tenth.
constexpr int frames_in_ten_minutes = 17982;
// 1800 - 2, and for ten minutes 10 * 1800 - 9 * 2 = 17982.
constexpr int frames_in_a_minute = 1798;

// The first of ten minutes has all 1800 numbers, the other nine begin at number 2. Frame 1800 has
// a rest of 1800, which gives minute 1 and number 2, so 00:01:00;02. Hours above 23 come back
// unset from the last call.
timecode drop_frame_time(int frame, int subframe, int subframes)
{
    const int tens = frame / frames_in_ten_minutes;
    int minute = 0;
    int rest = frame % frames_in_ten_minutes;
    if (rest >= 1800) {
        minute = (rest - 1800) / frames_in_a_minute + 1;
        rest = (rest - 1800) % frames_in_a_minute + 2;
    }
    return make_timecode_from_fields(tens / 6, tens % 6 * 10 + minute, rest / 30, rest % 30, subframe,
                                     subframes, true);
}

// The first frame that belongs to a second. Both directions have to round alike, or frames at rates such as
// 47.95 come back one off.
std::int64_t first_frame_of(std::int64_t second, int rate)
{
    // Rounds up: at 4795, second 1 begins at 47.95 and so with frame 48. That is also the first
    // frame for which 100 * frame / rate gives 1.
    return (rate * second + 99) / 100;
}

} // namespace

bool timecode::is_valid() const
{
    return !is_unset(*this) && unpacked(minute_digits, time) <= 59 && unpacked(second_digits, time) <= 59 &&
           unpacked(frame_digits, time) <= 29 && subframe < subframes;
}

void timecode::set_drop_frame(bool drop)
{
    // Clearing a bit of the unset word would turn it into something that looks like a timecode.
    if (is_unset(*this)) return;
    time = drop ? time | drop_flag : time & ~drop_flag;
}

void timecode::set_rate(int rate)
{
    subframes = subframes_at(rate);
    // Only a division in two can be read from the word, as it has a single bit for it. The bit's
    // place depends on the rate, so the same word may give another subframe at another rate.
    subframe = subframes == 2 && (time & field_bit(rate)) ? 1 : 0;
}

timecode make_timecode(std::uint32_t time, std::uint32_t user_bits)
{
    return {time, user_bits, 0, 1};
}

timecode make_timecode_with_subframes(std::uint32_t time, std::uint32_t user_bits, int subframe,
                                      int subframes)
{
    // 0 of 0 means undivided and is stored as 0 of 1.
    return {time, user_bits, subframe, subframe == 0 && subframes == 0 ? 1 : subframes};
}

timecode make_timecode_from_fields(int hours, int minutes, int seconds, int frames, int subframe,
                                   int subframes, bool drop)
{
    const auto within = [](int value, int most) { return value >= 0 && value <= most; };
    if (!within(hours, 23) || !within(minutes, 59) || !within(seconds, 59) || !within(frames, 29)) return {};
    // Rejects a divisor of 0 or less too, since no subframe from 0 up is below it.
    if (subframe < 0 || subframe >= subframes) return {};
    const std::uint32_t time = packed(hour_digits, hours) | packed(minute_digits, minutes) |
                               packed(second_digits, seconds) | packed(frame_digits, frames) |
                               (drop ? drop_flag : 0);
    return {time, 0, subframe, subframes};
}

timecode timecode_from_frame(int frame, int rate)
{
    if (frame < 0 || rate <= 0) return {};
    if (rate == 2997) return drop_frame_time(frame, 0, 1);
    // 23.98 is counted as 24 numbers a second, with nothing dropped.
    if (rate == 2398) rate = 2400;

    timecode made;
    if (rate == 5994) {
        // Two frames share a number, so drop-frame counting runs on half the frame number.
        made = drop_frame_time(frame / 2, frame % 2, 2);
    } else {
        const std::int64_t second = std::int64_t{frame} * 100 / rate;
        // A day is the limit. Testing before the cast also keeps the second within an int at very
        // low rates.
        if (second >= 24 * 3600) return {};
        const int clock = static_cast<int>(second);
        const int rest = static_cast<int>(frame - first_frame_of(second, rate));
        const int subframes = subframes_at(rate);
        // Frame 11 at 12000 is in second 0 with 4 subframes, so it gets number 2 and subframe 3.
        made = make_timecode_from_fields(clock / 3600, clock / 60 % 60, clock % 60, rest / subframes,
                                         rest % subframes, subframes, false);
    }
    // Above 60 frames a second one bit can't tell the subframes apart, so the word stays unmarked.
    if (!is_unset(made) && rate > 3000 && rate <= 6000 && made.subframe % 2) made.time |= field_bit(rate);
    return made;
}

int timecode_to_frame(const timecode& time, int rate)
{
    if (is_unset(time)) return -1;
    const int hours = unpacked(hour_digits, time.time);
    const int minutes = unpacked(minute_digits, time.time);
    const int seconds = unpacked(second_digits, time.time);
    const int frames = unpacked(frame_digits, time.time);

    if (rate == 2398) rate = 2400;
    if (rate == 2997 || rate == 5994) {
        if (time.time & drop_flag) {
            // The dropped numbers need no correction: 00:01:00;02 gives 2 + 1798 = 1800, as its
            // minute starts at number 2.
            const int frame = frames + 30 * seconds + frames_in_ten_minutes * (minutes / 10 + 6 * hours) +
                              frames_in_a_minute * (minutes % 10);
            if (rate == 2997) return frame;
            // Either sign of the second field is enough, so a word whose subframe was never set by
            // set_rate counts right as well.
            return 2 * frame + ((time.time & field_bit(rate)) || time.subframe % 2 ? 1 : 0);
        }
        // Without the flag no numbers were skipped, and every second has its full 30 or 60.
        rate = rate == 2997 ? 3000 : 6000;
    }
    const std::int64_t second = (hours * 60 + minutes) * 60 + seconds;
    // Reverses the split in timecode_from_frame, with the same rounding of the second's first
    // frame.
    return static_cast<int>(time.subframe + first_frame_of(second, rate) +
                            std::int64_t{time.subframes} * frames);
}

timecode parse_timecode(std::string_view text)
{
    int n[4] = {};
    char mark[3] = {};
    int subframe = 0;
    int subframes = 1;
    // The copy supplies the terminating zero that a string_view need not have. The number of items
    // read tells where the text ended; an empty one gives a negative count.
    const int items = std::sscanf(std::string(text).c_str(), "%2d%c%2d%c%2d%c%2d+%d/%d", &n[0], &mark[0],
                                  &n[1], &mark[1], &n[2], &mark[2], &n[3], &subframe, &subframes);
    // The mark before the last number tells what the numbers are; with ':' a short text ends in seconds.
    const int last = items < 2 ? 0 : items < 4 ? 1 : items < 6 ? 2 : 3;
    if (last == 0) return {};
    const char sign = mark[last - 1];
    if ((mark[0] != ':' && mark[0] != ';' && mark[0] != '.') || (sign != ':' && sign != ';' && sign != '.'))
        return {};
    const bool drop = sign == ';';
    if (last == 3) {
        // A subframe counts only when complete and below its divisor; otherwise the timecode is
        // kept without it, so 01:02:03:04+2/2 reads as 01:02:03:04.
        const bool divided = items == 9 && subframe >= 0 && subframe < subframes;
        return make_timecode_from_fields(n[0], n[1], n[2], n[3], divided ? subframe : 0,
                                         divided ? subframes : 1, drop);
    }
    if (last == 2) {
        // 01:02:03 is hours, minutes and seconds, but 01:02;03 is minutes, seconds and frames.
        if (sign == ':') return make_timecode_from_fields(n[0], n[1], n[2], 0, 0, 1, false);
        return make_timecode_from_fields(0, n[0], n[1], n[2], 0, 1, drop);
    }
    if (sign == ':') return make_timecode_from_fields(0, n[0], n[1], 0, 0, 1, false);
    return make_timecode_from_fields(0, 0, n[0], n[1], 0, 1, drop);
}

std::string timecode_to_string(const timecode& time)
{
    if (is_unset(time)) return {};
    char text[64];
    int length = std::snprintf(text, sizeof text, "%02d:%02d:%02d%c%02d", unpacked(hour_digits, time.time),
                               unpacked(minute_digits, time.time), unpacked(second_digits, time.time),
                               time.time & drop_flag ? ';' : ':', unpacked(frame_digits, time.time));
    if (time.subframes != 1) {
        // Pads the subframe to as many digits as the divisor has, so 3 of 12 becomes +03/12.
        const int width = time.subframes < 10 ? 1 : time.subframes < 100 ? 2 : time.subframes < 1000 ? 3 : 4;
        length += std::snprintf(text + length, sizeof text - length, "+%0*u/%u", width,
                                static_cast<unsigned>(time.subframe), static_cast<unsigned>(time.subframes));
    }
    return {text, static_cast<std::size_t>(length)};
}

// An unset keycode fails through its maker of -1, and one without perforation counts through their
// lower limits.
bool keycode::is_valid() const
{
    const auto within = [](int value, int least, int most) { return value >= least && value <= most; };
    return within(film_mfc_code, 0, 99) && within(film_type, 0, 99) && within(prefix, 0, 999999) &&
           within(count, 0, 9999) && within(perf_offset, 0, 119) && within(perfs_per_frame, 1, 15) &&
           within(perfs_per_count, 20, 120);
}

keycode make_keycode(int film_mfc_code, int film_type, int prefix, int count, int perf_offset,
                     int perfs_per_frame, int perfs_per_count)
{
    return {film_mfc_code, film_type, prefix, count, perf_offset, perfs_per_frame, perfs_per_count};
}

keycode parse_keycode(std::string_view text)
{
    keycode code;
    // All five numbers are required; with fewer, a fresh unset keycode is returned instead of the
    // half-filled one.
    if (std::sscanf(std::string(text).c_str(), "%2d %2d %6d %4d %2d", &code.film_mfc_code, &code.film_type,
                    &code.prefix, &code.count, &code.perf_offset) != 5)
        return {};
    // The text doesn't carry these two, so the usual 35 mm layout is assumed: 64 / 4 = 16 frames
    // per count.
    code.perfs_per_frame = 4;
    code.perfs_per_count = 64;
    return code;
}

std::string keycode_to_string(const keycode& code)
{
    if (is_unset(code)) return {};
    char text[80];
    const int length = std::snprintf(text, sizeof text, "%02d %02d %06d %04d %02d", code.film_mfc_code,
                                     code.film_type, code.prefix, code.count, code.perf_offset);
    return {text, static_cast<std::size_t>(length)};
}

} // namespace img
